/*
 * Runs a table of short texts through the search for their indentation unit; the expected value is
 * undefined where no line reveals one.
 */
import { Text } from '@codemirror/state'
import { expect, it } from 'vitest'
import { indentationIn } from './indentation'

it.each([
  ['python', 'def f():\n  return 1', '  '],
  ['python', 'class A:\n\tdef f(self):\n\t\treturn 1', '\t'],
  ['python', 'if a:  # why\n        b = 1\nc = 2', '        '],
  // Aligned lines say nothing about blocks.
  ['python', 'x = f(a,\n      b)', undefined],
  ['python', 'def f(a,\n      b):\n  return a', '  '],
  ['python', 'A = {\n    "a": 1,\n    "b": 2,\n}\nif a:\n  if b:\n    c()\nif d:\n    e()', '  '],
  ['json', '{\n    "a": 1\n}', '    '],
  ['plaintext', '/**\n * A\n */\nrule\n\tcommand', '\t'],
  ['plaintext', 'a\nb', undefined],
])('finds how a text in %s is indented: %j', (language, text, unit) => {
  // Text.of takes lines without their breaks, so the string is split first.
  expect(indentationIn(Text.of(text.split('\n')), language)).toBe(unit)
})
