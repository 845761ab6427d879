/*
 * Pins the badge's rounding down and the counts at which its unit changes.
 */
import { expect, test } from 'vitest'
import { badgeText } from './badge'

test.each([
  [1, '1'],
  [999, '999'],
  [1000, '1k'],
  [1999, '1k'],
  [9999, '9k'],
  [10_000, '1w'],
  [25_000, '2w'],
])('%i unread notices show as %s', (count, text) => expect(badgeText(count)).toBe(text))
