/*
 * Drives a mounted editor in a real browser with keys, clicks and scrolling, and reads the outcome
 * from the model text and the DOM. One helper mounts it over reactive props: what the user types
 * comes back into them, and a test that assigns to them plays the surrounding page, with a text
 * from elsewhere, a new key for a new editor, or an original that turns the view into a
 * comparison. Rendering and measuring come later than an assignment, hence the polls and ticks.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, nextTick, shallowReactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { toEditorValidation, type EditorValidation } from '../source/editor-validation'
import type { EditHistory } from './editor-pane'
import SourceEditor from './SourceEditor.vue'

/**
 * The props are spread inside the render function, so a later assignment renders again, even of a
 * key that is absent here, such as language or original. Edits are written back to modelValue as
 * v-model would do it, so the editor meets its own text again. The 300 pixels make longer texts
 * scroll.
 */
function showEditor(modelValue: string, validation?: EditorValidation) {
  const props = shallowReactive({ modelValue, validation, readOnly: false, onSave: vi.fn() })
  const onEdit = vi.fn((text: string) => (props.modelValue = text))
  void renderInResearch(
    () => () => h(SourceEditor, { ...props, 'onUpdate:modelValue': onEdit, style: 'height: 300px' }),
  )
  return { props, onEdit, content: page.getByRole('textbox', { name: '代码编辑器' }) }
}

/**
 * Joins with commas, so a result of exactly eval also proves that there is no second mark; without
 * marks it is an empty string.
 */
const markedText = () => [...document.querySelectorAll('.cm-lintRange-error')].map((mark) => mark.textContent).join()

test('marks stand only on the text that was validated', async () => {
  const source = 'x = 1\r\n收益 = eval(x)'
  // Column 9 finds eval when UTF-8 bytes are counted from zero: three for each of the two Chinese
  // characters, then a space, the equals sign and a space. Counted in characters, eval would begin
  // at 5.
  const diagnostics = [{ code: 'UNSAFE_CALL', message: '禁止', line: 2, column: 9 }]
  const { props, onEdit } = showEditor(
    source,
    toEditorValidation(source, { status: 'invalid', diagnostics }, 'strategy'),
  )
  await expect.poll(markedText).toBe('eval')

  await page.getByRole('button', { name: '第 2 行：禁止' }).click()
  await userEvent.keyboard('f')
  expect(props.modelValue).toBe('x = 1\r\n收益 = f(x)')
  expect(document.querySelector('.cm-lintRange-error, .cm-gutter-lint, .code-editor-diagnostics')).toBeNull()

  // The validation itself has not changed: its marks return because the text is again the one it
  // was made for. This assignment is no edit, so onEdit stays at the one call for the typed
  // letter.
  props.modelValue = source
  await expect.poll(markedText).toBe('eval')
  expect(onEdit).toHaveBeenCalledOnce()
})

/** Ten lines of a long source are replaced. */
const LONG_SOURCE = Array.from(
  { length: 3000 },
  (_, at) => `    x_${at} = price.shift(${at % 40}).rolling(${at}).mean()`,
)
/**
 * Replaces the indexes 150, 450 and so on to 2850. The middle of the text, around 1500, keeps its
 * lines, so tests that scroll there find the same ones in both.
 */
const CHANGED_SOURCE = LONG_SOURCE.map((line, at) => (at % 300 === 150 ? `    y_${at} = volume` : line))

test('an edit leaves the line ends and the indentation as they are', async () => {
  const source = 'def f(a):\r\n\tif a:\r\n\t\treturn 1'
  const { props, onEdit, content } = showEditor(source)
  Object.assign(props, { language: 'python' })
  await expect.poll(() => document.querySelectorAll('.cm-line > span').length).toBeGreaterThan(0)
  expect(content.element().textContent).toBe('def f(a):\tif a:\t\treturn 1')

  await content.click()
  // Edits at two separate places: the text before def, and a line break at the end that has to
  // become CRLF and take over two tabs. Each is its own undo step, hence the two z below.
  await userEvent.keyboard('{Control>}{Home}{/Control}# 1{Control>}{End}{/Control}{Enter}')
  expect(props.modelValue).toBe('# 1def f(a):\r\n\tif a:\r\n\t\treturn 1\r\n\t\t')
  await userEvent.keyboard('{Control>}zz{/Control}')
  expect(props.modelValue).toBe(source)

  // As when somebody else has saved it with other line ends.
  onEdit.mockClear()
  // Only the line ends differ, so the text in the editor stays the same and nothing is reported.
  // The new ends still have to be taken over, which shows with the next typed character: the whole
  // text then comes back with plain line feeds.
  props.modelValue = 'def f(a):\n\tif a:\n\t\treturn 1'
  await nextTick()
  expect(onEdit).not.toHaveBeenCalled()
  await userEvent.keyboard('{Control>}{End}{/Control}2')
  expect(props.modelValue).toBe('def f(a):\n\tif a:\n\t\treturn 12')
})

test('only what was typed here is undone, also by the next editor, and what the user has chosen instead', async () => {
  const history: EditHistory = {}
  const source = 'a\r\nb\nc\r\n'
  const { props, content } = showEditor(source)
  // A new key makes Vue replace the editor by another one, while the history object given to it
  // lives on. Thus the editor with key 2 can undo what was deleted under key 1.
  Object.assign(props, { key: 1, history })
  const press = async (keys: string) => {
    await content.click()
    await userEvent.keyboard(keys)
    return props.modelValue
  }
  await press('{Control>}{End}{/Control}!')
  props.modelValue = 'theirs\r\nb\nc\r\n!'
  expect(await press('{Control>}z{/Control}')).toBe('theirs\r\nb\nc\r\n')
  // With Caps Lock on, Shift makes a small letter.
  const redoKey = { key: 'z', keyCode: 90, ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true }
  content.element().dispatchEvent(new KeyboardEvent('keydown', redoKey))
  expect(props.modelValue).toBe('theirs\r\nb\nc\r\n!')

  await press('{Control>}a{/Control}{Delete}')
  Object.assign(props, { key: 2 })
  expect(await press('{Control>}z{/Control}')).toBe('theirs\r\nb\nc\r\n!')

  // Marked as chosen, a text set from outside does count as a step of the user: Ctrl+Z brings back
  // the one with the exclamation mark, whereas the change to theirs above was left alone.
  history.chosen = source
  props.modelValue = source
  await expect.poll(() => content.element().textContent).toBe('abc')
  expect(await press('{Control>}z{/Control}')).toContain('!')
})

test('Ctrl+Z never mixes a typed number with the one that others have put in its place, and shows what it does', async () => {
  // So many empty lines that, with the caret at the end, the first line is out of view and the
  // editor no longer draws it. Only then does the later check on it prove that undoing scrolls
  // back.
  const below = '\n'.repeat(99)
  const { props, content } = showEditor(`fast = 10\n\nslow = 60${below}`)
  await content.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}{End}{Backspace}{Backspace}20{Control>}{End}{/Control}')
  const number = page.getByText('fast =')
  await expect.element(number).not.toBeInTheDocument()
  props.modelValue = `fast = 250\n\nslow = 90${below}`
  await nextTick()
  await userEvent.keyboard('{Control>}z{/Control}')
  // The first step back undoes the 250 that others put over the typed 20, and gives 20 whole
  // instead of a blend of both. Nothing was typed at slow, so its 90 stays through undo and redo.
  expect(props.modelValue).toBe(`fast = 20\n\nslow = 90${below}`)
  await expect.element(number).toBeInViewport()
  await userEvent.keyboard('{Control>}y{/Control}')
  expect(props.modelValue).toBe(`fast = 250\n\nslow = 90${below}`)
})

test('Ctrl+Z takes back what others wrote over typed lines in one place at a time', async () => {
  const { props, content } = showEditor('a = 1\n\nb = 1')
  await content.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}{End}0{Control>}{End}{/Control}0')
  props.modelValue = 'a = 25\n\nb = 25'
  await nextTick()
  const undone = []
  for (let press = 0; press < 4; press++) {
    await userEvent.keyboard('{Control>}z{/Control}')
    undone.push(props.modelValue)
  }
  // Typing made both numbers 10 before others wrote 25. The overwritten lines come back first, one
  // per key press, from the top; then the typed zeros go, the latest first, so b before a.
  expect(undone).toEqual(['a = 10\n\nb = 25', 'a = 10\n\nb = 10', 'a = 10\n\nb = 1', 'a = 1\n\nb = 1'])
})

test('a text changed elsewhere moves neither the caret nor the reading place', async () => {
  const { props } = showEditor(LONG_SOURCE.join('\n'))
  const scroller = document.querySelector('.cm-scroller')!
  scroller.scrollTop = scroller.scrollHeight / 2
  await page.getByText('x_1499 =').click()
  await userEvent.keyboard('{End}{Enter}mine')
  // A line is added above the view, so scrollTop has to grow while the reading place stays. The
  // distance from the end does not change, as the rest of the new text has as many lines as
  // before.
  const fromEnd = () => scroller.scrollHeight - scroller.scrollTop
  // The editor scrolls to what was typed with the next frame.
  await new Promise(requestAnimationFrame)
  const before = fromEnd()
  props.modelValue = ['new', ...CHANGED_SOURCE.toSpliced(1500, 0, '    mine')].join('\n')
  await expect.poll(() => Math.abs(fromEnd() - before)).toBeLessThan(3)
  await userEvent.keyboard('!')
  expect(props.modelValue.split('\n')[1501]).toBe('    mine!')
})

test('the next editor goes on at the line where the last one was left, and a comparison of a changed text at its first difference', async () => {
  const { props } = showEditor(LONG_SOURCE.join('\n'))
  const history: EditHistory = {}
  Object.assign(props, { key: 1, history })
  await nextTick()
  const scroller = () => [...document.querySelectorAll('.cm-scroller')].at(-1)!
  /** The uppermost whole line, and where it stands in its editor. */
  function place() {
    const { top } = scroller().getBoundingClientRect()
    const lines = [...scroller().querySelectorAll('.cm-line')]
    const places = lines.map((line) => [line.textContent, Math.round(line.getBoundingClientRect().top - top)] as const)
    return places.find(([, y]) => y >= 0)
  }
  scroller().scrollTop = scroller().scrollHeight / 2
  await expect.poll(place).toEqual([expect.stringContaining('x_15'), expect.anything()])
  const left = place()

  // One that is shown for a moment passes the place on.
  Object.assign(props, { key: 'passing' })
  await nextTick()
  Object.assign(props, { key: 2 })
  await expect.poll(place).toEqual(left)
  Object.assign(props, { key: 3, modelValue: ['new', ...CHANGED_SOURCE].join('\n') })
  await expect.poll(place).toEqual(left)
  // Blank space stands for the lines that have gone.
  for (const key of [4, 5]) {
    Object.assign(props, { key, original: [...LONG_SOURCE.slice(0, 50), ...LONG_SOURCE].join('\n') })
    await expect.poll(place).toEqual(left)
  }
  Object.assign(props, { key: 6, modelValue: CHANGED_SOURCE.join('\n'), original: LONG_SOURCE.join('\n') })
  // The text is now another one than under key 5, so the old place is dropped. The first
  // difference is at index 150, and the lines shown above it put one of x_140 to x_149 at the top.
  await expect.poll(place).toEqual([expect.stringContaining('x_14'), expect.anything()])
})

test('a comparison names its sides and marks the lines that differ, while the user types on', async () => {
  const { props, content } = showEditor('same\nmine\n')
  const changed = () => [...document.querySelectorAll('.cm-changed-line')].map((line) => line.textContent)
  Object.assign(props, { original: 'same\ntheirs\n', captions: ['最新版本', '当前草稿'] })
  await expect.element(page.getByText('当前草稿')).toBeVisible()
  expect(changed()).toEqual(['theirs', 'mine'])
  await content.last().fill('more\nsame\ntheirs\n')
  await expect.poll(changed).toEqual(['more'])

  const blanks = () => document.querySelectorAll('.cm-blank').length
  Object.assign(props, { original: 'same\ntheirs\ntheirs too\n' })
  await expect.poll(blanks).toBeGreaterThan(0)
  Object.assign(props, { original: undefined })
  await expect.element(page.getByText('当前草稿')).not.toBeInTheDocument()
  // Leaves time for work that may have been put off to a later frame, which could otherwise bring
  // marks or blanks back unseen.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect({ changed: changed(), blanks: blanks() }).toEqual({ changed: [], blanks: 0 })
})

test('a comparison of long texts marks only what differs', async () => {
  const { props } = showEditor(CHANGED_SOURCE.join('\n'))
  Object.assign(props, { original: LONG_SOURCE.join('\n') })
  await expect.element(page.getByText('10 处不同')).toBeVisible()
})

/** Whether both sides of a comparison show the line at the same height. */
function areLevel(text: string): boolean {
  // In document order the first hit is the original's and the second the draft's, provided the
  // text occurs once on each side. A line that the editor has not drawn is missing here, so the
  // answer is then false and a poll goes on.
  const [one, other] = [...document.querySelectorAll('.cm-line')]
    .filter(({ textContent }) => textContent === text)
    .map((line) => line.getBoundingClientRect().top)
  return other !== undefined && Math.abs(one - other) <= 1
}

test('equal lines of a comparison stand side by side, and every difference can be reached', async () => {
  const lines = Array.from({ length: 120 }, (_, at) => `line ${at}`)
  const { props, content } = showEditor(lines.toSpliced(1, 0, 'typed', 'typed too').join('\n'))
  await content.click()
  await userEvent.keyboard('{Control>}{Home}{/Control}')
  const theirs = lines.toSpliced(60, 1).toSpliced(90, 0, ...Array.from({ length: 30 }, (_, at) => `theirs ${at}`))
  Object.assign(props, { original: [...theirs, 'end'].join('\n') })

  await expect.poll(() => areLevel('line 5')).toBe(true)
  await expect.element(page.getByText('4 处不同')).toBeVisible()
  for (const equal of ['line 3', 'line 61', 'line 90']) {
    await userEvent.keyboard('{F7}')
    await expect.poll(() => areLevel(equal)).toBe(true)
  }
  await page.getByRole('button', { name: '下一处不同' }).click()
  await expect.poll(() => areLevel('line 119')).toBe(true)
  await page.getByRole('button', { name: '下一处不同' }).click()
  await expect.poll(() => areLevel('line 5')).toBe(true)

  const [left, right] = document.querySelectorAll('.cm-scroller')
  Object.assign(props, { original: ['theirs first', ...theirs, 'end'].join('\n') })
  await expect.poll(() => areLevel('line 5')).toBe(true)
  // Also in the moment in which new blank space has moved the lines.
  left.scrollTop = left.scrollHeight
  await expect.poll(() => right.scrollTop).toBe(left.scrollTop)
  await expect.poll(() => areLevel('line 118')).toBe(true)
  await content.last().click()
  await userEvent.keyboard('{Control>}{Home}{/Control}mine{Enter}{ArrowUp}')
  await expect.poll(() => left.scrollTop < 20 && areLevel('line 3')).toBe(true)
  Object.assign(props, { original: undefined })
  await expect.poll(() => document.querySelector('.cm-blank')).toBeNull()
})

test('a comparison keeps the line in view whose neighbours are deleted', async () => {
  const text = Array.from({ length: 120 }, (_, at) => `line ${at}`).join('\n')
  const { props, content } = showEditor(text)
  Object.assign(props, { original: text })
  await expect.poll(() => areLevel('line 5')).toBe(true)
  await content.last().click()
  // Deletes some pages from the top, up to the start of a line. Blank space takes their place on
  // the right, and the caret's line below it has to be scrolled into view.
  await userEvent.keyboard('{Control>}{Home}{/Control}{Shift>}{PageDown}{PageDown}{PageDown}{Home}{/Shift}{Delete}')
  await expect.poll(() => document.querySelector('.cm-blank')).not.toBeNull()
  const [, right] = document.querySelectorAll('.cm-scroller')
  const line = right.querySelector('.cm-activeLine')!
  await expect.poll(() => line.getBoundingClientRect().bottom).toBeLessThan(right.getBoundingClientRect().bottom)
  await expect.poll(() => areLevel(line.textContent)).toBe(true)
})

test('both sides of a comparison stay level below a search bar, and wrap their lines together', async () => {
  const lines = Array.from({ length: 1000 }, (_, at) => `line ${at}${' and so on'.repeat(at % 5 ? 0 : 20)}`)
  const { props, content } = showEditor(lines.toSpliced(1, 30).join('\n'))
  Object.assign(props, { original: lines.join('\n') })
  await expect.poll(() => areLevel('line 32')).toBe(true)
  content.last().element().focus()
  await userEvent.keyboard('{Control>}f{/Control}')
  await page.getByRole('button', { name: 'toggle replace' }).click()
  await expect.poll(() => areLevel('line 32')).toBe(true)

  content.first().element().focus()
  await userEvent.keyboard('{Alt>}z{/Alt}')
  await expect.poll(() => document.querySelectorAll('.cm-lineWrapping').length).toBe(2)
  const [, right] = document.querySelectorAll('.cm-scroller')
  right.scrollTop = right.scrollHeight / 2
  const middle = () => document.elementFromPoint(right.getBoundingClientRect().left + 100, 200)?.closest('.cm-line')
  await expect.poll(() => areLevel(middle()?.textContent ?? '')).toBe(true)
})

test('a comparison with a smaller text never takes the place of the larger one', async () => {
  const lines = Array.from({ length: 200 }, (_, at) => `line ${at}`)
  const { props } = showEditor(lines.map((line) => line.padEnd(400, 'x')).join('\n'))
  Object.assign(props, { original: lines.join('\n') })
  await expect.poll(() => document.querySelectorAll('.cm-scroller').length).toBe(2)
  const [left, right] = document.querySelectorAll('.cm-scroller')
  right.scrollTo(500, 1000)
  await expect.poll(() => left.scrollTop).toBeGreaterThan(999)
  left.scrollTop += 500
  await expect.poll(() => right.scrollTop).toBeGreaterThan(1499)
  const top = right.scrollTop
  // One line is left where that side was scrolled some 1500 pixels down. Without enough blank
  // space below it the browser would lower its scrollTop, and the other side, which follows, would
  // lose its place.
  Object.assign(props, { original: 'line 0' })
  await expect.poll(() => left.textContent).not.toContain('line 1')
  await expect.poll(() => left.scrollTop).toBe(top)
  expect({ left: right.scrollLeft, top: right.scrollTop }).toEqual({ left: 500, top })
})

test('a comparison that only shows opens at the first difference, also where just one side has lines', async () => {
  const lines = Array.from({ length: 120 }, (_, at) => `line ${at}`)
  const { props } = showEditor(lines.toSpliced(80, 10).join('\n'))
  Object.assign(props, { readOnly: true, original: lines.join('\n') })
  const isVisible = (text: string) =>
    [...document.querySelectorAll('.cm-line')].some((line) => {
      const { top } = line.getBoundingClientRect()
      return line.textContent === text && top > 0 && top < 300
    })
  await expect.poll(() => isVisible('line 80')).toBe(true)
  const [left, right] = document.querySelectorAll('.cm-scroller')
  await expect.poll(() => left.scrollTop - right.scrollTop).toBe(0)
  expect(isVisible('line 80')).toBe(true)
})

test('search counts, wraps and replaces, and a read-only editor only finds', async () => {
  const { props, content } = showEditor('ab Ab ab')
  await content.click()
  await userEvent.keyboard('{Control>}{End}f{/Control}')
  await page.getByRole('textbox', { name: '查找' }).fill('b')
  // The caret is behind the last match, so the search starts over at the first; Shift+Enter then
  // goes back across the start to the third.
  await expect.element(page.getByText('search result 1 of 3')).toBeVisible()
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}')
  await expect.element(page.getByText('search result 3 of 3')).toBeVisible()

  await page.getByRole('textbox', { name: '查找' }).fill('ab')
  await page.getByRole('button', { name: '区分大小写' }).click()
  await page.getByRole('button', { name: 'toggle replace' }).click()
  await userEvent.keyboard('z')
  await page.getByRole('button', { name: '替换全部' }).click()
  expect(props.modelValue).toBe('z Ab z')
  await userEvent.keyboard('{Control>}z{/Control}')
  expect(props.modelValue).toBe('ab Ab ab')
  // Redone so that the read-only part begins with z Ab z; the typed q must not show up in it,
  // while Ctrl+S still saves.
  await userEvent.keyboard('{Control>}y{/Control}')

  props.readOnly = true
  await expect.element(page.getByRole('button', { name: 'toggle replace' })).not.toBeInTheDocument()
  await content.click()
  await userEvent.keyboard('q{Control>}s{/Control}')
  expect({ modelValue: props.modelValue, callCount: props.onSave.mock.calls.length }).toEqual({
    modelValue: 'z Ab z',
    callCount: 1,
  })
})

test('dropped text is inserted, a dropped file is not', async () => {
  const { props, content } = showEditor('x')
  function drag(type: string, transfer: DataTransfer): DragEvent {
    const { left, top } = content.element().getBoundingClientRect()
    const place = { clientX: left + 1, clientY: top + 5 }
    const event = new DragEvent(type, { dataTransfer: transfer, bubbles: true, cancelable: true, ...place })
    content.element().dispatchEvent(event)
    return event
  }

  const file = new DataTransfer()
  file.items.add(new File(['a,b'], 'prices.csv'))
  // Unless the default is prevented, the browser would open the file in place of the page.
  expect(drag('dragover', file).defaultPrevented).toBe(true)
  expect(document.querySelector('.cm-dropCursor')).toBeNull()
  expect(drag('drop', file).defaultPrevented).toBe(true)
  const text = new DataTransfer()
  text.setData('text/plain', 'y = ')
  drag('drop', text)
  // A dropped file is read before its text arrives.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(props.modelValue).toBe('y = x')
})
