/*
 * Runs compiled expressions at width 800, height 400 and dpr 2, so 800 * 2 / 4 gives 400.
 */
import { expect, test } from 'vitest'
import { compileSizeExpression } from './no-eval-plugin'

test.each([
  ['height', 400],
  ['width * dpr / 4', 400],
  [' [width * 1.0 / 16, height / 16] ', [50, 25]],
])('computes %s', (expression, size) => {
  expect(compileSizeExpression(expression)(800, 400, 2)).toEqual(size)
})
