import { expect, test } from 'vitest'
import { shorten } from './text'

test.each([
  [String.raw`看看[a\[1\].py](./a%5B1%5D.py "yune")`, '看看a[1].py'],
  // The time of a naive pattern doubles with each backslash.
  [`[${String.raw`\a`.repeat(33)}`, `[${String.raw`\a`.repeat(19)}\\…`],
])('%s is shortened', (text, line) => {
  expect(shorten(text)).toBe(line)
})
