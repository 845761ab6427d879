/*
 * Connects the account's HTTP paths to the data of the user who calls. Handlers look up that
 * user's data through dataOf, hand the work to the ledger, channels, schedules or occurrences, and
 * shape the reply. Lists are cut into pages by pageAfter, which also gives the cursor for the next
 * request. Refusals thrown further down, such as an unknown id or a version conflict, are not
 * caught here and pass on to the server. Previewing a schedule is the exception that touches no
 * user data.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { idOf, pageAfter, queryOf, type DataOf } from '../requests'
import { runActivity, usageActivity } from './activity'
import { billingEntry, notificationRecord } from './ledger'
import { nextTimes, type ScheduleInput } from './schedules/schedules'

const PREVIEW_TIMES = 5

/**
 * The cast holds only for paths that contain :provider.
 */
const providerOf = (request: FastifyRequest) => (request.params as { provider: string }).provider

export function registerAccountRoutes(api: FastifyInstance, dataOf: DataOf): void {
  registerBilling(api, dataOf)
  registerNotifications(api, dataOf)
  registerChannels(api, dataOf)
  registerSchedules(api, dataOf)
}

function registerBilling(api: FastifyInstance, dataOf: DataOf): void {
  // The ledger filters by category and by day before the page is cut, so the cursor belongs to the
  // filtered list. Absent parameters fall back to the defaults of filter, which let everything
  // through.
  api.get('/billing/entries', async (request) => {
    const { category, date_from, date_to, before, limit } = queryOf(request)
    const { page, next_cursor } = pageAfter(dataOf(request).ledger.filter(category, date_from, date_to), before, limit)
    // The list leaves out what only the detail view shows.
    const entries = page.map((charge) => ({ ...billingEntry(charge), request_items: undefined, children: undefined }))
    return { entries, next_cursor }
  })
  // The detail view sends the entry whole, including the request items and children that the list
  // blanks out.
  api.get('/billing/entries/:id', async (request) => billingEntry(dataOf(request).ledger.find(idOf(request))))

  // The empty string stands for /profile/activity itself, so three paths share one handler and
  // give the same reply.
  for (const metric of ['', '/compute', '/token']) {
    api.get(`/profile/activity${metric}`, async (request) => usageActivity(dataOf(request).ledger.charges))
  }
  for (const kind of ['factor', 'strategy'] as const) {
    api.get(`/profile/activity/${kind}`, async (request) => {
      const { ledger, library } = dataOf(request)
      return runActivity(ledger.charges, kind, library.versionCount(kind))
    })
  }
}

function registerNotifications(api: FastifyInstance, dataOf: DataOf): void {
  const count = (request: FastifyRequest) => ({ unread_count: dataOf(request).ledger.unreadCount })

  api.get('/notifications', async (request) => {
    // The getter builds a new sorted array on each access. Reading it once makes the page and the
    // watermark come from the same list.
    const { notifications } = dataOf(request).ledger
    const { page, next_cursor } = pageAfter(notifications, queryOf(request).before, queryOf(request).limit)
    // The list is newest first, so its first entry has the highest sequence. The watermark is
    // taken from the full list, not the page, and is the same on later pages; with no
    // notifications it is null.
    const read_watermark = notifications.length > 0 ? String(notifications[0].sequence) : null
    return { notifications: page.map(notificationRecord), next_cursor, read_watermark, ...count(request) }
  })
  api.get('/notifications/unread-count', async (request) => count(request))
  api.post('/notifications/:id/read', async (request) => {
    dataOf(request).ledger.markRead(idOf(request))
    return count(request)
  })
  api.post('/notifications/read-all', async (request) => {
    // The client sends back the watermark it was given, as a string. With "12", notice 13, which
    // arrived in the meantime, stays unread and still counts in the reply.
    dataOf(request).ledger.markReadThrough(Number((request.body as { through: string }).through))
    return count(request)
  })
}

function registerChannels(api: FastifyInstance, dataOf: DataOf): void {
  api.get('/channels', async (request) => ({ channels: dataOf(request).channels.list() }))
  api.get('/channel-targets', async (request) => ({ channels: dataOf(request).channels.targets() }))
  api.post('/channels/:provider/login', async (request) => dataOf(request).channels.startLogin(providerOf(request)))
  api.get('/channels/logins/:id', async (request) => dataOf(request).channels.pollLogin(idOf(request)))
  api.post('/channels/logins/:id/verify', async (request) => {
    return dataOf(request).channels.verify(idOf(request), (request.body as { code: string }).code)
  })
  api.delete('/channels/:provider', async (request, reply) => {
    dataOf(request).channels.unlink(providerOf(request))
    return reply.code(204).send()
  })
}

function registerSchedules(api: FastifyInstance, dataOf: DataOf): void {
  type Body = ScheduleInput & { expected_version?: number; enabled: boolean }

  api.get('/schedules', async (request) => ({ schedules: dataOf(request).schedules.all }))
  // Nothing is stored: the rule is only evaluated, and an invalid cron expression or time zone is
  // refused just as it would be on saving.
  api.post('/schedules/preview', async (request) => ({ times: nextTimes(request.body as Body, PREVIEW_TIMES) }))
  api.post('/schedules', async (request) => dataOf(request).schedules.create(request.body as Body))
  api.put('/schedules/:id', async (request) => {
    const body = request.body as Body
    // The body also carries expected_version and enabled, but update copies just the fields of the
    // rule. Pausing and resuming therefore go through the PATCH route.
    return dataOf(request).schedules.update(idOf(request), body, body.expected_version)
  })
  api.patch('/schedules/:id', async (request) => {
    const { enabled, expected_version } = request.body as Body
    return dataOf(request).schedules.setEnabled(idOf(request), enabled, expected_version)
  })
  api.delete('/schedules/:id', async (request, reply) => {
    dataOf(request).schedules.remove(idOf(request))
    return reply.code(204).send()
  })
  api.post('/schedules/:id/runs', async (request) => {
    const { schedules, occurrences } = dataOf(request)
    // Starts a run at once, whatever the timer or the enabled flag says, and leaves the planned
    // next time alone. If the previous run is still at work, the attempt is recorded as skipped.
    return occurrences.start(schedules.find(idOf(request)))
  })
  api.get('/schedule-occurrences', async (request) => {
    // Query values arrive as text, hence the default written as a string.
    const { schedule_id, cursor, limit = '20' } = queryOf(request)
    const { page, next_cursor } = pageAfter(dataOf(request).occurrences.list(schedule_id), cursor, limit)
    return { occurrences: page, next_cursor }
  })
  api.post('/schedule-occurrences/:id/deliveries/:provider/retry', async (request, reply) => {
    dataOf(request).occurrences.retryDelivery(idOf(request), providerOf(request))
    return reply.code(204).send()
  })
}
