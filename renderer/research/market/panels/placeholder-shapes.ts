/**
 * Holds fixed figures for drawing a placeholder chart: candles as tuples and volumes as plain
 * numbers. The first five entries of a tuple are all numbers, so the compiler cannot notice when
 * two of them are swapped.
 */
type Candle = [
  left: number,
  bottom: number,
  height: number,
  bodyHeight: number,
  bodyBottom: number,
  direction: 'up' | 'down',
]

/** In percent of the price area. */
export const PLACEHOLDER_CANDLES: Candle[] = [
  [4, 22, 25, 10, 6, 'down'],
  [9, 19, 32, 14, 8, 'up'],
  [14, 28, 29, 11, 5, 'up'],
  [19, 34, 34, 15, 7, 'down'],
  [24, 30, 27, 9, 10, 'down'],
  [29, 37, 36, 16, 8, 'up'],
  [34, 44, 30, 12, 7, 'up'],
  [39, 39, 27, 10, 9, 'down'],
  [44, 48, 38, 17, 7, 'up'],
  [49, 54, 32, 13, 8, 'up'],
  [54, 47, 34, 15, 9, 'down'],
  [59, 43, 28, 10, 8, 'down'],
  [64, 50, 36, 16, 7, 'up'],
  [69, 57, 31, 12, 8, 'up'],
  [74, 52, 28, 11, 7, 'down'],
  [79, 59, 38, 17, 8, 'up'],
  [84, 65, 32, 13, 7, 'up'],
  [89, 61, 29, 11, 9, 'down'],
  [94, 69, 36, 16, 7, 'up'],
]

/**
 * There are nineteen values, as many as there are candles, so a change to one list calls for the
 * same change to the other.
 */
export const PLACEHOLDER_VOLUMES = [38, 62, 45, 78, 52, 34, 68, 48, 84, 58, 42, 74, 50, 88, 64, 46, 72, 56, 82]
