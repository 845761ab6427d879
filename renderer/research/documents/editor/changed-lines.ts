import { Chunk } from '@codemirror/merge'
import { StateEffect, StateField, type Text } from '@codemirror/state'
import { Decoration, EditorView, type DecorationSet } from '@codemirror/view'

/** Large texts that have little in common are compared roughly rather than slowly. */
export const DIFF_LIMITS = { scanLimit: 500, timeout: 50 }

const changedLine = Decoration.line({ class: 'cm-changed-line' })
const setChangedLines = StateEffect.define<DecorationSet>()

export const changedLines = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(lines, transaction) {
    const effect = transaction.effects.find((candidate) => candidate.is(setChangedLines))
    return effect ? (effect.value as DecorationSet) : lines.map(transaction.changes)
  },
  provide: (field) => EditorView.decorations.from(field),
})

/** A range ends behind the line break of its last line, which the text's last line lacks. */
function marksIn(doc: Text, ranges: [from: number, to: number][]): DecorationSet {
  const marks = []
  for (const [from, to] of ranges) {
    for (let at = from; at < to && at <= doc.length; at = doc.lineAt(at).to + 1) marks.push(changedLine.range(at))
  }
  return Decoration.set(marks)
}

/** Marks the lines that only one of the two texts has, and returns where they differ. */
export function markChangedLines(before: EditorView, after: EditorView): readonly Chunk[] {
  const [a, b] = [before.state.doc, after.state.doc]
  const chunks = Chunk.build(a, b, DIFF_LIMITS)
  const inA = chunks.map(({ fromA, toA }): [number, number] => [fromA, toA])
  const inB = chunks.map(({ fromB, toB }): [number, number] => [fromB, toB])
  before.dispatch({ effects: setChangedLines.of(marksIn(a, inA)) })
  after.dispatch({ effects: setChangedLines.of(marksIn(b, inB)) })
  return chunks
}

export const unmarkLines = (view: EditorView): void => view.dispatch({ effects: setChangedLines.of(Decoration.none) })
