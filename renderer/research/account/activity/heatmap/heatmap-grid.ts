/*
 * Turns a list of activity days into the data behind a calendar heatmap: day cells, calendar
 * weeks, the peak, a shade level from 0 to 4, and the texts for months and values. Values are
 * carried as decimal texts, so week sums and peak comparisons go through the exact-decimal helpers
 * instead of floating point. Cells must arrive in ascending date order, because the weeks are cut
 * in a single walk over them.
 */
import { formatCreditsAmount } from '@/renderer/research/foundation/amounts/credits'
import {
  addDecimalStrings,
  alignDecimals,
  compareExactDecimals,
  parseDecimalDigits,
} from '@/renderer/research/foundation/amounts/exact-decimal'
import { formatTokenCountLocalized, plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { isUsage, type Activity, type ActivityMetric } from '../activity-records'
import { addDays } from '../calendar-days'

export type HeatmapView = 'day' | 'week'

export interface HeatmapCell {
  date: string
  /** A plain decimal text, for counts too. */
  value: string
}

export interface HeatmapWeek {
  start: string
  end: string
  /** Sunday to Saturday. */
  days: (HeatmapCell | undefined)[]
  value: string
}

/**
 * Index 364 adds 0 days and index 0 adds -364, so the 365 cells end with today.
 */
export const placeholderCells = (today: string): HeatmapCell[] =>
  Array.from({ length: 365 }, (_, at) => ({ date: addDays(today, at - 364), value: '0' }))

export function heatmapCells(activity: Activity, metric: ActivityMetric): HeatmapCell[] {
  if (!isUsage(activity)) return activity.days.map(({ date, runs }) => ({ date, value: String(runs) }))
  return activity.days.map(({ date, compute, tokens }) => ({
    date,
    value: metric === 'token' ? String(tokens) : compute,
  }))
}

export function heatmapWeeks(cells: HeatmapCell[]): HeatmapWeek[] {
  const weeks: HeatmapWeek[] = []
  for (const cell of cells) {
    const weekday = new Date(cell.date).getUTCDay()
    // The first cell opens a week whatever its weekday. A year that begins on a Wednesday leaves
    // slots 0 to 2 undefined and has that Wednesday as its start.
    if (weeks.length === 0 || weekday === 0) {
      weeks.push({ start: cell.date, end: cell.date, days: Array.from({ length: 7 }), value: '0' })
    }
    const week = weeks[weeks.length - 1]
    week.days[weekday] = cell
    week.end = cell.date
    week.value = addDecimalStrings(week.value, cell.value)
  }
  return weeks
}

export const heatmapPeak = (cells: HeatmapCell[]): string =>
  cells.reduce((peak, { value }) => (compareExactDecimals(value, peak) === 1 ? value : peak), '0')

/** 0 for nothing, else the quarter of the peak that the value reaches, rounded up. */
export function heatmapLevel(value: string, peak: string): number {
  // Division of bigints truncates, so adding whole - 1 first rounds up: 30 of 100 gives (120 + 99)
  // / 100 = 2. The zero check must come before the division, and the cap of 4 covers a value above
  // the peak.
  const [part, whole] = alignDecimals(parseDecimalDigits(value)!, parseDecimalDigits(peak)!)
  return part <= 0n || whole <= 0n ? 0 : Math.min(4, Number((4n * part + whole - 1n) / whole))
}

/** The month name above each week that begins a new month; empty above the others. */
export function monthLabels(weeks: HeatmapWeek[], locale: ResearchLocale): string[] {
  // Weeks are named by their start, so a month that begins midweek is labelled on the next week.
  // The first week has no predecessor and always gets its name.
  const format = new Intl.DateTimeFormat(locale, { month: 'short', timeZone: 'UTC' })
  const names = weeks.map(({ start }) => format.format(new Date(start)))
  return names.map((name, at) => (name === names[at - 1] ? '' : name))
}

export function heatmapValueText(value: string, metric: ActivityMetric, locale: ResearchLocale): string {
  if (metric === 'compute') return formatCreditsAmount(value, 1, locale)
  if (metric === 'token') {
    return `${formatTokenCountLocalized(Number(value), locale)} ${locale === 'en' ? plural(value, 'Token') : 'Token'}`
  }
  return `${Number(value).toLocaleString(locale)} ${locale === 'en' ? plural(value, 'run') : '次'}`
}
