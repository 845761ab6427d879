/*
 * Works out the tick times, value ranges, units and label precision of the equity chart's axes.
 * The money range is fitted to the curves shown in the window, and the percent range is computed
 * from it, so both axes describe the same heights. Label precision then follows from those ranges,
 * with a fixed number of digits when there is none.
 */
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { visibleYDomains, type Domain, type DomainSeries } from '../charts/visible-domains'
import { isOverseasMarket } from '../parameters/market-tables'
import { numberFormat } from '../records/formatters'
import { marketDayKey } from '../records/market-time'
import { toFiniteNumber } from '../records/readers'
import { MISSING, textForLocale, type TextTriple } from '../records/text'
import {
  benchmarkSeriesOf,
  curvePoints,
  DAY_MS,
  initialBalanceOf,
  orderedSpan,
  tradeDayMarkerPoints,
  type ChartRecord,
  type TimeSpan,
} from './chart-record'
import { windowLoaded } from './time-window'

export const EQUITY_LABEL: TextTriple = ['账户净值', '帳戶淨值', 'Account equity']
export const EQUITY_SPLITS = 5

export interface ShownCurves {
  strategy: boolean
  benchmark: boolean
}

/**
 * At font scale 1 a label needs 10 × 6.5 + 16 = 81 px, and 160 px are taken off the width first:
 * 400 px leave 240, which gives 2 + 1 = 3 ticks. The result stays between 2 and 8.
 */
export function maxTickCount(width: number, fontScale: number): number {
  const slot = 10 * fontScale * 6.5 + 16
  return Math.max(2, Math.min(8, Math.floor(Math.max(0, width - 160 * fontScale) / slot) + 1))
}

/** Both ends of the span, and whole days between them on a grid that stays in place while the chart is panned. */
export function dayTickValues(span: TimeSpan, maxCount: number, anchor: number | null, market?: string): number[] {
  const [from, to] = orderedSpan(span)
  if (from === null || to === null || !Number.isFinite(to - from)) return []
  const count = Number.isFinite(maxCount) ? Math.min(100, Math.max(2, Math.floor(maxCount))) : 8
  const origin = anchor ?? from
  const days = Math.max(1, Math.ceil((to - from) / DAY_MS))
  // The step starts at the smallest that might fit and grows until the ticks do. From grid day 2
  // to day 13 with 5 ticks allowed, step 3 gives 2, 3, 6, 9, 12, 13, one too many; step 4 gives 2,
  // 4, 8, 12, 13. The loop ends at the latest once a step covers the whole span.
  for (let stepDays = Math.ceil(days / (count - 1)); ; stepDays++) {
    const step = stepDays * DAY_MS
    const ticks = [from]
    // A tick on the same market day as the one before it is skipped, as both would show the same
    // date.
    const add = (time: number) => marketDayKey(time, market) !== marketDayKey(ticks.at(-1)!, market) && ticks.push(time)
    for (let time = origin + (Math.floor((from - origin) / step) + 1) * step; time < to; time += step) add(time)
    add(to)
    if (ticks.length <= count || stepDays >= days) return ticks
  }
}

/** The equity axis fitted to the window, and the same range as a return in percent. */
export function equityAxisDomains(
  run: RunBase,
  record: ChartRecord,
  window: TimeSpan,
  shown: ShownCurves,
): { left: Domain | null; right: Domain | null } {
  const [from, to] = orderedSpan(window)
  if (from === null || to === null || !windowLoaded(record, [from, to], run.market)) return { left: null, right: null }
  // Markers carry their own equity, which may lie off the curve, so they widen the range too.
  const markers = Object.values(tradeDayMarkerPoints(record, run.market)).flat()
  const line = { axisIndex: 0, kind: 'line', smooth: true }
  const series: DomainSeries[] = [
    { ...line, visible: shown.strategy, points: curvePoints(record?.points) },
    { ...line, visible: shown.benchmark, points: benchmarkSeriesOf(run, record)?.points ?? [] },
    { axisIndex: 0, kind: 'scatter', visible: shown.strategy, points: markers.map(([x, y]) => ({ x, y })) },
  ]
  const [left] = visibleYDomains(series, [from, to], 1)
  const initial = initialBalanceOf(run)
  if (!left || initial === null) return { left, right: null }
  // With an initial balance of 100,000, a range of 90,000 to 120,000 becomes −10 to 20.
  return { left, right: [(left[0] / initial - 1) * 100, (left[1] / initial - 1) * 100] }
}

export function equityAxisUnit(market: string | undefined, locale: string, domain: Domain | null) {
  const divisor = isOverseasMarket(market) ? 1000 : 10_000
  const unit = isOverseasMarket(market) ? 'K' : textForLocale(['万', '萬', '10K'], locale)
  const step = domain ? (domain[1] - domain[0]) / EQUITY_SPLITS : 0
  // Enough digits to tell neighbouring ticks apart: a range of 5,000 in five splits has steps of
  // 1,000, and log10(10,000 / 1,000) gives 1 digit.
  const digits = step > 0 ? Math.min(20, Math.max(0, Math.ceil(Math.log10(divisor / step)))) : 4
  const format = numberFormat(locale, { maximumFractionDigits: digits, useGrouping: false })
  return {
    title: `${textForLocale(EQUITY_LABEL, locale)}/${unit}`,
    label: (value: number) => format.format(value / divisor),
  }
}

/** The value is already in percent. */
export function formatPercentValue(value: unknown, maxDigits = 4, locale = 'zh-CN'): string {
  const percent = toFiniteNumber(value)
  if (percent === null) return MISSING
  // Intl.NumberFormat throws when the maximum is below the minimum, hence the floor of 2.
  const format = numberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: Math.max(2, maxDigits) })
  return `${format.format(percent)}%`
}

/**
 * A span of 0.01 percentage points gives 4 digits and 0.0001 gives 6; without a domain the span is
 * infinite and gives 2.
 */
export function returnAxisDigits(domain: Domain | null): number {
  const span = domain ? domain[1] - domain[0] : Infinity
  if (span >= 0.05) return 2
  return span >= 0.0005 ? 4 : 6
}
