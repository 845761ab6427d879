import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { toEditorValidation, type EditorValidation } from '../source/editor-validation'
import SourceEditor from './SourceEditor.vue'

function showEditor(modelValue: string, validation?: EditorValidation) {
  const props = shallowReactive({ modelValue, validation, readOnly: false, onSave: vi.fn() })
  const onEdit = vi.fn((text: string) => (props.modelValue = text))
  void renderInResearch(
    () => () => h(SourceEditor, { ...props, 'onUpdate:modelValue': onEdit, style: 'height: 300px' }),
  )
  return { props, onEdit, content: page.getByRole('textbox', { name: '代码编辑器' }) }
}

const markedText = () => [...document.querySelectorAll('.cm-lintRange-error')].map((mark) => mark.textContent).join()

test('marks stand only on the text that was validated', async () => {
  const source = 'x = 1\r\n收益 = eval(x)'
  const diagnostics = [{ code: 'UNSAFE_CALL', message: '禁止', line: 2, column: 9 }]
  const { props, onEdit } = showEditor(
    source,
    toEditorValidation(source, { status: 'invalid', diagnostics }, 'strategy'),
  )
  await expect.poll(markedText).toBe('eval')

  await page.getByRole('button', { name: '第 2 行：禁止' }).click()
  await userEvent.keyboard('f')
  expect(props.modelValue).toBe('x = 1\n收益 = f(x)')
  expect(document.querySelector('.cm-lintRange-error, .cm-gutter-lint, .code-editor-diagnostics')).toBeNull()

  props.modelValue = source
  await expect.poll(markedText).toBe('eval')
  expect(onEdit).toHaveBeenCalledOnce()
})

test('a text changed elsewhere moves neither the caret nor the reading place', async () => {
  const lines = Array.from({ length: 300 }, (_, at) => `line ${at}`)
  const { props, content } = showEditor(lines.join('\n'))
  await content.click()
  await userEvent.keyboard('{Control>}{End}{/Control}{Enter}mine')
  const scroller = document.querySelector('.cm-scroller')!
  const fromEnd = () => scroller.scrollHeight - scroller.scrollTop
  const before = fromEnd()
  props.modelValue = ['new', ...lines.with(150, 'changed'), 'mine'].join('\n')
  await expect.poll(() => Math.abs(fromEnd() - before)).toBeLessThan(3)
  await userEvent.keyboard('!')
  expect(props.modelValue.endsWith('\nmine!')).toBe(true)
})

test('a comparison names its sides and marks the lines that differ, while the user types on', async () => {
  const { props, content } = showEditor('same\nmine\n')
  const changed = () => [...document.querySelectorAll('.cm-changed-line')].map((line) => line.textContent)
  Object.assign(props, { original: 'same\ntheirs\n', captions: ['最新版本', '当前草稿'] })
  await expect.element(page.getByText('当前草稿')).toBeVisible()
  expect(changed()).toEqual(['theirs', 'mine'])
  await content.last().fill('more\nsame\ntheirs\n')
  await expect.poll(changed).toEqual(['more'])
  Object.assign(props, { original: undefined })
  await expect.element(page.getByText('当前草稿')).not.toBeInTheDocument()
  expect(changed()).toEqual([])
})

test('both sides of a comparison open at the first difference, also where only one has a line there', async () => {
  const { props } = showEditor(['new', ...Array(200).fill('same')].join('\n'))
  Object.assign(props, { readOnly: true, original: [...Array(199).fill('same'), 'old'].join('\n') })
  await expect.poll(() => document.querySelectorAll('.cm-changed-line').length).toBe(1)
  expect([...document.querySelectorAll('.cm-scroller')].map(({ scrollTop }) => scrollTop)).toEqual([0, 0])
})

test('search counts, wraps and replaces, and a read-only editor only finds', async () => {
  const { props, content } = showEditor('ab Ab ab')
  await content.click()
  await userEvent.keyboard('{Control>}{End}f{/Control}')
  await page.getByRole('textbox', { name: '查找' }).fill('b')
  await expect.element(page.getByText('search result 1 of 3')).toBeVisible()
  await userEvent.keyboard('{Shift>}{Enter}{/Shift}')
  await expect.element(page.getByText('search result 3 of 3')).toBeVisible()

  await page.getByRole('textbox', { name: '查找' }).fill('ab')
  await page.getByRole('button', { name: '区分大小写' }).click()
  await page.getByRole('button', { name: 'toggle replace' }).click()
  await userEvent.keyboard('z')
  await page.getByRole('button', { name: '替换全部' }).click()
  expect(props.modelValue).toBe('z Ab z')

  props.readOnly = true
  await expect.element(page.getByRole('button', { name: 'toggle replace' })).not.toBeInTheDocument()
  await content.click()
  await userEvent.keyboard('q{Control>}s{/Control}')
  expect({ modelValue: props.modelValue, callCount: props.onSave.mock.calls.length }).toEqual({
    modelValue: 'z Ab z',
    callCount: 1,
  })
})
