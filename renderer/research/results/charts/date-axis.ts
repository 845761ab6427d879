import { formatDecimal } from '@/renderer/research/foundation/amounts/rounding'
import { FULL_WINDOW, normalizeWindow, type ZoomWindow } from '@/renderer/research/foundation/charts/zoom-window'
import { scalarText } from '@/renderer/utils/values'

const DATE = /^(\d{4})-(\d{2})-(\d{2})(?:$|[T\s])|^(\d{4})(\d{2})(\d{2})$/
const ROUNDING_SLACK = 1e-9

/** YYYY/MM/DD of a value that starts with a real calendar date, read without any time zone. */
export function dateKey(value: unknown): string | null {
  const fields = DATE.exec(String(value))?.slice(1).filter(Boolean)
  if (!fields) return null
  const [year, month, day] = fields.map(Number)
  const isLeapYear = year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0)
  const monthLength = [31, isLeapYear ? 29 : 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31][month - 1]
  return day >= 1 && day <= monthLength ? fields.join('/') : null
}

/** Lags and histogram bins are numbers, which reach the axis formatter as strings. */
export const categoryText = (value: unknown): string =>
  Number.isFinite(Number(value)) && !Number.isInteger(Number(value)) ? formatDecimal(value) : scalarText(value)

export const dateOrCategoryText = (value: unknown): string => dateKey(value) ?? categoryText(value)

/** Widens a window until it holds two categories or, when they are all dates, two different dates. */
export function snapZoomToDates(window: ZoomWindow, categories: readonly unknown[], dated: boolean): ZoomWindow {
  const last = categories.length - 1
  if (last < 1) return FULL_WINDOW
  const [start, end] = normalizeWindow(window)
  const groupAt = (index: number) => (dated ? dateKey(categories[index]) : index)
  const firstInside = Math.ceil((start / 100) * last - ROUNDING_SLACK)
  const lastInside = Math.floor((end / 100) * last + ROUNDING_SLACK)
  for (let index = firstInside + 1; index <= lastInside; index++) {
    if (groupAt(index) !== groupAt(firstInside)) return [start, end]
  }

  const pairFrom = (index: number): ZoomWindow => [(index / last) * 100, ((index + 1) / last) * 100]
  const centre = Math.round(((start + end) / 200) * last)
  if (!dated) return pairFrom(Math.min(centre, last - 1))
  for (let distance = 1; distance <= last; distance++) {
    if (centre - distance >= 0 && groupAt(centre - distance) !== groupAt(centre)) return pairFrom(centre - distance)
    if (centre + distance <= last && groupAt(centre + distance) !== groupAt(centre))
      return pairFrom(centre + distance - 1)
  }
  return FULL_WINDOW
}

/** An axis formatter that labels each date of a window once. As in ECharts, `index` counts from the window's start. */
export function dateLabelFilter(categories: readonly unknown[], first = 0, last = categories.length - 1) {
  const dates = categories.slice(first, last + 1).map(dateKey)
  const labelledAt = new Map<string | null, number>()
  dates.forEach((date, index) => {
    if (!labelledAt.has(date)) labelledAt.set(date, index)
  })
  if (dates.at(-1) !== dates[0]) labelledAt.set(dates.at(-1)!, dates.length - 1)
  return (value: unknown, index: number): string => {
    const date = dateKey(value)
    if (date === null) return categoryText(value)
    return labelledAt.get(date) === index ? date : ''
  }
}
