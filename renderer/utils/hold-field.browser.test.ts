/*
 * Checks in a real browser that a half-typed field reports its change and blur when the user
 * really leaves it, not when its window merely loses the focus. Before each test the field holds
 * an unreported 3, its window has lost the focus and the log is empty. A test then brings the
 * window back or leaves the field behind it, and compares the log with the events expected, in
 * their order.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { leaveField } from './hold-field'
import { setWindowFocus } from './testing/window-focus'

const field = document.createElement('input')
const other = document.createElement('input')
let heard: string[] = []
for (const type of ['change', 'blur', 'focus'])
  field.addEventListener(type, () => heard.push(type === 'change' ? `change to ${field.value}` : type))

beforeEach(async () => {
  field.type = 'number'
  field.value = '300'
  document.body.append(field, other)
  await userEvent.click(field)
  // Typing over the selected 300 leaves 3, a change that the browser has yet to report. The log is
  // emptied before the window loses the focus, so that an event slipping through then is caught.
  await userEvent.keyboard('{Control>}a{/Control}3')
  heard = []
  await setWindowFocus(false)
})
afterEach(() => {
  field.remove()
  other.remove()
  vi.restoreAllMocks()
})

const press = (keys: string) => () => userEvent.keyboard(keys)

// The steps are functions, so they run only once the window is back. The caret still follows the
// 3: typing 00 makes 300, while 0 and Backspace make 3 again, whose change is still due.
test.each([
  ['is typed on', [press('00{Tab}')], ['change to 300', 'blur']],
  ['is left as it is', [press('{Tab}')], ['change to 3', 'blur']],
  ['is typed on and back', [press('0{Backspace}{Tab}')], ['change to 3', 'blur']],
  ['is entered as it is', [press('{Enter}'), press('{Tab}')], ['change to 3', 'blur']],
  ['is entered after typing', [press('0{Enter}'), press('{Tab}')], ['change to 30', 'blur']],
  ['is left by the press that wakes the window', [() => userEvent.click(other)], ['change to 3', 'blur']],
  [
    'is left while the window still denies its focus',
    [async () => void vi.spyOn(document, 'hasFocus').mockReturnValue(false), press('{Tab}')],
    ['change to 3', 'blur'],
  ],
  ['loses its window once more', [() => setWindowFocus(false), () => setWindowFocus(true)], []],
])('a field that only its window took the focus from hears of nothing until it %s', async (_how, steps, expected) => {
  expect(heard).toEqual([])
  await setWindowFocus(true)
  expect({ heard, value: field.value, focused: document.activeElement }).toEqual({
    heard: [],
    value: '3',
    focused: field,
  })
  for (const step of steps) await step()
  // Polls, because Enter reports a held change from a timer.
  await expect.poll(() => heard).toEqual(expected)
})

test.each([
  ['plain text', '说明', []],
  ['a button', '<button>关闭</button>', ['change to 3', 'blur']],
  ['a card', '<p style="cursor: pointer">账户</p>', ['change to 3', 'blur']],
])('the press on %s that brings the window back', async (_what, markup, expected) => {
  const box = document.body.appendChild(document.createElement('div'))
  onTestFinished(() => box.remove())
  box.innerHTML = markup
  await userEvent.click(box.firstElementChild ?? box)
  expect({ heard, isHere: document.hasFocus() }).toEqual({ heard: expected, isHere: true })
  expect(document.activeElement === field).toBe(expected.length === 0)
})

test.each([
  ['the page moves the focus', () => other.focus(), ['change to 3', 'blur']],
  ['the page removes it', () => field.remove(), []],
])('a field behind another window hears of it on return when %s', async (_what, act, expected) => {
  // Runs while the window is still without focus, when the browser reports no blur by itself.
  act()
  await setWindowFocus(true)
  expect(heard).toEqual(expected)
})

test.each([
  ['behind another one', false],
  ['in front', true],
])('a window that closes %s leaves its field, which gets the focus back without a word', async (_where, isInFront) => {
  await setWindowFocus(isInFront)
  leaveField()
  await expect.poll(() => document.activeElement).toBe(field)
  await setWindowFocus(true)
  // No focus is logged: leaveField holds the field again, so the focus event of its return is
  // stopped before it gets here.
  expect(heard).toEqual(['change to 3', 'blur'])
})
