import { history, redo, undo } from '@codemirror/commands'
import { ChangeSet, EditorState, Text, type ChangeSpec, type Transaction } from '@codemirror/state'
import { expect, it } from 'vitest'
import { editorText } from '../source/source-positions'
import { changesBetween, differingLines } from './differences'
import { indentationIn } from './indentation'
import { formedText, textForm } from './text-form'

it.each<[string, ChangeSpec, string]>([
  ['a\nb', { from: 1, insert: '\n' }, 'a\n\nb'],
  ['\uFEFFa\r\nb\r\n', { from: 0, insert: '\n' }, '\uFEFF\r\na\r\nb\r\n'],
  ['\uFEFFa\rb', { from: 0, to: 3 }, '\uFEFF'],
  ['a\r\nb\nc\nd\re', { from: 2, insert: 'x' }, 'a\r\nxb\nc\nd\re'],
  // A new line ends like the one that it is typed in.
  ['a\r\nb\nc\r\nd', { from: 3, insert: '\n' }, 'a\r\nb\n\nc\r\nd'],
  ['a\r\nb\nc\r\nd', { from: 7, insert: '\n' }, 'a\r\nb\nc\r\nd\r\n'],
  ['a\r\nb\nc\r\nd', { from: 1, to: 5 }, 'a\r\nd'],
  // Without the b, a lone CR would stand before an LF, as one line end.
  ['a\rb\nc', { from: 2, to: 3 }, 'a\r\n\nc'],
])('%j keeps its line ends and mark', (text, changes, edited) => {
  let state = EditorState.create({ doc: editorText(text), extensions: [history(), textForm(text)] })
  const dispatch = (transaction: Transaction) => (state = transaction.state)
  expect(formedText(state)).toBe(text)
  dispatch(state.update({ changes }))
  expect(formedText(state)).toBe(edited)
  undo({ state, dispatch })
  expect(formedText(state)).toBe(text)
  redo({ state, dispatch })
  expect(formedText(state)).toBe(edited)
})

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
  expect(indentationIn(Text.of(text.split('\n')), language)).toBe(unit)
})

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
