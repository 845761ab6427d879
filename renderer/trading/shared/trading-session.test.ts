/*
 * Checks the trading hours at their edges, with the computer set to four time zones. The times
 * carry Beijing's offset, so the zone must not change a result.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { isTradingSession } from './trading-session'

afterEach(() => vi.unstubAllEnvs())

// 5 January and 6 July 2026 are Mondays. New York and London have summer time in July.
describe.each(['Asia/Shanghai', 'America/New_York', 'Europe/London', 'Pacific/Auckland'])(
  'on a computer in %s',
  (zone) => {
    // Early Monday is outside, as Sunday has no night session, while Saturday 01:00 still belongs
    // to Friday's. 11:30:00.900 counts as 11:30:00.
    test.each([
      ['01-05T01:00:00', false],
      ['01-05T08:54:59', false],
      ['01-05T08:55:00', true],
      ['01-05T11:30:00.900', true],
      ['01-05T11:30:01', false],
      ['01-05T15:15:00', true],
      ['01-05T20:55:00', true],
      ['01-06T02:30:00', true],
      ['01-06T02:30:01', false],
      ['01-10T01:00:00', true],
      ['01-10T09:00:00', false],
      ['01-11T21:00:00', false],
      ['07-06T08:54:59', false],
      ['07-06T08:55:00', true],
      ['07-07T02:30:01', false],
    ])('%s in Beijing is in trading hours: %s', (time, isInside) => {
      vi.stubEnv('TZ', zone)
      expect(isTradingSession(new Date(`2026-${time}+08:00`))).toBe(isInside)
    })
  },
)
