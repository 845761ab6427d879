/*
 * Tests the pure helpers for deadlines, signal times and order actions, without a DOM; the
 * deadline cases share a fixed `now`.
 */
import { expect, test } from 'vitest'
import { countdown, isExpired, signalTime } from './deadline'
import { tradeActionLabel, tradeActionTone } from './trade-action'

const now = Date.parse('2026-01-05T06:00:00Z')
const after = (seconds: number) => new Date(now + seconds * 1000).toISOString()

// 3725 seconds are 3600 + 2 × 60 + 5, hence 1h2m5s. Fractions are cut off, so 61.9 gives 1m1s, and
// a passed deadline stays at 0s.
test.each([
  [after(3725), '1h2m5s', false],
  [after(3600), '1h', false],
  [after(61.9), '1m1s', false],
  [after(0), '0s', true],
  [after(-5), '0s', true],
  [null, '--', false],
  ['盘后', '--', false],
])('a deadline at %s leaves %s', (deadline, left, expired) => {
  expect({ countdown: countdown(deadline, now), isExpired: isExpired(deadline, now) }).toEqual({
    countdown: left,
    isExpired: expired,
  })
})

test('an invalid signal time is shown unchanged', () => {
  expect(signalTime(null)).toBe('--')
  expect(signalTime('昨夜')).toBe('昨夜')
  // The text has no zone and is read as local time, so the result is the same in every time zone.
  expect(signalTime('2026-01-05T00:02:06')).toBe('2026/1/5 00:02:06')
})

test('actions have a label and a colour; unknown ones are shown unchanged', () => {
  const seen = ['buy_close', 'sell_open', 'roll', ''].map((action) => [
    tradeActionLabel(action),
    tradeActionTone(action),
  ])
  expect(seen).toEqual([
    ['买平', 'rise'],
    ['卖开', 'fall'],
    ['roll', undefined],
    ['-', undefined],
  ])
})
