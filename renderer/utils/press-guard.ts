import { closest, isSettled, isStop, meaningAt } from './settled-controls'
import { hasPressWokenWindow } from './user-presence'

/**
 * Makes a double click one click and a held key one press, on the whole page. Their repeats hit whatever has moved under
 * the pointer or taken the focus meanwhile: the next row's delete button, or the confirmation that the first press opened.
 * For the same reason a press on a marked control is dropped if it was meant for another one (`settled-controls.ts`), which
 * the user is told.
 * A press whose control moves away before the pointer is up still reaches that control.
 *
 * Only `click` events are dropped. Text selection, charts, editors, trees and dividers rely on the other mouse events.
 */

/** Put on what people rightly press fast, such as pagers and number steppers: each of its presses counts. */
const RAPID = '[data-rapid]'

/** Opens a record. */
const ROW = 'tr[tabindex="0"]'
/** Pictures open a larger view. */
export const CONTROL =
  `${ROW}, img, button, a[href], label, select, summary, input, [role="button"], [role="link"], ` +
  '[role="switch"], [role="checkbox"], [role="radio"], [role="tab"], [role="option"], [role^="menuitem"], [role="treeitem"]'
/** A press on a dialog's backdrop closes the dialog, so the next one would reach the page. */
const BACKDROP = '.dialog-mask, [data-ui="dialog-backdrop"]'
export const TEXT_FIELD =
  'textarea, [contenteditable]:not([contenteditable="false"]), ' +
  'input:not([type="button"], [type="submit"], [type="reset"], [type="checkbox"], [type="radio"], [type="range"])'

/** A pointer that moves farther while it is down has left its control on purpose. */
const POINTER_REST_PX = 5

function drop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Counts every press of the pointer, also one on a disabled control, which gets no click event. */
let pointerPresses = 0
/** The latest click that pressed a control: its place in its series of clicks, and what it pressed. */
let pressed = { at: NaN, detail: 0, rapid: false }

const isControl = (target: EventTarget | null) =>
  target instanceof Element &&
  (target.matches(BACKDROP) || (closest(target, CONTROL) !== null && closest(target, TEXT_FIELD) === null))

/** The control that the pointer went down on, and where both were. */
let aim: { control: WeakRef<HTMLElement>; top: number; left: number; x: number; y: number } | undefined
/** What the pointer went down on means; null when something else had lain there just before. */
let meant: string | null | undefined
let downAt = 0

/** The control that has last refused a press, and when that press began. */
let refused = { control: undefined as WeakRef<Element> | undefined, at: 0 }
/** The second click of a slow double click comes sooner, and whoever has read why presses again later. */
const REFUSAL_MS = 500

function onPointerDown(event: PointerEvent): void {
  const { target, clientX: x, clientY: y } = event
  pointerPresses += 1
  downAt = event.timeStamp
  meant = isSettled(event) ? meaningAt(target) : null
  const control = closest(target, CONTROL)
  aim = undefined
  if (!(control instanceof HTMLElement) || closest(target, TEXT_FIELD)) return
  const { top, left } = control.getBoundingClientRect()
  aim = { control: new WeakRef(control), top, left, x, y }
}

/** A press whose control goes while the pointer is down gets no click, but a second one would reach what came there. */
function onPointerUp({ target }: PointerEvent): void {
  const isLost = aim && !aim.control.deref()?.isConnected
  const control = closest(target, CONTROL)
  const means = meaningAt(control)
  if (isLost && control && means && means !== meant) refused = { control: new WeakRef(control), at: downAt }
}

/**
 * The control that has moved away from under a resting pointer, as when the press took the focus from a field that closes
 * then. The browser gives such a click to whatever holds both places.
 */
function missedControl({ target, clientX, clientY }: MouseEvent): HTMLElement | undefined {
  const control = aim?.control.deref()
  if (!aim || !control?.isConnected || control.contains(target as Node)) return undefined
  const { top, left } = control.getBoundingClientRect()
  const hasMoved = top !== aim.top || left !== aim.left
  return hasMoved && Math.hypot(clientX - aim.x, clientY - aim.y) < POINTER_REST_PX ? control : undefined
}

function onClick(event: MouseEvent): void {
  const { detail, target } = event
  const missed = detail > 0 ? missedControl(event) : undefined
  aim = undefined
  // A press on the dimmed page that only brought the window to the front closes no dialog.
  if (hasPressWokenWindow() && target instanceof Element && target.matches(BACKDROP)) return drop(event)
  const reached = missed ?? target
  const rapid = closest(reached, RAPID) !== null
  const isSameSeries = detail > pressed.detail && pointerPresses - pressed.at === detail - pressed.detail
  if (detail > 1 && isSameSeries && !(pressed.rapid && rapid)) return drop(event)
  const means = meaningAt(reached)
  if (detail > 0 && !isStop(means)) {
    const control = closest(reached, CONTROL)
    if (control && control === refused.control?.deref() && downAt - refused.at < REFUSAL_MS) return drop(event)
    if (meant === null || (means && means !== meant)) return refuse(event, control)
  }
  // Later clicks of a series are judged by the one that came through, so a rapid control never excuses another one.
  if (detail > 0 && isControl(reached)) pressed = { at: pointerPresses, detail, rapid }
  if (!missed) return
  drop(event)
  missed.click()
}

function refuse(event: MouseEvent, control: Element | null): void {
  drop(event)
  if (!control) return
  refused = { control: new WeakRef(control), at: downAt }
  if (!closest(control, TEXT_FIELD) && !control.matches(ROW)) tellRefused()
}

/** What had the focus when the key went down. Held weakly, since it may have left the page with a whole panel. */
let heldOn: WeakRef<EventTarget> | undefined

function onKeyDown(event: KeyboardEvent): void {
  const { key, target } = event
  if (!event.repeat) heldOn = target ? new WeakRef(target) : undefined
  else if (key === 'Enter' || key === 'Escape' || key === ' ') {
    if (target !== heldOn?.deref() || !takesRepeats(key, target)) drop(event)
  }
}

function takesRepeats(key: string, target: EventTarget | null): boolean {
  if (key === 'Escape') return false
  if (closest(target, RAPID)) return true
  if (key === ' ') return closest(target, TEXT_FIELD) !== null || closest(target, CONTROL) === null // Scrolls the page.
  return closest(target, TEXT_FIELD) !== null && !(target instanceof HTMLInputElement)
}

/** The press that only woke the window, which macOS keeps to itself, begins no double click. */
const endSeries = () => (pressed = { at: NaN, detail: 0, rapid: false })

let tellRefused: () => void

/** Call it before anything else listens at the window. What it is given tells that a press was not meant for its control. */
export function guardPresses(onRefused: () => void): void {
  tellRefused = onRefused
  window.addEventListener('pointerdown', onPointerDown, true)
  window.addEventListener('pointerup', onPointerUp, true)
  window.addEventListener('click', onClick, true)
  window.addEventListener('blur', endSeries)
  window.addEventListener('keydown', onKeyDown, true)
}
