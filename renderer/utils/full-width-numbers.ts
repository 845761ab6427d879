/**
 * Lets a number be typed with a Chinese input method, on the whole page. It writes "2.5" as "2。5", or as "２．５" in full
 * width; "2,5" is as common. A number field drops such characters without a sign, so that 2.5 would become 25.
 */

const NUMBER_FIELD = 'input[type="number"], input[inputmode="decimal"]'

/** Full-width characters lie at this distance from their ASCII forms. */
const FULL_WIDTH_OFFSET = 0xfee0
const toAscii = (text: string) =>
  text
    .replaceAll('。', '.')
    .replace(/[！-～]/g, (character) => String.fromCharCode(character.charCodeAt(0) - FULL_WIDTH_OFFSET))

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

function onBeforeInput(event: InputEvent): void {
  const { data, isComposing, inputType } = event
  const field = numberFieldOf(event)
  if (isComposing || !data || !field) return
  // The commas of a pasted number separate its thousands.
  const text = inputType === 'insertText' ? typedNumber(data, field) : toAscii(data)
  if (text === data) return
  event.preventDefault()
  type(text)
}

/**
 * The text before the caret. A number field tells neither its caret nor a text that is no number yet, but the page's
 * selection does.
 */
function textBeforeCaret(): string {
  const selection = getSelection()!
  const { length } = selection.toString()
  // Collapses the selection to its end.
  if (length > 0) selection.modify('move', 'forward', 'character')
  selection.modify('extend', 'backward', 'lineboundary')
  const text = selection.toString()
  if (text !== '') selection.modify('move', 'forward', 'character')
  for (let at = 0; at < length; at += 1) selection.modify('extend', 'backward', 'character')
  return text.slice(0, text.length - length)
}

/** What the running composition has replaced, and by what. */
let before = ''
let inserted = ''
let isRewritten = false

function onCompositionStart(event: CompositionEvent): void {
  if (numberFieldOf(event)) before = textBeforeCaret()
  isRewritten = false
}

function onCompositionUpdate(event: CompositionEvent): void {
  const field = numberFieldOf(event)
  isRewritten = !!field && typedNumber(event.data, field) !== event.data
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
  type(before + typedNumber(event.data, field) + after)
  for (let at = 0; at < after.length; at += 1) selection.modify('move', 'backward', 'character')
}

/** Call it before anything else listens at the window. */
export function acceptFullWidthNumbers(): void {
  window.addEventListener('beforeinput', onBeforeInput, true)
  window.addEventListener('compositionstart', onCompositionStart, true)
  window.addEventListener('compositionupdate', onCompositionUpdate, true)
  window.addEventListener('input', onInput, true)
  window.addEventListener('compositionend', onCompositionEnd, true)
}
