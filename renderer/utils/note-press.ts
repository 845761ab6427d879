/**
 * What comes late never acts on a user who has moved on. A press may start a read whose answer opens a tab, selects a
 * record or moves the focus: by then the user may have pressed or typed something else, which it must not disturb.
 */

const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock']

let acts = 0

/**
 * Call it before the first `await`. The function that it returns says whether the user has pressed or typed anything else
 * since. Another press on the same control is noted anew, and so is the answer to a question on the way.
 */
export function notePress(): () => boolean {
  const noted = acts
  return () => acts !== noted
}

/** Call it once a page, before anything can stop an event. */
export function countPresses(): void {
  const onMouseDown = ({ isTrusted, detail }: MouseEvent) => {
    // The second press of a double click is no new act.
    if (isTrusted && detail < 2) acts += 1
  }
  const onKeyDown = ({ isTrusted, repeat, key }: KeyboardEvent) => {
    if (isTrusted && !repeat && !MODIFIERS.includes(key)) acts += 1
  }
  window.addEventListener('mousedown', onMouseDown, true)
  window.addEventListener('keydown', onKeyDown, true)
}
