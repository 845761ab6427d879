/**
 * Whether the user is at this window or at another program's, and what belongs to the way back. The browser may deny the
 * focus to a window that was minimised until the next press, so a press or a key counts as well.
 */

/** A press that comes this soon after the window's focus has brought it. */
const WAKING_MS = 100

let isHere = globalThis.document === undefined || document.hasFocus()
let returnedAt = -Infinity
let isRefocusing = false
let isWakingPress = false
/** What begins anew when the user comes back. */
const waiting = new Set<() => void>()

/**
 * True while the field that had the focus gets it back with the window. What opens on focus stays closed then: it would
 * take the press that brought the window to the front.
 */
export const isFocusRestored = (): boolean => isRefocusing

/** Whether the last press brought the window to the front. */
export const hasPressWokenWindow = (): boolean => isWakingPress

/**
 * For the time that a user needs to see something: like a timeout, but it ends only while the user is at the window, and
 * begins anew on the way back. Returns what cancels it.
 */
export function afterSeen(ms: number, run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  function cancel(): void {
    clearTimeout(timer)
    waiting.delete(begin)
  }
  function end(): void {
    if (!isHere) return
    cancel()
    run()
  }
  function begin(): void {
    clearTimeout(timer)
    timer = setTimeout(end, ms)
  }
  waiting.add(begin)
  begin()
  return cancel
}

/** Runs whenever the user comes back. */
export const onReturn = (run: () => void): void => void waiting.add(run)

function noteReturn(): void {
  if (isHere) return
  isHere = true
  for (const begin of waiting) begin()
}

function onWindowFocus({ timeStamp }: FocusEvent): void {
  returnedAt = timeStamp
  isRefocusing = true
  setTimeout(() => (isRefocusing = false))
  noteReturn()
}

function onPointerDown({ timeStamp }: PointerEvent): void {
  isWakingPress = timeStamp - returnedAt < WAKING_MS
  isRefocusing = false
  noteReturn()
}

if (globalThis.document) {
  window.addEventListener('blur', () => (isHere = false))
  window.addEventListener('focus', onWindowFocus)
  window.addEventListener('pointerdown', onPointerDown, true)
  window.addEventListener('keydown', noteReturn, true)
}
