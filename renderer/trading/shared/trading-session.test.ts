import { expect, test } from 'vitest'
import { isTradingSession } from './trading-session'

// 5 January 2026 is a Monday.
test.each([
  ['05T01:00:00', false],
  ['05T08:54:59', false],
  ['05T08:55:00', true],
  ['05T11:30:00.900', true],
  ['05T11:30:01', false],
  ['05T15:15:00', true],
  ['05T20:55:00', true],
  ['06T02:30:00', true],
  ['06T02:30:01', false],
  ['10T01:00:00', true],
  ['10T09:00:00', false],
  ['11T21:00:00', false],
])('2026-01-%s is in trading hours: %s', (time, isInside) => {
  expect(isTradingSession(new Date(`2026-01-${time}`))).toBe(isInside)
})
