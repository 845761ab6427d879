/*
 * Drives the kit's form fields in a real browser: the date calendar, the plain and the searchable
 * select, the number field and the text field. Each test renders its controls with
 * `renderInResearch`; where a value has to change, a ref or reactive object holds it and the
 * update callback writes it back, as a parent component would. Results are read from the focus,
 * the accessible roles and these values, with polling where a render may still be pending.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, reactive, ref } from 'vue'
import { DateInput, Dialog, Input, NumberInput, Select } from '..'
import { setWindowFocus } from '@/renderer/utils/testing/window-focus'
import { renderInResearch } from '../testing/helpers'
import SearchableSelect from './SearchableSelect.vue'

/**
 * Undefined when the focused element carries no calendar date.
 */
const focusedDay = () => (document.activeElement as HTMLElement).dataset.calendarDate

test('the calendar is used by keyboard', async () => {
  const value = ref('2024-03-01')
  renderInResearch(() => () => [
    h(DateInput, { value: value.value, 'onUpdate:value': (next: string) => (value.value = next), name: 'start' }),
  ])
  const trigger = page.getByRole('button', { name: '2024-03-01' })
  await trigger.click()
  // The keys below go to whatever has the focus, so the test waits until the selected day has it.
  await vi.waitFor(() => expect(focusedDay()).toBe('2024-03-01'))
  await userEvent.keyboard('{ArrowLeft}')
  // 2024 is a leap year, so the day before 1 March is 29 February, and the calendar has to turn to
  // another month.
  await vi.waitFor(() => expect(focusedDay()).toBe('2024-02-29'))
  await expect.element(page.getByRole('button', { name: '2月' })).toBeVisible()
  await userEvent.keyboard('{ArrowUp}')
  // One row up is one week back: 29 − 7 = 22.
  await vi.waitFor(() => expect(focusedDay()).toBe('2024-02-22'))
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(value.value).toBe('2024-02-22'))
  await expect.element(page.getByRole('button', { name: '2024-02-22' })).toHaveFocus()
  expect(document.querySelector<HTMLInputElement>('input[name="start"]')!.value).toBe('2024-02-22')

  // The trigger has the focus again, so Enter reopens the calendar. This time the date is chosen
  // with the mouse, by year, month and day.
  await userEvent.keyboard('{Enter}')
  await page.getByRole('button', { name: '2024年' }).click()
  await page.getByRole('button', { name: '2021' }).click()
  await page.getByRole('button', { name: '12月' }).click()
  await page.getByRole('gridcell', { name: '31', exact: true }).click()
  expect(value.value).toBe('2021-12-31')
})

test('an outside click closes only the calendar, not the surrounding dialog', async () => {
  const isOpen = ref(true)
  renderInResearch(
    () => () =>
      h(Dialog, { open: isOpen.value, 'onUpdate:open': (open: boolean) => (isOpen.value = open) }, () => h(DateInput)),
  )
  await page.getByRole('button', { name: 'YYYY-MM-DD' }).click()
  await vi.waitFor(() => expect(focusedDay()).toBeDefined())
  await new Promise((done) => setTimeout(done, 50))
  // A bare `pointerdown` near the window's corner, without the click that follows a real press. It
  // has to bubble to reach listeners further up.
  document.elementFromPoint(5, 5)!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await expect.element(page.getByRole('grid')).not.toBeInTheDocument()
  expect(isOpen.value).toBe(true)
})

test('the arrow keys go round in a list with a search, and a press beside the dialog closes only that list', async () => {
  const isOpen = ref(true)
  const options = ['东京', '上海', '纽约'].map((label) => ({ value: label, label }))
  // The callbacks do nothing, so the options stay the same whatever is typed or chosen.
  const field = () =>
    h(SearchableSelect, { 'aria-label': '城市', value: '', options, query: '', onQueryChange() {}, onValueChange() {} })
  renderInResearch(
    () => () => h(Dialog, { open: isOpen.value, 'onUpdate:open': (open: boolean) => (isOpen.value = open) }, field),
  )
  const highlighted = () => document.querySelector('[role="option"][data-highlighted]')?.textContent
  await page.getByRole('combobox', { name: '城市' }).click()
  await vi.waitFor(() => expect(highlighted()).toBe('东京'))
  // Up from the first option goes round to the last.
  await userEvent.keyboard('{ArrowUp}')
  await vi.waitFor(() => expect(highlighted()).toBe('纽约'))

  // A point near the backdrop's corner, because the dialog may cover its centre.
  const pressBeside = () =>
    userEvent.click(document.querySelector('[data-ui="dialog-backdrop"]')!, { position: { x: 5, y: 5 } })
  // The open list uses up the first press; only the second one closes the dialog.
  await pressBeside()
  await vi.waitFor(() => expect(highlighted()).toBeUndefined())
  expect(isOpen.value).toBe(true)
  await pressBeside()
  expect(isOpen.value).toBe(false)
})

test('a list that was closed stays closed when its field gets the focus back with the window', async () => {
  const options = [{ value: 'v1', label: 'V1' }]
  renderInResearch(
    () => () =>
      h(SearchableSelect, {
        'aria-label': '版本',
        value: '',
        options,
        query: '',
        onQueryChange() {},
        onValueChange() {},
      }),
  )
  const field = page.getByRole('combobox', { name: '版本' })
  await field.click()
  await page.getByRole('option', { name: 'V1' }).click()
  // The choice has closed the list. When the window gets its focus back, so does the field, and
  // that alone must not open the list.
  await setWindowFocus(false)
  await setWindowFocus(true)
  await expect.element(field).toHaveFocus()
  await expect.element(field).toHaveAttribute('aria-expanded', 'false')
  // Shows that the field still responds, so the check above did not pass merely because the list
  // could no longer open.
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(field).toHaveAttribute('aria-expanded', 'true')
})

test('Enter in a searched list chooses neither "none" by itself nor from the results of an earlier text', async () => {
  const state = reactive({ value: 'far', query: '', loading: false, error: '' })
  const onValueChange = vi.fn()
  const options = [
    { value: '', label: '不绑定' },
    { value: 'near', label: '近处' },
  ]
  // A text starts a search that nothing here completes: the test itself sets `loading` and `error`
  // to play the answer.
  const onQueryChange = (query: string) => Object.assign(state, { query, loading: query !== '' })
  // With a query the option for "none" is left out, so 近处 is the only result.
  const shownOptions = () => (state.query ? options.slice(1) : options)
  renderInResearch(
    () => () =>
      h(SearchableSelect, { 'aria-label': '因子', ...state, options: shownOptions(), onQueryChange, onValueChange }),
  )
  const field = page.getByRole('combobox', { name: '因子' })
  await field.click()
  await expect.element(page.getByRole('option', { name: '近处' })).toBeVisible()
  // The first option has the value "", and no arrow key has pointed at it, so this Enter must not
  // choose it.
  await userEvent.keyboard('{Enter}')
  await field.fill('量价')
  // `loading` is true now, so the option on show does not belong to the new text, and even an
  // arrow key must not make it available.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await field.fill('量价因子')
  // After a failed search the option is still no result for the current text.
  Object.assign(state, { loading: false, error: '搜索失败' })
  await userEvent.keyboard('{Enter}')
  expect(onValueChange).not.toHaveBeenCalled()
  state.error = ''
  // With neither loading nor an error, Enter takes the result.
  await userEvent.keyboard('{Enter}')
  expect(onValueChange.mock.calls).toEqual([['near']])

  await field.click()
  await expect.element(page.getByRole('option', { name: '近处' })).toBeVisible()
  // Down and up lead back to the first option. Once the arrow keys have been used, Enter may
  // choose the empty value.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}{Enter}')
  expect(onValueChange).toHaveBeenLastCalledWith('')
})

test('a select distinguishes an empty option from no selection', async () => {
  const value = ref('stock')
  renderInResearch(
    () => () =>
      h(Select, {
        value: value.value,
        onValueChange: (next: string) => (value.value = next),
        options: [
          { value: '', label: '全部市场' },
          { value: 'stock', label: '股票' },
          { value: 'future', label: '期货', disabled: true },
        ],
        // Changes the options in the list only; the anchored patterns below require the plain
        // label on the trigger.
        renderOption: ({ label }: { label: unknown }) => `· ${label}`,
      }),
  )
  const trigger = page.getByRole('combobox')
  await expect.element(trigger).toHaveTextContent(/^股票$/)
  await trigger.click()
  await page.getByRole('option', { name: '全部市场' }).click()
  await vi.waitFor(() => expect(value.value).toBe(''))
  await expect.element(trigger).toHaveTextContent(/^全部市场$/)
  // No option has this value, so the trigger shows the placeholder, which it did not do for "".
  value.value = 'gone'
  await expect.element(trigger).toHaveTextContent('请选择')
})

test('buttons and arrow keys step alike and fire an input event; class and attributes reach the right elements', async () => {
  const amount = ref('9')
  const title = ref('回测')
  const changes = vi.fn()
  renderInResearch(() => () => [
    h(NumberInput, {
      modelValue: amount.value,
      'onUpdate:modelValue': (text: string) => (amount.value = text),
      onChange: changes,
      step: 3,
      min: 1,
      max: 10,
    }),
    h(Input, {
      class: 'title',
      modelValue: title.value,
      'onUpdate:modelValue': (text: string) => (title.value = text),
      'aria-label': '名称',
    }),
  ])
  // 9 + 3 = 12 is cut to the maximum of 10, and one click gives one change event.
  await page.getByRole('button', { name: '增加' }).click()
  expect({ amount: amount.value, callCount: changes.mock.calls.length }).toEqual({ amount: '10', callCount: 1 })
  await expect.element(page.getByRole('spinbutton')).toHaveFocus()
  // The button has moved the focus into the field, so the keys arrive there: 10 − 3 = 7, then 7 +
  // 3 = 10, and the last step stays at 10.
  await userEvent.keyboard('{ArrowDown}')
  expect(amount.value).toBe('7')
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect(amount.value).toBe('10')

  const name = page.getByRole('textbox', { name: '名称' })
  await name.fill('调优')
  expect(title.value).toBe('调优')
  // The class is on the wrapper, while the lookup by name has shown that `aria-label` is on the
  // control.
  expect(name.element().parentElement!.classList).toContain('title')
})
