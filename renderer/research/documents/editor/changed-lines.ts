/*
 * Highlights, in each of two editors, the lines that the other one's text does not have. A line
 * comparison gives position ranges for both documents; these become line decorations, which each
 * view receives through an effect. The state field keeps the set until the next such effect
 * replaces it, and meanwhile moves it along with edits. A view needs the field among its
 * extensions, or the effect shows nothing.
 */
import { StateEffect, StateField, type Text } from '@codemirror/state'
import { Decoration, EditorView, type DecorationSet } from '@codemirror/view'
import { differingLines, type Difference } from './differences'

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

function marksIn(doc: Text, ranges: [from: number, to: number][]): DecorationSet {
  const marks = []
  for (const [from, to] of ranges) {
    // An empty range, as on a side that lacks the lines, gives no mark.
    for (let at = from; at < to && at <= doc.length; at = doc.lineAt(at).to + 1) marks.push(changedLine.range(at))
  }
  return Decoration.set(marks)
}

/** Marks the lines that only one of the two texts has, and returns where they differ. */
export function markChangedLines(before: EditorView, after: EditorView): readonly Difference[] {
  const [a, b] = [before.state.doc, after.state.doc]
  const differences = differingLines(a, b)
  const inA = differences.map(({ fromA, toA }): [number, number] => [fromA, toA])
  const inB = differences.map(({ fromB, toB }): [number, number] => [fromB, toB])
  before.dispatch({ effects: setChangedLines.of(marksIn(a, inA)) })
  after.dispatch({ effects: setChangedLines.of(marksIn(b, inB)) })
  return differences
}

export const unmarkLines = (view: EditorView): void => view.dispatch({ effects: setChangedLines.of(Decoration.none) })
