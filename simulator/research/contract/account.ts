/*
 * Describes the requests for billing, notifications, chat channels, settings and schedules, keyed
 * by method and route. `accountRequests` joins the fixed tables with the shapes that depend on the
 * edition, namely its locales and where a schedule may deliver. An entry `{}` accepts neither
 * query fields nor a body, because the contract fills in an empty query and a null body.
 */
import { IM_PROVIDERS } from '../account/channels'
import type { Edition } from '../editions'
import {
  among,
  day,
  depending,
  digits,
  EMPTY,
  flag,
  having,
  listOf,
  record,
  text,
  uuid,
  whole,
  without,
  type RequestShapes,
  type Shape,
} from './shapes'

/**
 * The three timing fields are optional in the record itself; `kind` then requires one and forbids
 * the other two. An `interval` of 3600 seconds passes, but not together with `cron`, and 30
 * seconds is below the minimum of 60. The cron pattern counts five fields separated by blanks, so
 * "0 9 * * 1" passes and "0 9 * *" does not; it does not check their values. With `maxItems` 0 the
 * list of providers must still be sent, but empty.
 */
const scheduleWith = (edition: string, more: Record<string, Shape> = {}): Shape =>
  depending(
    record(
      {
        title: text,
        prompt: text,
        kind: among(['date', 'interval', 'cron']),
        timezone: text,
        model_id: among([null]),
        ...more,
        // Only the domestic edition delivers to chat apps.
        providers: listOf(among(IM_PROVIDERS), edition === 'corvane' ? {} : { maxItems: 0 }),
      },
      {
        interval_seconds: whole(60, 31_536_000),
        run_at: { type: 'string', format: 'date-time' },
        cron: { type: 'string', pattern: '^\\s*\\S+(\\s+\\S+){4}\\s*$' },
      },
    ),
    'kind',
    {
      date: { ...having('run_at'), ...without('interval_seconds', 'cron') },
      interval: { ...having('interval_seconds'), ...without('run_at', 'cron') },
      cron: { ...having('cron'), ...without('run_at', 'interval_seconds') },
    },
  )

/**
 * Parameters in a query arrive as text, hence `digits` for a limit here where a body would use
 * `whole`.
 */
const billing: RequestShapes = {
  'GET /billing/entries': {
    query: record({ category: text, limit: digits }, { date_from: day, date_to: day, before: text }),
  },
  'GET /billing/entries/:id': {},
  'GET /profile/activity': {},
  'GET /profile/activity/compute': {},
  'GET /profile/activity/token': {},
  'GET /profile/activity/factor': {},
  'GET /profile/activity/strategy': {},
  'GET /notifications': { query: record({ limit: digits }, { before: text }) },
  'GET /notifications/unread-count': {},
  'POST /notifications/:id/read': {},
  'POST /notifications/read-all': { body: record({ through: text }) },
}

/**
 * The login that a provider starts is afterwards addressed by its own id, for checking on it and
 * for sending the code.
 */
const channels: RequestShapes = {
  'GET /channels': {},
  'GET /channel-targets': {},
  'POST /channels/:provider/login': { body: EMPTY },
  'GET /channels/logins/:id': {},
  'POST /channels/logins/:id/verify': { body: record({ code: text }) },
  'DELETE /channels/:provider': {},
}

/**
 * Creating a schedule carries a `client_request_id`, so the contract answers a repeat with the
 * first response. A preview carries no id and is worked out each time, and a change names the
 * version it expects instead.
 */
export function accountRequests({ capabilities: { edition, locales } }: Edition): RequestShapes {
  const locale = among(locales)
  return {
    ...billing,
    ...channels,
    'GET /capabilities': {},
    'GET /auth/me': {},
    'GET /homepage-cards': { query: record({ locale }) },
    'PUT /user/config/locale': { body: record({ locale }) },

    'GET /schedules': {},
    'POST /schedules/preview': { body: scheduleWith(edition) },
    'POST /schedules': { body: scheduleWith(edition, { client_request_id: uuid }) },
    'PUT /schedules/:id': { body: scheduleWith(edition, { expected_version: whole(1) }) },
    'PATCH /schedules/:id': { body: record({ enabled: flag }, { expected_version: whole(1) }) },
    'DELETE /schedules/:id': {},
    'POST /schedules/:id/runs': { body: record({ request_id: uuid }) },
    'GET /schedule-occurrences': { query: record({ limit: digits }, { schedule_id: uuid, cursor: text }) },
    'POST /schedule-occurrences/:id/deliveries/:provider/retry': { body: EMPTY },
  }
}
