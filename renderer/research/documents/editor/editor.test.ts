/*
 * Tests the editor's text logic on bare states and texts, without a view or a DOM. The cases cover
 * line ends that survive edits, undo and redo, the indentation found around a given line, changes
 * that turn one text into another, and the recognition of typed lines. The last of these reads the
 * state's undo history, so those states are created with the history extension and edited through
 * transactions.
 */
import { history, redo, undo } from '@codemirror/commands'
import { ChangeSet, EditorState, Text, type ChangeSpec, type Transaction } from '@codemirror/state'
import { expect, it, onTestFinished, vi } from 'vitest'
import { changesBetween, differingLines } from './differences'
import { indentationAt } from './indentation'
import { keepLineEnds, textWithLineEnds } from './line-ends'
import { typedLines } from './typed-lines'

// Each row has a text, a change and the expected result. Positions count any line end as one
// character, also CR LF: in `a\r\nb\nc\r\nd` the end of the text is 7, and removing 1 to 5 leaves
// only the line end behind c.
it.each<[string, ChangeSpec, string]>([
  ['a\nb', { from: 1, insert: '\n' }, 'a\n\nb'],
  ['a\r\nb\r\n', { from: 0, insert: '\n' }, '\r\na\r\nb\r\n'],
  ['a\rb', { from: 3, insert: '\n' }, 'a\rb\r'],
  ['a\r\nb\nc\nd\re', { from: 2, insert: 'x' }, 'a\r\nxb\nc\nd\re'],
  // A new line ends like the one that it is typed in.
  ['a\r\nb\nc\r\nd', { from: 3, insert: '\n' }, 'a\r\nb\n\nc\r\nd'],
  ['a\r\nb\nc\r\nd', { from: 7, insert: '\n' }, 'a\r\nb\nc\r\nd\r\n'],
  ['a\r\nb\nc\r\nd', { from: 1, to: 5 }, 'a\r\nd'],
  // Without the b, a lone CR would stand before an LF, as one line end.
  ['a\rb\nc', { from: 2, to: 3 }, 'a\r\n\nc'],
])('%j keeps its line ends', (text, changes, edited) => {
  let state = EditorState.create({ doc: text, extensions: [history(), keepLineEnds(text)] })
  // Stands in for a view: undo and redo hand their transaction to it, and the next step reads the
  // state that it stores.
  const dispatch = (transaction: Transaction) => (state = transaction.state)
  expect(textWithLineEnds(state)).toBe(text)
  dispatch(state.update({ changes }))
  expect(textWithLineEnds(state)).toBe(edited)
  undo({ state, dispatch })
  expect(textWithLineEnds(state)).toBe(text)
  redo({ state, dispatch })
  expect(textWithLineEnds(state)).toBe(edited)
})

it.each([
  ['python', 'def f():\n  return 1', '  '],
  ['python', 'class A:\n\tdef f(self):\n\t\treturn 1', '\t'],
  ['python', 'if a:  # why\n        b = 1\nc = 2', '        '],
  // Aligned lines and texts say nothing about blocks.
  ['python', 'x = f(a,\n      b)', undefined],
  ['python', 'def f(a,\n      b):\n  return a', '  '],
  ['python', 'def f():\n    """Options:\n      a: first\n    """\n    return 1', '    ', 5],
  // A block that was pasted keeps its own.
  ['python', 'def f():\n  return 1\ndef g():\n    return 2\ndef h():\n  return 3', '    ', 4],
  // One inside another ends where the line goes on with the outer one.
  ['python', 'def f():\n    if a:\n      b = 1\n    return b', '    ', 4],
  // These colons open no block.
  ['python', 'class A:\n  def f(a):\n    b = 1\n# if a:\n    return b', '  ', 5],
  ['python', 'def f(a):\n    b = a.apply(lambda c:\n                c + 1)\n    return b', '    ', 4],
  ['json', '{\n    "a": 1\n}', '    '],
  ['plaintext', '/**\n * A\n */\nrule\n\tcommand', '\t'],
  ['plaintext', 'a\nb', undefined],
])('finds how a text in %s is indented: %j', (language, text, unit, lineNumber = 1) => {
  expect(indentationAt(Text.of(text.split('\n')), lineNumber, language)).toBe(unit)
})

/**
 * Some end with a line break and some do not, which shifts the change: from `a` to `a\nb`, the
 * break and the b are inserted together at 1, the end of the text.
 */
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

it.each([
  [60_000, 6000, 10],
  [20_000, 40, 500],
])('finds each replaced line of a text of %i lines', (length, distance, count) => {
  // However slow this computer is.
  vi.useFakeTimers({ toFake: ['Date'] })
  // The comparison has a time limit, which cannot run out while the clock stands still. The real
  // clock returns even when the expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  const lines = Array.from({ length }, (_, at) => `line ${at}`)
  const replaced = lines.map((line, at) => (at % distance === 7 ? 'replaced' : line))
  expect(differingLines(Text.of(lines), Text.of(replaced))).toHaveLength(count)
})

it('knows a typed line also where others write behind it at the end of the text', () => {
  const typed = EditorState.create({ doc: 'a = 10\nb = 1', extensions: history() }).update({
    changes: { from: 5, to: 6 },
  })
  // Only the second line differs, so the difference runs from 6 to 12, one past the end of the
  // edited text of length 11.
  const after = Text.of(['a = 1', 'c = 2', 'b = 3'])
  expect(changesBetween(typed.newDoc, after, typedLines(typed.state))).not.toEqual([])
})

it('finds the typed lines of a long text soon, although each was changed many times', () => {
  let state = EditorState.create({ doc: 'line\n'.repeat(20_000), extensions: history() })
  for (let step = 0; step < 15; step++) {
    // Places refer to the text before the step. Every line grows by one space each time, so the
    // second line starts at 5, then at 6, and so on.
    const changes = Array.from({ length: 20_000 }, (_, at) => ({ from: at * (5 + step), insert: ' ' }))
    state = state.update({ changes, userEvent: 'input.indent' }).state
  }
  expect(typedLines(state)!({ fromA: 0, toA: 5, fromB: 0, toB: 5 })).toBe(true)
})
