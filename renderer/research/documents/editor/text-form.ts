import { invertedEffects } from '@codemirror/commands'
import {
  RangeSet,
  RangeValue,
  StateEffect,
  StateField,
  type EditorState,
  type Extension,
  type Range,
} from '@codemirror/state'
import { BYTE_ORDER_MARK } from '../source/source-positions'

// The editor's document knows no byte-order mark, and only one kind of line end. What its text had stands beside it.

class LineEnd extends RangeValue {
  override startSide = -1
  override endSide = -1

  constructor(readonly value: string) {
    super()
  }
}

interface TextForm {
  mark: string
  lineEnd: string
  /** Whole lines that end otherwise. What is typed there ends as they do. */
  otherEnds: RangeSet<LineEnd>
}

function formOf(text: string): TextForm {
  const mark = text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const ends: Range<LineEnd>[] = []
  let from = 0
  let to = 0
  let lineEnd = '\n'
  let unseen = mark.length
  for (const { 0: end, index } of text.matchAll(/\r\n?|\n/g)) {
    if (end !== lineEnd && to > from) ends.push(new LineEnd(lineEnd).range(from, to))
    if (end !== lineEnd) from = to
    lineEnd = end
    to = index - unseen + 1
    unseen += end.length - 1
  }
  return { mark, lineEnd, otherEnds: RangeSet.of(ends) }
}

const setForm = StateEffect.define<TextForm>({
  map: (form, changes) => ({ ...form, otherEnds: form.otherEnds.map(changes) }),
})

const formField = StateField.define<TextForm>({
  create: () => formOf(''),
  update(form, { changes, effects }) {
    let next = form.otherEnds.size > 0 ? { ...form, otherEnds: form.otherEnds.map(changes) } : form
    for (const effect of effects) if (effect.is(setForm)) next = effect.value
    return next
  },
  // An undone change gives the line ends back as well.
  provide: (field) =>
    invertedEffects.of(({ docChanged, startState, state }) => {
      const before = startState.field(field)
      return docChanged && before !== state.field(field) ? [setForm.of(before)] : []
    }),
})

export const textForm = (text: string): Extension => formField.init(() => formOf(text))
export const setTextForm = (text: string): StateEffect<unknown> => setForm.of(formOf(text))

/** The document's text in its own form: unchanged, it is the text that was given. */
export function formedText(state: EditorState): string {
  const { mark, lineEnd, otherEnds } = state.field(formField)
  let text = mark
  let last = ''
  let at = 0
  function write(to: number, end: string): void {
    const part = state.doc.sliceString(at, to, end)
    // Side by side, these two would be one line end.
    if (last.endsWith('\r') && part.startsWith('\n')) text += '\n'
    text += part
    last = part || last
    at = to
  }
  for (const cursor = otherEnds.iter(); cursor.value; cursor.next()) {
    write(cursor.from, lineEnd)
    write(cursor.to, cursor.value.value)
  }
  write(state.doc.length, lineEnd)
  return text
}
