/*
 * Checks that the changes computed between two texts turn the first into the second, and that a
 * line comparison of a long text still reports scattered replacements one by one.
 */
import { ChangeSet, Text } from '@codemirror/state'
import { expect, it } from 'vitest'
import { changesBetween, differingLines } from './differences'

const TEXTS = ['', 'a', 'a\n', '\n\na', 'a\nb', 'b\na\nc', 'a\nb\n\nb\n', 'c\nab\nb'].map((text) =>
  Text.of(text.split('\n')),
)

it('turns any text into any other', () => {
  for (const before of TEXTS) {
    for (const after of TEXTS) {
      const changes = ChangeSet.of(changesBetween(before, after), before.length)
      expect(changes.apply(before).toString()).toBe(after.toString())
    }
  }
})

it('finds each replaced line of a long text', () => {
  const lines = Array.from({ length: 60_000 }, (_, at) => `line ${at}`)
  const replaced = lines.map((line, at) => (at % 6000 === 7 ? 'replaced' : line))
  expect(differingLines(Text.of(lines), Text.of(replaced))).toHaveLength(10)
})
