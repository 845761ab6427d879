/*
 * Checks the date functions on plain strings and then the calendar view that is built on them,
 * without rendering anything. The first tests pass literal dates to the pure functions, so that a
 * failure there explains most failures further down. The later ones build a view from reactive
 * props, move it, and read its computed lists and viewed month.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { useCalendarView } from './use-calendar-view'
import { calendarMonthCells, parseDateValue, shiftDays, shiftMonth } from './date-values'

test.each([
  ['2024-02-29', { year: 2024, month: 2, day: 29 }],
  ['0100-01-01', { year: 100, month: 1, day: 1 }],
  ['2024-02-30', undefined],
  ['2024-2-01', undefined],
  ['24-02-01', undefined],
  ['0099-12-31', undefined],
  ['2024-02-01T00:00', undefined],
  ['', undefined],
])('%s is the date %o', (text, date) => expect(parseDateValue(text)).toEqual(date))

test('month and day shifts roll over year ends and the calendar limits', () => {
  expect(shiftMonth(2024, 1, -1)).toEqual({ year: 2023, month: 12 })
  expect(shiftMonth(2024, 12, 1)).toEqual({ year: 2025, month: 1 })
  // Counted in months, 2024 * 12 + 2 - 27 is 24263, which is 2021 * 12 + 11, and so December 2021.
  expect(shiftMonth(2024, 3, -27)).toEqual({ year: 2021, month: 12 })
  expect(shiftDays('2024-03-01', -1)).toBe('2024-02-29')
  // The shift does not stop at the first calendar year. Its result is text that parseDateValue
  // rejects, and step relies on that.
  expect(shiftDays('0100-01-01', -1)).toBe('0099-12-31')
})

test('a month shows six weeks from Sunday, and what lies outside the bounds or the calendar is disabled', () => {
  const march = calendarMonthCells(2024, 3, '2024-03-10')
  expect(march).toHaveLength(42)
  expect(march[0]).toEqual({ date: '2024-02-25', day: 25, inMonth: false, disabled: true })
  expect(march.find(({ disabled }) => !disabled)?.date).toBe('2024-03-10')

  // Without bounds, the calendar's own limits alone disable cells: here the days of December 99
  // that fill up the first week.
  const first = calendarMonthCells(100, 1)
  expect(first.filter(({ disabled }) => disabled).every(({ date }) => date.startsWith('0099-12'))).toBe(true)
  expect(first.find(({ disabled }) => !disabled)?.date).toBe('0100-01-01')
})

/**
 * Today is fixed, so the results do not depend on the clock.
 */
const calendar = (props: { value?: string; today?: string; min?: string; max?: string }) =>
  useCalendarView(reactive({ value: '', today: '2024-06-15', ...props }))

test('years and months are selectable while some of their days are', () => {
  const view = calendar({ value: '2024-03-12', min: '2024-03-10' })
  expect(view.years.value.filter(({ disabled }) => disabled).map(({ year }) => year)).toEqual([2020, 2021, 2022, 2023])
  expect(view.months.value.filter(({ disabled }) => disabled).map(({ month }) => month)).toEqual([1, 2])
  view.moveYears(-10)
  // Bounds disable choices but do not stop paging, so 2014 can be viewed although min lies in
  // 2024.
  expect(view.viewed.value).toEqual({ year: 2014, month: 3 })
})

test('nothing is selectable when min is after max', () => {
  // The year 2024 reaches past both bounds and would pass a plain overlap test; the check for
  // crossed bounds is what closes it.
  const view = calendar({ min: '2024-07-01', max: '2024-05-01' })
  const { isTodayOpen, years, months, cells } = view
  expect(isTodayOpen.value).toBe(false)
  expect([...years.value, ...months.value, ...cells.value].every(({ disabled }) => disabled)).toBe(true)
})

// An invalid value gives way to today, and today is clamped to max. "soon" sorts after any digit,
// so clamping yields "soon" itself, which does not parse, and the view falls back to today.
test.each([
  [{ value: '2026-01-05' }, { year: 2026, month: 1 }],
  [{ value: '2026-02-30' }, { year: 2024, month: 6 }],
  [{ today: '2030-01-01' }, { year: 2030, month: 1 }],
  [{ max: '2023-12-31' }, { year: 2023, month: 12 }],
  [{ min: 'soon' }, { year: 2024, month: 6 }],
])('with %o the calendar opens in %o', (props, month) => expect(calendar(props).viewed.value).toEqual(month))

test('arrow keys stop at the ends of the calendar and at the bounds', () => {
  const view = calendar({ value: '2024-03-01', min: '2024-02-29' })
  expect(view.step('2024-03-01', 'ArrowLeft')).toBe('2024-02-29')
  expect(view.viewed.value).toEqual({ year: 2024, month: 2 })
  expect(view.step('2024-02-29', 'ArrowUp')).toBeUndefined()
  expect(calendar({}).step('0100-01-01', 'ArrowLeft')).toBeUndefined()
  // The next day would be "10000-01-01", whose five-digit year does not match the date pattern.
  expect(calendar({}).step('9999-12-31', 'ArrowRight')).toBeUndefined()
})
