/*
 * Drives the date field in a real browser, by pointer, keyboard and typed text, and compares the
 * values it reports. The field sits inside a dialog, so the tests can tell whether a key or click
 * meant for the calendar also reaches what surrounds it. Each reported value is fed back as the
 * model value, as a parent would do, and later steps of a test build on it.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h, ref } from 'vue'
import DialogLayout from '../overlays/DialogLayout.vue'
import DateField from './DateField.vue'

function renderField(initial: string, props: object = {}) {
  const value = ref<string | null>(initial)
  // Keeps the values in order, so a duplicate or premature report fails a test as well.
  const changes: (string | null)[] = []
  const onDialogClose = vi.fn()
  const onChange = (next: string | null) => {
    value.value = next
    changes.push(next)
  }
  render(() =>
    h(DialogLayout, { onDialogClose }, () =>
      h(DateField, { ...props, modelValue: value.value, 'onUpdate:modelValue': onChange }),
    ),
  )
  return { changes, onDialogClose }
}
const field = page.getByRole('combobox')
/**
 * Without an exact match, 1 would also find 10 to 19, 21 and 31.
 */
const day = (number: number) => page.getByRole('gridcell', { name: String(number), exact: true })

test('a day is chosen by pointer or keyboard, and Escape closes only the calendar', async () => {
  const { changes, onDialogClose } = renderField('2026-03-10')
  await field.click()
  await day(17).click()
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(day(17)).toHaveFocus()
  // Enter chooses day 18 and closes the calendar, and the last ArrowDown opens it again on that
  // day.
  await userEvent.keyboard('{ArrowRight}{Enter}{ArrowDown}')
  await expect.element(day(18)).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(field).toHaveAttribute('aria-expanded', 'false')
  expect(changes).toEqual(['2026-03-17', '2026-03-18'])
  expect(onDialogClose).not.toHaveBeenCalled()
})

test('a day and a time are reported together, once, and days beyond the bound are disabled', async () => {
  // The bound carries a time, yet day 20 itself can still be chosen; disabling starts with day 21.
  const options = { withTime: true, clearable: true, max: '2026-03-20 08:00:00' }
  const { changes } = renderField('2026-03-10 09:00:00', options)
  await field.click()
  await expect.element(day(21)).toBeDisabled()
  await day(20).click()
  await page.getByRole('textbox', { name: '时间' }).fill('21:5:30')
  await page.getByRole('button', { name: '确定' }).click()
  await field.click()
  await day(19).click()
  // A click outside the calendar reports the pending day too, without the confirm button. The time
  // 21:05:30 comes from the value chosen before.
  await page.getByRole('button', { name: '关闭弹窗' }).click()
  await page.getByRole('button', { name: '清除' }).click()
  expect(changes).toEqual(['2026-03-20 21:05:30', '2026-03-19 21:05:30', null])
})

test('an end starts at the last second of its day, and keeps a time that was chosen', async () => {
  const { changes } = renderField('', { withTime: true, isEnd: true })
  await field.fill('2026-03-05')
  await userEvent.keyboard('{Enter}')
  await userEvent.clear(field)
  await userEvent.keyboard('{Enter}')
  await field.click()
  await day(17).click()
  await page.getByRole('button', { name: '确定' }).click()
  await field.click()
  // The time is filled in before the day, to show that choosing a day does not reset it to the
  // default.
  await page.getByRole('textbox', { name: '时间' }).fill('9:00')
  await day(18).click()
  await page.getByRole('button', { name: '确定' }).click()
  // The last eight characters are the time. The cleared value is null and turns into undefined
  // here.
  expect(changes.map((change) => change?.slice(-8))).toEqual(['23:59:59', undefined, '23:59:59', '09:00:00'])
})

// An expected undefined means the text is refused: nothing is reported and the field shows its old
// value again. Null means that the date was cleared. The last row is a real date but lies before
// min.
test.each([
  ['2026/3/5', false, '2026-03-05'],
  ['20260305', true, '2026-03-05 00:00:00'],
  ['2026-03-05 9:30', true, '2026-03-05 09:30:00'],
  ['2026。3。5', false, '2026-03-05'],
  ['２０２６／３／５　９：３０', true, '2026-03-05 09:30:00'],
  ['', false, null],
  ['2026-02-30', false, undefined],
  ['2026-03-05 24:00:00', true, undefined],
  ['2025-12-31', false, undefined],
])('typing %j (with time: %s) gives %s', async (text, withTime, expected) => {
  const { changes } = renderField('2026-03-10', { withTime, min: '2026-01-01' })
  await field.fill(text)
  await userEvent.keyboard('{Enter}')
  expect(changes).toEqual(expected === undefined ? [] : [expected])
  await expect.element(field).toHaveValue(expected === undefined ? '2026-03-10' : (expected ?? ''))
})
