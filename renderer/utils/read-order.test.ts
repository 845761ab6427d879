/*
 * Finishes three overlapping reads in the order 2, 1, 3: turn 1 no longer exceeds the counted 2,
 * so it is refused.
 */
import { expect, test } from 'vitest'
import { createReadOrder } from './read-order'

test('answers count in the order in which their reads began', () => {
  const { start, drop } = createReadOrder()
  const [first, second, third] = [start(), start(), start()]
  expect([second(), first(), third()]).toEqual([true, false, true])

  const dropped = start()
  // Marks turn 4 as counted, so only turn 5 passes.
  drop()
  expect([dropped(), start()()]).toEqual([false, true])
})
