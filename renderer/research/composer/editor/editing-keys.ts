import {
  cursorCharLeft,
  cursorCharRight,
  cursorGroupLeft,
  cursorGroupRight,
  cursorLineBoundaryBackward,
  cursorLineBoundaryForward,
  cursorLineDown,
  cursorLineUp,
  deleteGroupBackward,
  deleteGroupForward,
  historyKeymap,
  insertNewline,
  redo,
  selectAll,
  selectCharLeft,
  selectCharRight,
  selectGroupLeft,
  selectGroupRight,
  selectLineDown,
  selectLineUp,
} from '@codemirror/commands'
import { findClusterBreak } from '@codemirror/state'
import type { Command, KeyBinding } from '@codemirror/view'
import { widenSelectionToReferences } from '@/renderer/research/conversation-engine/references/message-references'

/** Deletes the selection, or else the character or chip beside the caret. */
const deleteOne =
  (forward: boolean): Command =>
  ({ state, dispatch }) => {
    if (state.readOnly) return false
    const text = state.doc.toString()
    const { anchor, head, empty } = state.selection.main
    const range = { from: empty ? findClusterBreak(text, head, forward) : anchor, to: head }
    const userEvent = forward ? 'delete.forward' : 'delete.backward'
    dispatch({ changes: widenSelectionToReferences(text, range), userEvent, scrollIntoView: true })
    return true
  }

/**
 * The keys that must step over a chip or delete it whole; the browser handles the rest. The standard
 * keymap is for code: it indents on Enter and would load the syntax parser.
 */
export const EDITING_KEYS: readonly KeyBinding[] = [
  { key: 'ArrowLeft', run: cursorCharLeft, shift: selectCharLeft, preventDefault: true },
  { key: 'ArrowRight', run: cursorCharRight, shift: selectCharRight, preventDefault: true },
  { key: 'Mod-ArrowLeft', mac: 'Alt-ArrowLeft', run: cursorGroupLeft, shift: selectGroupLeft, preventDefault: true },
  {
    key: 'Mod-ArrowRight',
    mac: 'Alt-ArrowRight',
    run: cursorGroupRight,
    shift: selectGroupRight,
    preventDefault: true,
  },
  { key: 'ArrowUp', run: cursorLineUp, shift: selectLineUp, preventDefault: true },
  { key: 'ArrowDown', run: cursorLineDown, shift: selectLineDown, preventDefault: true },
  // The editor learns of a native caret move only later, so a key right after it would act at the old place.
  { key: 'Home', run: cursorLineBoundaryBackward },
  { key: 'End', run: cursorLineBoundaryForward },
  { key: 'Backspace', run: deleteOne(false), shift: deleteOne(false), preventDefault: true },
  { key: 'Delete', run: deleteOne(true), preventDefault: true },
  { key: 'Mod-Backspace', mac: 'Alt-Backspace', run: deleteGroupBackward, preventDefault: true },
  { key: 'Mod-Delete', mac: 'Alt-Delete', run: deleteGroupForward, preventDefault: true },
  { key: 'Enter', run: insertNewline, shift: insertNewline },
  { key: 'Mod-a', run: selectAll },
  // Before the others: with Caps Lock on, the editor would take it for Ctrl+Z.
  {
    any: (view, { keyCode, shiftKey, ctrlKey, metaKey }) =>
      keyCode === 90 && shiftKey && (ctrlKey || metaKey) && (redo(view), true),
  },
  ...historyKeymap,
]
