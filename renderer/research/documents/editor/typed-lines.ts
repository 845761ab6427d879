import { history, historyField, redo, undo } from '@codemirror/commands'
import { ChangeSet, EditorState, type StateCommand, type Transaction } from '@codemirror/state'
import type { Difference } from './differences'

interface Place {
  from: number
  to: number
}

/** Where the command would change the text, however often it is repeated. */
function placesOf(command: StateCommand, state: EditorState): Place[] {
  const places: Place[] = []
  let passed = ChangeSet.empty(state.doc.length).desc
  const dispatch = ({ changes, state: next }: Transaction) => {
    passed = passed.composeDesc(changes)
    // After each step: what one inserts, a later one may delete again.
    passed.iterChangedRanges((from, to) => places.push({ from, to }))
    state = next
  }
  while (command({ state, dispatch }));
  return places
}

/** Tells the lines in which there is something to undo or redo. Undefined when there is nothing at all. */
export function typedLines(state: EditorState): ((lines: Difference) => boolean) | undefined {
  const steps = historyField.init(() => state.field(historyField))
  // The editor's other extensions need not follow these steps.
  const bare = EditorState.create({ doc: state.doc, extensions: [history(), steps] })
  const places = [undo, redo].flatMap((command) => placesOf(command, bare))
  if (places.length === 0) return undefined
  return ({ fromA, toA }) => {
    // No line break stands behind the last line, so the one above it changes instead.
    const start = toA > state.doc.length ? Math.max(0, fromA - 1) : fromA
    return places.some(({ from, to }) => (from < toA && to > start) || (from === to && from === start))
  }
}
