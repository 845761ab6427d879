/*
 * Turns an account's equity points into parallel arrays of labels and values for a chart, and
 * derives the value axis from them. Both builders sort a copy by day, so the order of the response
 * does not matter. An unusable value becomes null instead of being left out, since each label
 * belongs to the value at the same index.
 */
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import type { AccountEquityPoint } from '@/renderer/trading/api/live-strategy/account-report-api'
import { isFiniteNumber } from '@/renderer/utils/values'

export type EquityMode = 'today' | 'history'

export interface EquitySeries {
  labels: string[]
  /** Null is a gap. */
  values: (number | null)[]
}

export const NO_SERIES: EquitySeries = { labels: [], values: [] }

const AXIS_MARGIN = 50_000
const AXIS_STEPS = 5

const twoDigits = (value: number) => String(value).padStart(2, '0')
const dashedDay = (day: string) => (day.length === 8 ? `${day.slice(0, 4)}-${day.slice(4, 6)}-${day.slice(6)}` : day)
const dayOf = ({ date, tradeDate }: AccountEquityPoint) => textOf(date ?? tradeDate)
/**
 * Without its dashes 2026-01-05 becomes 20260105, so both forms of a date sort together.
 */
const dayNumber = (point: AccountEquityPoint) => Number(dayOf(point).replace(/\D/g, ''))
const minuteOf = ({ minute }: AccountEquityPoint) => numberOf(minute) ?? 0

function minuteLabel(point: AccountEquityPoint): string {
  const day = dayOf(point)
  if (day.length !== 8) return `${day} ${textOf(point.minute)}`
  // Hours and minutes share one number: 905 gives 9 and 5, shown as 09:05.
  const minute = minuteOf(point)
  return `${dashedDay(day)} ${twoDigits(Math.floor(minute / 100))}:${twoDigits(minute % 100)}`
}

export function minuteSeries(points: AccountEquityPoint[]): EquitySeries {
  const sorted = points.toSorted((a, b) => dayNumber(a) - dayNumber(b) || minuteOf(a) - minuteOf(b))
  return {
    labels: sorted.map(minuteLabel),
    values: sorted.map(({ totalValue }) => (isFiniteNumber(totalValue) ? totalValue : null)),
  }
}

export function dailySeries(points: AccountEquityPoint[]): EquitySeries {
  const sorted = points.toSorted((a, b) => dayNumber(a) - dayNumber(b))
  return {
    labels: sorted.map((point) => dashedDay(dayOf(point))),
    values: sorted.map(({ totalValue }) => numberOf(totalValue) ?? null),
  }
}

/** Empty, and so automatic, without any value. */
export function equityAxisRange({ values }: EquitySeries): { min?: number; max?: number; interval?: number } {
  const known = values.filter(isFiniteNumber)
  if (known.length === 0) return {}
  // Values from 100,000 to 300,000 give an axis from 50,000 to 350,000 in steps of 60,000. The
  // margin also gives a flat line some height.
  const min = Math.min(...known) - AXIS_MARGIN
  const max = Math.max(...known) + AXIS_MARGIN
  return { min, max, interval: (max - min) / AXIS_STEPS }
}
