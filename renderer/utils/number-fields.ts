/**
 * Lets a number be typed with a Chinese input method, on the whole page. It writes "2.5" as "2。5", or as "２．５" in full
 * width; "2,5" is as common. A number field drops such characters without a sign, so that 2.5 would become 25.
 *
 * Pasted, dropped and dictated texts lose characters in the same way: "50万" would become 50, and two cells one number.
 * So they are inserted only if they are one number.
 */

import { pastedNumber, toAscii } from './number-text'

const NUMBER_FIELD = 'input[type="number"], input[inputmode="decimal"]'
const NUMBER_CHARACTERS = /^[\d.,e+-]+$/i
/** As far as it has been typed. */
const BEGUN_NUMBER = /^-?\d*\.?\d*(e[-+]?\d*)?$/i

/**
 * True for a percentage, a ratio or a rate, whose step is a fraction or "any". Whole numbers and money have no such step:
 * there, a comma separates thousands.
 */
const takesDecimalComma = ({ step }: HTMLInputElement) => step === 'any' || !Number.isInteger(Number(step))

const typedNumber = (text: string, field: HTMLInputElement) =>
  takesDecimalComma(field) ? toAscii(text).replaceAll(',', '.') : toAscii(text)

const numberFieldOf = ({ target }: Event) =>
  target instanceof HTMLInputElement && target.matches(NUMBER_FIELD) ? target : undefined

/** As if typed: with its events, and undone by Ctrl+Z. No other way keeps the caret and a text like "2." */
const type = (text: string) => document.execCommand('insertText', false, text)

/**
 * The text from the caret to one end. A number field tells neither its caret nor a text that is no number yet, but the
 * page's selection does.
 */
function textBeside(caret: 'backward' | 'forward'): string {
  const selection = getSelection()!
  const { length } = selection.toString()
  // Collapses the selection to its end.
  if (length > 0) selection.modify('move', 'forward', 'character')
  selection.modify('extend', caret, 'lineboundary')
  const text = selection.toString()
  if (text !== '') selection.modify('move', caret === 'backward' ? 'forward' : 'backward', 'character')
  for (let at = 0; at < length; at += 1) selection.modify('extend', 'backward', 'character')
  return caret === 'backward' ? text.slice(0, text.length - length) : text
}

/** The field's frame shows nothing else. */
const unitOf = (field: HTMLInputElement) => field.parentElement?.textContent.trim() ?? ''

const numberIn = (text: string, field: HTMLInputElement) =>
  pastedNumber(text, { unit: unitOf(field), takesDecimalComma: takesDecimalComma(field) })

/** Undefined if the text is not one number, or would make none of what the field holds. */
function insertedNumber(text: string, field: HTMLInputElement): string | undefined {
  const number = numberIn(text, field)
  const fits = number && BEGUN_NUMBER.test(textBeside('backward') + number + textBeside('forward'))
  return fits ? number : undefined
}

function onBeforeInput(event: InputEvent): void {
  const { data, isComposing, inputType } = event
  const field = numberFieldOf(event)
  if (isComposing || !data || !field) return
  const isTyped = inputType === 'insertText' && (data.length === 1 || NUMBER_CHARACTERS.test(toAscii(data)))
  let text: string | undefined
  if (isTyped) text = typedNumber(data, field)
  // A text field drops nothing, and its owner reads what it holds.
  else text = field.type === 'number' ? insertedNumber(data, field) : toAscii(data)
  if (text === data) return
  event.preventDefault()
  if (text === undefined) tellRefused(data)
  else type(text)
}

/** A dropped number takes the place of the old one: at the pointer, the two would make a third. */
function onDrop(event: DragEvent): void {
  const field = numberFieldOf(event)
  const text = event.dataTransfer?.getData('text/plain')
  if (!text || !field) return
  event.preventDefault()
  const number = field.type === 'number' ? numberIn(text, field) : toAscii(text)
  if (number === undefined) return tellRefused(text)
  field.select()
  type(number)
}

/** A slip of the mouse must not move digits within a number, or out of it. */
function onDragStart(event: DragEvent): void {
  if (numberFieldOf(event)) event.preventDefault()
}

/**
 * An arrow key that chooses among the input method's suggestions reaches the page on macOS. The field would count with it,
 * and report the result as changed: a limit would be saved.
 */
function onKeyDown(event: KeyboardEvent): void {
  if (event.isComposing && /^Arrow(Up|Down)$/.test(event.key) && numberFieldOf(event)) event.preventDefault()
}

/** Where the running composition stands, what it has replaced, and by what. */
let before = ''
let replaced = ''
let inserted = ''
let isRewritten = false

function onCompositionStart(event: CompositionEvent): void {
  if (numberFieldOf(event)) {
    before = textBeside('backward')
    replaced = getSelection()!.toString()
  }
  isRewritten = false
}

/** Undefined for a text of digits and others, such as "50万". Without a digit, the field drops all of it. */
function composedNumber(text: string, field: HTMLInputElement): string | undefined {
  const typed = typedNumber(text, field)
  const wouldChange = field.type === 'number' && /\d/.test(typed) && !NUMBER_CHARACTERS.test(typed)
  return wouldChange ? undefined : typed
}

function onCompositionUpdate(event: CompositionEvent): void {
  const field = numberFieldOf(event)
  isRewritten = !!field && composedNumber(event.data, field) !== event.data
}

function onInput(event: Event): void {
  if (!(event instanceof InputEvent) || !event.isComposing || !numberFieldOf(event)) return
  inserted = event.data ?? ''
  // Its owner would take the number without its point.
  if (isRewritten) event.stopImmediatePropagation()
}

/** By now the field has dropped the characters from what the composition has inserted, and moved the caret to the end. */
function onCompositionEnd(event: CompositionEvent): void {
  const field = numberFieldOf(event)
  if (!field || !isRewritten) return
  field.select()
  const selection = getSelection()!
  const after = selection.toString().slice(before.length + inserted.length)
  const number = composedNumber(event.data, field)
  type(before + (number ?? replaced) + after)
  if (number === undefined) tellRefused(event.data)
  for (let at = 0; at < after.length; at += 1) selection.modify('move', 'backward', 'character')
}

let tellRefused: (text: string) => void

/** Call it before anything else listens at the window. */
export function guardNumberFields(onRefused: (text: string) => void): void {
  tellRefused = onRefused
  window.addEventListener('beforeinput', onBeforeInput, true)
  window.addEventListener('drop', onDrop, true)
  window.addEventListener('dragstart', onDragStart, true)
  window.addEventListener('keydown', onKeyDown, true)
  window.addEventListener('compositionstart', onCompositionStart, true)
  window.addEventListener('compositionupdate', onCompositionUpdate, true)
  window.addEventListener('input', onInput, true)
  window.addEventListener('compositionend', onCompositionEnd, true)
}
