/*
 * Checks billing, channel logins, cron times and schedules through the research endpoints, with
 * one client shared by the tests. The control calls plan what the simulator does next, such as the
 * states of a login or the outcome of a delivery. The first test compares exact starting values,
 * so it has to run before anything else is charged to this user.
 */
import { expect, test } from 'vitest'
import { requestId, researchClient, type Json } from '../testing/client'
import { VERIFY_CODE } from './channels'
import { nextCronTimes } from './schedules/cron'

const { call, get, control, ask } = researchClient()

test('one chat run costs the same in its popover, the bill, the notification, the activity and the wallet', async () => {
  const balance = async () => (await get('../../userWallet/myWallet')).data.computingPower as number
  const total = async () => Number((await get('profile/activity/compute')).insights.total_compute)
  const [spentBefore, { read_watermark, unread_count }] = [await total(), await get('notifications?limit=10')]
  expect({ balance: await balance(), unread_count }).toEqual({ balance: 1284.5, unread_count: 3 })

  const { at, runId } = await ask('昨夜要闻')
  const [cost] = (await get(`${at}/costs`)).runs
  const amount = cost.amount_compute as string
  expect(cost).toMatchObject({ search_amount_compute: '0.3', fetch_amount_compute: '0.1' })
  // The run makes one search and one fetch, so 0.3 + 0.1 = 0.4 comes on top of the model's share.
  expect(Number(amount)).toBeCloseTo(Number(cost.model_amount_compute) + 0.4, 6)
  expect((await get('billing/entries?category=all&limit=10')).entries[0]).toMatchObject({
    id: runId,
    settled_amount: amount,
  })
  expect((await get('notifications?limit=10')).notifications[0]).toMatchObject({
    amount_compute: amount,
    read_at: null,
  })
  expect(await balance()).toBeCloseTo(1284.5 - Number(amount), 6)
  expect(await total()).toBeCloseTo(spentBefore + Number(amount), 6)
  // The watermark was read before the run, so the three older notifications become read and the
  // run's own stays unread.
  expect((await call('POST', 'notifications/read-all', { through: read_watermark })).unread_count).toBe(1)

  // A run with this marker in its prompt must leave the wallet as it was.
  await ask('你好 billing:shadow')
  expect(await balance()).toBeCloseTo(1284.5 - Number(amount), 6)
})

test('a login waits for its code, and then the channel can be delivered to', async () => {
  await control('account', { logins: { weixin: ['connecting', 'need_verifycode', 'connected'] } })
  const at = `channels/logins/${(await call('POST', 'channels/weixin/login', {})).id}`
  // This first request moves the login from "connecting" to "need_verifycode"; the second must not
  // move it further, because only the code can.
  expect((await get(at)).status).toBe('need_verifycode')
  expect((await get(at)).status).toBe('need_verifycode')
  expect((await call('POST', `${at}/verify`, { code: '1' })).http).toBe(422)
  expect((await call('POST', `${at}/verify`, { code: VERIFY_CODE })).status).toBe('connected')
  expect((await get('channel-targets')).channels[2]).toMatchObject({ bound: true, push_state: 'ready' })
})

// Expected times are in UTC. New York has no 02:30 on 8 March, so that day is left out; 01:30
// occurs twice on 1 November and only the first counts. Midnight in Kathmandu, at +5:45, is 18:15
// of the day before.
test.each([
  ['weekday 0 is Monday', '30 8 * * 0', 'Asia/Shanghai', '2026-01-01', ['2026-01-05T00:30', '2026-01-12T00:30']],
  ['a skipped time', '30 2 * * *', 'America/New_York', '2026-03-07', ['2026-03-07T07:30', '2026-03-09T06:30']],
  ['a repeated time', '30 1 * * *', 'America/New_York', '2026-11-01', ['2026-11-01T05:30', '2026-11-02T06:30']],
  ['steps at midnight', '*/30 0 1 feb *', 'Asia/Kathmandu', '2026-01-01', ['2026-01-31T18:15', '2026-01-31T18:45']],
])('cron: %s', (_name, cron, zone, after, times) => {
  const found = nextCronTimes(cron, zone, Date.parse(after), 2)
  expect(found.map((time) => new Date(time).toISOString().slice(0, 16))).toEqual(times)
})

test('a schedule is created once, guards its version, runs once per request and retries a delivery', async () => {
  const rule = { kind: 'cron', cron: '0 8 1 1 *', timezone: 'Asia/Shanghai' }
  const input = { title: '测试', prompt: '你好', model_id: null, providers: ['feishu'], ...rule }
  const creation = { ...input, client_request_id: requestId('create') }
  // Weekdays start at 0 for Monday, so 7 is out of range. The refused request must not use up its
  // client_request_id, which the next call sends again.
  expect((await call('POST', 'schedules', { ...creation, cron: '0 8 * * 7' })).detail).toBe('invalid cron expression')
  const { id } = await call('POST', 'schedules', creation)
  expect((await call('POST', 'schedules', creation)).id).toBe(id)
  expect((await call('PATCH', `schedules/${id}`, { enabled: false, expected_version: 1 })).next_run_at).toBeNull()
  // The PATCH has already raised the version, so a second change that expects version 1 conflicts.
  expect((await call('PUT', `schedules/${id}`, { ...input, expected_version: 1 })).http).toBe(409)

  await control('account', { deliveries: ['failed'] })
  // Both posts are meant as the same request, so the list below must hold one occurrence;
  // toMatchObject compares array lengths too. The schedule is disabled by now, yet can still be
  // run by hand.
  for (let sent = 0; sent < 2; sent++) await call('POST', `schedules/${id}/runs`, { request_id: requestId('run') })
  const records = async () => (await get(`schedule-occurrences?schedule_id=${id}&limit=20`)).occurrences as Json[]
  // The run goes on after the POST has returned, hence the polling.
  await expect.poll(records).toMatchObject([{ run_status: 'completed', deliveries: [{ status: 'failed' }] }])
  const [record] = await records()
  expect((await get(`sessions/${record.session_id}`)).session).toMatchObject({
    title: '测试',
    source_channel: 'feishu',
  })
  await call('POST', `schedule-occurrences/${record.id}/deliveries/feishu/retry`, {})
  expect(await records()).toMatchObject([{ deliveries: [{ status: 'delivered' }] }])
})
