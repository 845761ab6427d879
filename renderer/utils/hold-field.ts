/**
 * Whoever turns to another window has not left the field. But the browser reports the field as changed and blurred then: a
 * half-typed limit would be saved, and an emptied one restored before the copied number is pasted. So the page learns
 * neither of this nor of the focus that comes back, and what the browser does not repeat once the field is really left is
 * made up for here.
 */

import { CONTROL, TEXT_FIELD } from './press-guard'
import { hasPressWokenWindow } from './user-presence'

const isField = (target: unknown): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && target.type !== 'file' && target.matches(TEXT_FIELD))

/** The field that only its window has taken the focus from. It keeps its place until it is left. */
let held: { field: HTMLInputElement | HTMLTextAreaElement; isChangeDue: boolean } | undefined

function hold(event: Event, field: NonNullable<typeof held>['field']): void {
  event.stopImmediatePropagation()
  if (held?.field !== field) held = { field, isChangeDue: false }
  if (event.type === 'change') held.isChangeDue = true
}

function reportChange(): void {
  if (!held?.isChangeDue) return
  held.isChangeDue = false
  held.field.dispatchEvent(new Event('change', { bubbles: true }))
}

function onLeave(event: Event): void {
  const { target, isTrusted, type } = event
  if (!isTrusted || !isField(target)) return
  // A window that was minimised may deny its focus while the user goes from field to field.
  if (!document.hasFocus() && document.activeElement === target) return hold(event, target)
  if (held?.field !== target) return
  // The browser reports it by itself if the user has typed on.
  if (type === 'change') held.isChangeDue = false
  if (type !== 'blur') return
  reportChange()
  held = undefined
}

function onReturn(event: Event): void {
  if (event.target === held?.field) event.stopImmediatePropagation()
  // Meanwhile the page has moved the focus, of which the browser tells nothing.
  else if (event.target === window && document.activeElement !== held?.field) leaveHeld()
}

/** What else takes a press shows it by its cursor, as a card does. */
const isPlain = (target: Element) =>
  !target.closest(`${CONTROL}, ${TEXT_FIELD}`) && getComputedStyle(target).cursor !== 'pointer'

/** A press on plain text that only brings the window back leaves no field. */
function onMouseDown(event: MouseEvent): void {
  if (held && hasPressWokenWindow() && isPlain(event.target as Element)) event.preventDefault()
}

function onKeyDown({ key, isComposing, target }: KeyboardEvent): void {
  // By then the browser has reported it if the user has typed on.
  if (key === 'Enter' && !isComposing && target instanceof HTMLInputElement) setTimeout(reportChange)
}

function leaveHeld(): void {
  const field = held?.field
  // A field that has gone takes its text along.
  if (field?.isConnected) {
    reportChange()
    field.dispatchEvent(new FocusEvent('blur'))
    field.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  }
  held = undefined
}

/** As if the user had pressed beside it. */
export function leaveField(): void {
  const field = document.activeElement
  if (isField(field)) field.blur()
  // Without its window's focus, the field is left without a word.
  leaveHeld()
  // It gets the focus back at once, which must open no list.
  if (isField(field)) held = { field, isChangeDue: false }
}

/** Call it before anything else listens at the window. */
export function holdFields(): void {
  for (const type of ['change', 'blur', 'focusout']) window.addEventListener(type, onLeave, true)
  for (const type of ['focus', 'focusin']) window.addEventListener(type, onReturn, true)
  window.addEventListener('mousedown', onMouseDown, true)
  window.addEventListener('keydown', onKeyDown, true)
}
