/*
 * Enters numbers into a real input field and checks that full-width digits, points and commas end
 * up as the expected value. Each step is a function that sends a protocol command or presses keys,
 * and the steps of a case run strictly in order. One field serves both tables of cases and gets
 * the attributes under test before it is used.
 */
import { afterEach, expect, test } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'

// The browser's own protocol plays the input method.
const input = cdp() as unknown as { send: (method: string, parameters: object) => Promise<void> }
const insert = (text: string) => () => input.send('Input.insertText', { text })
/**
 * The caret goes to the end of the composed text; an empty text cancels the composition.
 */
const compose = (text: string) => () =>
  input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
const press = (keys: string) => () => userEvent.keyboard(keys)

const field = document.createElement('input')
afterEach(() => field.remove())

/**
 * In the case with 12.579 the caret stands between 1 and 9, the composition makes it 12.59, and
 * the 7 lands right after the 5.
 */
const CASES = [
  ['plain text', [insert('2'), insert('。'), insert('5')], 2.5],
  ['full width', [insert('－２．５')], -2.5],
  ['a composed point', [press('2'), compose('。'), insert('。'), press('5')], 2.5],
  ['a composed number', [press('1'), compose('2'), compose('2。'), compose('2。5'), insert('2。5')], 12.5],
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
      field.remove()
      // The attributes under test come last, so they override the defaults.
      Object.assign(field, { type: 'text', step: 'any', value: '', ...attributes })
      document.body.append(field)
      field.focus()
      const values: string[] = []
      // Assigning the handler replaces that of the previous case, which would fill the wrong list.
      field.oninput = () => values.push(field.value)
      for (const step of steps) await step()
      // The name is on both sides only so that a failure tells which case it was.
      expect({ name, value: field.value, heard: values.at(-1) }).toEqual({
        name,
        value: String(number),
        heard: String(number),
      })
      // The final value alone would not reveal a point that was lost for a moment, turning 2.5
      // into 25.
      expect(values).not.toContain('25')
    }
  },
)

// A fractional or free step makes a typed comma a point, giving 2.5; with whole steps it is
// dropped, giving 25.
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
  const enter = async (...steps: (() => unknown)[]) => {
    field.value = ''
    field.focus()
    for (const step of steps) await step()
    return field.value
  }
  expect(await enter(press('2,5'))).toBe(typed)
  expect(await enter(insert('2'), insert('，'), insert('5'))).toBe(typed)
  expect(await enter(press('2'), compose('，'), insert('，'), press('5'))).toBe(typed)

  // A real copy from a text area fills the clipboard, so that the field receives a genuine paste.
  const source = document.createElement('textarea')
  source.value = '1,234.5'
  document.body.append(source)
  source.select()
  await userEvent.copy()
  source.remove()
  expect(await enter(() => userEvent.paste())).toBe(pasted)
})
