/**
 * Whether the user is at this window or at another program's. After a window was minimised, the browser may deny its focus
 * until the next press, which therefore counts as well; a frame within the page has the focus without an event.
 */

let isActive = globalThis.document === undefined || document.hasFocus()
const returns = new Set<() => void>()

export const isUserHere = (): boolean => isActive || document.hasFocus()

/** Runs whenever the user comes back to the window. */
export function onUserReturn(run: () => void): void {
  returns.add(run)
}

function noteReturn(): void {
  if (isActive) return
  isActive = true
  for (const run of returns) run()
}

if (globalThis.document) {
  window.addEventListener('blur', () => (isActive = false))
  window.addEventListener('focus', noteReturn)
  for (const press of ['pointerdown', 'keydown']) window.addEventListener(press, noteReturn, true)
}
