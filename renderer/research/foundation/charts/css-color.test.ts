/*
 * Runs `parseCssColor` over a table of CSS spellings and compares the exact text it returns.
 */
import { expect, test } from 'vitest'
import { parseCssColor } from './css-color'

// The hex alpha 80 is 128 / 255, hence 0.501961. The second red asks for more chroma than sRGB
// has.
test.each([
  [' #ABC ', 'rgb(170, 187, 204)'],
  ['#aabbcc80', 'rgba(170, 187, 204, 0.501961)'],
  ['rgb(10 20 30 / 50%)', 'rgba(10, 20, 30, 0.5)'],
  ['rgba(255,255,255,.14)', 'rgba(255, 255, 255, 0.14)'],
  ['rgb(100%, 0%, 50%)', 'rgb(255, 0, 128)'],
  ['oklch(1 0 0)', 'rgb(255, 255, 255)'],
  ['oklch(62.8% 0.2576 0.0812turn)', 'rgb(255, 0, 0)'],
  ['oklch(0.628 0.4 29.234 / 0.5)', 'rgba(255, 0, 0, 0.5)'],
  ['transparent', 'rgba(0, 0, 0, 0)'],
  ['oklch(0.5 0.1 none)', ''],
  ['hsl(0 0% 0%)', ''],
  ['#abcde', ''],
  ['rgba(1,2,3,0.5 / 0.2)', ''],
])('reads %s as "%s"', (color, parsed) => {
  expect(parseCssColor(color)).toBe(parsed)
})
