/**
 * The browser keeps one history for the whole page: Ctrl+Z changes the field that was edited last, also one that is hidden
 * or saved as it changes, and moves the focus there. So undo and redo are only let through to the field with the focus.
 */
function onBeforeInput(event: InputEvent): void {
  if (!event.inputType.startsWith('history') || event.target === document.activeElement) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

export const keepUndoInField = (): void => window.addEventListener('beforeinput', onBeforeInput, true)
