/*
 * Checks the pure calculations behind the names: cutting by visible characters, the offset and
 * fade of a slide, and the timing of a scrolling label. Time is passed in as a number, so nothing
 * waits.
 */
import { expect, test } from 'vitest'
import { firstCharacters } from './characters'
import { marqueeDuration, marqueeFade } from './marquee'
import { fadeSide, slideOffset } from './use-text-slide'

test('characters are counted as grapheme clusters', () => {
  expect(firstCharacters('👍🏽👩‍💻é策略', 4)).toBe('👍🏽👩‍💻é策')
})

test('84 hidden pixels slide into view in two seconds, and out again', () => {
  // At 42 pixels per second, 1999 ms give 83.958 pixels, just short of the end.
  expect(slideOffset(0, 84, true, 1999)).toBeLessThan(84)
  expect(slideOffset(0, 84, true, 2000)).toBe(84)
  expect(slideOffset(84, 84, false, 2000)).toBe(0)
  expect([0, 40, 84].map((offset) => fadeSide(offset, 84))).toEqual(['right', 'both', 'left'])
  expect(fadeSide(0, 0)).toBe('none')
})

test('a scrolling label pauses at both ends', () => {
  expect([35, 140].map(marqueeDuration)).toEqual([2400, 5400])
  // Progress runs from 0 to 1 over a round trip: the end is in view at 0.8, and the start is back
  // at 0.9999.
  expect([0.05, 0.4, 0.8, 0.95, 0.9999].map(marqueeFade)).toEqual(['right', 'both', 'left', 'both', 'right'])
})
