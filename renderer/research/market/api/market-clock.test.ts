/*
 * Runs the market clock on fake timers against a fixed service time. The clock's offset lives in
 * its module and carries over from one `respond` call to the next, so the order of the
 * expectations matters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { marketNow, timeRequest } from './market-clock'

const SERVICE_TIME = Date.parse('2024-05-06T01:31:00Z')
afterEach(() => void vi.useRealTimers())

/** Answers at the given time of the service, which the computer's clock is behind. */
function respond(
  behindMs: number,
  waitMs: number,
  headers: HeadersInit = { Date: new Date(SERVICE_TIME).toUTCString() },
) {
  vi.useFakeTimers({ now: SERVICE_TIME - behindMs })
  const setClock = timeRequest()
  vi.advanceTimersByTime(waitMs)
  setClock(new Response(null, { headers }))
  return Math.round((marketNow() - SERVICE_TIME) / 1000)
}

test('the clock follows the service, but not a response that was long on its way', () => {
  expect(respond(10, 20)).toBe(0)
  expect(respond(10_000, 20)).toBe(0)
  // This answer allows any offset from -10 s to 11 s, so the 9.98 s learned above stays.
  expect(respond(10_000, 20_000)).toBe(20)
  expect(respond(10_000, 20, {})).toBe(0)
  expect(respond(-15_000, 20)).toBeLessThanOrEqual(1)
})
