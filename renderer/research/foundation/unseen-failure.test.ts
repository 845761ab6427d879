/*
 * Checks which failures of a command let its reason be shown and which leave the outcome open.
 */
import { expect, test } from 'vitest'
import { ApiError } from './errors/api-error'
import { reasonOrUnknown } from './unseen-failure'

test.each([
  ['no response', 0, { error_code: 'network_error' }, false],
  ["a gateway's page", 502, '<html>', false],
  ['a time-out', 504, { error_code: 'gateway_timeout' }, false],
  ['an error code that nobody knows', 500, { error_code: 'internal' }, false],
  ["the service's own reason", 503, { error_code: 'PROJECT_MAINTENANCE_CONFLICT' }, true],
  ['a refusal', 422, {}, true],
])('after %s, a command is called failed only if it cannot have been carried out', (_, status, payload, hasFailed) => {
  // A 5xx reply counts as confirmed only through a known reason: 503 with the maintenance code
  // passes, 500 with `internal` does not.
  const shown = reasonOrUnknown(new ApiError('', status, payload), '操作未执行')
  expect(shown).toBe(hasFailed ? '操作未执行' : '未收到确认，请核对是否生效。')
})
