/*
 * Enters numbers into one shared field in every way a user can: by keys, input method, paste and
 * drop. After each case it compares the value shown with the one last heard through input events,
 * since a page that listens must never be left with another number. The cases cover full-width
 * points, commas, and text that is inserted whole or refused. Steps are functions that return
 * promises, so that a table can list them before the field is on the page.
 */
import { afterEach, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'

// The browser's own protocol plays the input method.
const input = cdp() as unknown as { send: (method: string, parameters: object) => Promise<void> }
/**
 * Puts in the text at once, with no key events, and ends a composition that is under way.
 */
const insert = (text: string) => () => input.send('Input.insertText', { text })
/**
 * Shows text that is still being composed, with the caret behind it. An empty text cancels the
 * composition.
 */
const compose = (text: string) => () =>
  input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
const press = (keys: string) => () => userEvent.keyboard(keys)
/** As macOS tells of a key that the input method has taken. */
const chooseWith = (key: string) => () =>
  input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, code: key, windowsVirtualKeyCode: 229 })

const field = document.createElement('input')
afterEach(() => field.remove())

/**
 * Where the caret stands between 1 and 9, "2。5" and then 7 give 12.579, so the caret must end up
 * right behind what was composed. In 1889 the two eights are selected and replaced, which gives
 * 12.59.
 */
const CASES = [
  ['plain text', [insert('2'), insert('。'), insert('5')], 2.5],
  ['full width', [insert('－２．５')], -2.5],
  ['a composed point', [press('2'), compose('。'), insert('。'), press('5')], 2.5],
  ['a composed number', [press('1'), compose('2'), compose('2。'), compose('2。5'), insert('2。5')], 12.5],
  [
    'one chosen with the arrow keys',
    [compose('2。5'), chooseWith('ArrowDown'), chooseWith('ArrowUp'), insert('2。5')],
    2.5,
  ],
  ['one within another', [press('19{ArrowLeft}'), compose('2。5'), insert('2。5'), press('7')], 12.579],
  [
    'one over a selection',
    [press('1889{ArrowLeft}{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}'), compose('2。5'), insert('2。5')],
    12.59,
  ],
  ['one that leaving the field ends', [press('19{ArrowLeft}'), compose('2。5'), () => field.blur()], 12.59],
  ['a cancelled one', [press('12{ArrowLeft}'), compose('。'), compose('')], 12],
] as const

test.each([{ type: 'number' }, { inputMode: 'decimal' }])(
  'in a field with %o a point stays a point',
  async (attributes) => {
    for (const [name, steps, number] of CASES) {
      // Taking the field out and putting it back starts each case afresh. Its type is set back to
      // text first, as only some attributes name another.
      field.remove()
      Object.assign(field, { type: 'text', step: 'any', value: '', ...attributes })
      document.body.append(field)
      field.focus()
      const values: string[] = []
      // Assigned and not added as a listener, so it replaces that of the case before.
      field.oninput = () => values.push(field.value)
      for (const step of steps) await step()
      expect({ name, value: field.value, heard: values.at(-1) }).toEqual({
        name,
        value: String(number),
        heard: String(number),
      })
      // 25 is what 2.5 becomes when its point gets lost. It must not be heard even for a moment.
      expect(values).not.toContain('25')
    }
  },
)

// The columns are the field's attributes, the value after typing 2,5 and the value after pasting
// 1,234.5. The step decides about a typed comma: with 0.1 or "any" it is a point, with whole steps
// it is dropped.
test.each([
  // A percentage or a rate: a typed comma is its point, but a pasted one separates thousands.
  [{ type: 'number', step: '0.1' }, '2.5', '1234.5'],
  [{ type: 'number', step: 'any' }, '2.5', '1234.5'],
  // Whole numbers and amounts of money.
  [{ type: 'number', step: '10000' }, '25', '1234.5'],
  [{ type: 'number', step: '' }, '25', '1234.5'],
  [{ type: 'text', step: '', inputMode: 'decimal' }, '2,5', '1,234.5'],
])('a comma in a field with %o', async (attributes, typed, pasted) => {
  Object.assign(field, attributes)
  document.body.append(field)
  // Empties the field and focuses it, so the ways of entering the same text don't build on each
  // other.
  const enter = async (...steps: (() => unknown)[]) => {
    field.value = ''
    field.focus()
    for (const step of steps) await step()
    return field.value
  }
  expect(await enter(press('2,5'))).toBe(typed)
  expect(await enter(insert('2'), insert('，'), insert('5'))).toBe(typed)
  expect(await enter(press('2'), compose('，'), insert('，'), press('5'))).toBe(typed)

  // Copying from a text area puts the text on the clipboard as it stands, with its comma.
  const source = document.createElement('textarea')
  source.value = '1,234.5'
  document.body.append(source)
  source.select()
  await userEvent.copy()
  source.remove()
  expect(await enter(() => userEvent.paste())).toBe(pasted)
})

/**
 * Selecting the source takes the focus, so the field gets it back before the paste. The cases that
 * replace a part rely on the field keeping its selection meanwhile.
 */
const paste = (text: string) => async () => {
  const focused = document.activeElement as HTMLElement
  const source = document.createElement('textarea')
  source.value = text
  document.body.append(source)
  source.select()
  await userEvent.copy()
  source.remove()
  focused.focus()
  await userEvent.paste()
}
const drop = (text: string) => async () => {
  const { x, y, width, height } = field.getBoundingClientRect()
  // The test runs in a frame, while the protocol counts its coordinates from the outer page, so
  // the frame's offset is added.
  const frame = window.frameElement!.getBoundingClientRect()
  const data = { items: [{ mimeType: 'text/plain', data: text }], dragOperationsMask: 1 }
  for (const type of ['dragEnter', 'dragOver', 'drop']) {
    await input.send('Input.dispatchDragEvent', {
      type,
      x: frame.x + x + width - 30,
      y: frame.y + y + height / 2,
      data,
    })
  }
}
/**
 * Drags from the first digits to a point further right in the same field.
 */
const dragWithin = () =>
  userEvent.dragAndDrop(field, field, { sourcePosition: { x: 8, y: 10 }, targetPosition: { x: 120, y: 10 } })

// The columns are the name, the value before, the steps, the value after and, only where the text
// is refused, that text. Pasting 000 behind the 1 of 15 gives 10005, and 3.5 over the "2.5" in
// 12.50 gives 13.50.
test.each([
  ['over the old text', '300', [press('{Control>}a{/Control}'), paste('¥5,000')], '5000'],
  ['within a number', '15', [press('{Home}{ArrowRight}'), paste('000')], '10005'],
  [
    'over a part of it',
    '12.50',
    [press('{Home}{ArrowRight}{Shift>}{ArrowRight}{ArrowRight}{ArrowRight}{/Shift}'), paste('3.5')],
    '13.50',
  ],
  ['behind a sign', '', [press('-'), paste('2.5元')], '-2.5'],
  ['undone', '300', [press('{Control>}a{/Control}'), paste('¥5,000'), press('{Control>}z{/Control}')], '300'],
  ['dropped', '', [drop('¥5,000')], '5000'],
  ['dropped on another number', '300', [drop('¥5,000')], '5000'],
  ['digits dragged within it', '12345', [press('{Home}{Shift>}{ArrowRight}{ArrowRight}{/Shift}'), dragWithin], '12345'],
  ['by an input method', '', [insert('¥5,000')], '5000'],
  ['no number', '300', [press('{Control>}a{/Control}'), paste('50万')], '300', '50万'],
  ['a second point', '1.5', [press('{End}'), paste('2.5')], '1.5', '2.5'],
  ['two cells, dropped', '300', [drop('300\t500')], '300', '300\t500'],
  ['no number by an input method', '300', [press('{Control>}a{/Control}'), insert('50万')], '300', '50万'],
  ['no number composed', '300', [press('{Control>}a{/Control}'), compose('50万'), insert('50万')], '300', '50万'],
  ['no number composed in an empty field', '', [compose('50万'), insert('50万')], '', '50万'],
] as const)('inserted text: %s', async (_name, before, steps, after, refused?: string) => {
  Object.assign(field, { type: 'number', step: '1', value: before })
  document.body.append(field)
  field.focus()
  // Starts with the old value, because a refused text may cause no input event at all.
  let heard: string = before
  field.oninput = () => (heard = field.value)
  let told: string | undefined
  // A refusal is announced by an event on the window that carries the text as it was inserted.
  const onRefused = (event: Event) => (told = (event as CustomEvent<string>).detail)
  window.addEventListener('refused', onRefused)
  for (const step of steps) await step()
  window.removeEventListener('refused', onRefused)
  // A refused text must leave both the field and the listener at the old value. For an accepted
  // one, nothing may be told.
  expect({ shown: field.value, heard, told }).toEqual({ shown: after, heard: after, told: refused })
})
