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

// The editor's document has only one kind of line end. Those that its text came with are kept beside it.

class LineEnd extends RangeValue {
  override startSide = -1
  override endSide = -1

  constructor(readonly value: string) {
    super()
  }
}

interface LineEnds {
  last: string
  /** Whole lines that end otherwise. What is typed there ends as they do. */
  others: RangeSet<LineEnd>
}

function lineEndsIn(text: string): LineEnds {
  const others: Range<LineEnd>[] = []
  let last = '\n'
  let from = 0
  let to = 0
  let shortened = 0
  for (const { 0: lineEnd, index } of text.matchAll(/\r\n?|\n/g)) {
    if (lineEnd !== last) {
      if (to > from) others.push(new LineEnd(last).range(from, to))
      last = lineEnd
      from = to
    }
    to = index - shortened + 1
    shortened += lineEnd.length - 1
  }
  return { last, others: RangeSet.of(others) }
}

const setEffect = StateEffect.define<LineEnds>({
  // Those of an earlier text fit no other: what is undone after a change from outside ends like the lines around it.
  map: (lineEnds, changes) => (changes.empty ? lineEnds : undefined),
})

const lineEndsField = StateField.define<LineEnds>({
  create: () => lineEndsIn(''),
  update(lineEnds, { changes, effects }) {
    const { last, others } = lineEnds
    let next = others.size > 0 ? { last, others: others.map(changes) } : lineEnds
    for (const effect of effects) if (effect.is(setEffect)) next = effect.value
    return next
  },
  // What is undone gets its line ends back, too.
  provide: (field) =>
    invertedEffects.of(({ docChanged, startState, state }) => {
      const before = startState.field(field)
      return docChanged && before !== state.field(field) ? [setEffect.of(before)] : []
    }),
})

export const keepLineEnds = (text: string): Extension => lineEndsField.init(() => lineEndsIn(text))
export const setLineEnds = (text: string): StateEffect<unknown> => setEffect.of(lineEndsIn(text))

/** The document as a text. Until it is changed, that is the text that it came from. */
export function textWithLineEnds(state: EditorState): string {
  const { last, others } = state.field(lineEndsField)
  let text = ''
  let partBefore = ''
  let at = 0
  function write(to: number, lineEnd: string): void {
    const part = state.doc.sliceString(at, to, lineEnd)
    // Side by side, these two would be one line end.
    if (partBefore.endsWith('\r') && part.startsWith('\n')) text += '\n'
    text += part
    partBefore = part || partBefore
    at = to
  }
  for (const cursor = others.iter(); cursor.value; cursor.next()) {
    write(cursor.from, last)
    write(cursor.to, cursor.value.value)
  }
  write(state.doc.length, last)
  return text
}
