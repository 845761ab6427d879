/*
 * Turns loosely typed backtest records into the time spans, curve points, day anchors and trade
 * markers that the equity chart is drawn from. Instants given in a record go through
 * parseChartInstant, and what cannot be read becomes null or is left out. Curve points are cached
 * per list and day anchors per record and market, so callers share the returned arrays and must
 * not sort or change them in place.
 */
import type { BacktestChart } from '@/renderer/research/foundation/records/backtest-results'
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import type { DomainPoint } from '../charts/visible-domains'
import {
  backtestBenchmarkOf,
  backtestSettingsOf,
  isBenchmarkSymbol,
  isOverseasMarket,
} from '../parameters/market-tables'
import { marketDayKey, marketTimeToEpochMs } from '../records/market-time'
import { asRecord, asRecordList, toFiniteNumber } from '../records/readers'

/** In epoch milliseconds; an end is null when it is unknown. */
export type TimeSpan = readonly [from: number | null, to: number | null]
export type ChartRecord = BacktestChart | null | undefined

export interface DayAnchor {
  day: string
  from: number
  to: number
}

export const DAY_MS = 86_400_000

/**
 * Numbers count as epoch milliseconds. Strings must begin with a year and month, because
 * Date.parse alone accepts many looser texts. The detour through Date turns NaN, infinities and
 * times outside its range into null.
 */
export function parseChartInstant(value: unknown): number | null {
  let time = NaN
  if (typeof value === 'number') time = value
  else if (typeof value === 'string' && /^\s*\d{4}-\d{2}/.test(value)) time = Date.parse(value.trim())
  return Number.isNaN(new Date(time).getTime()) ? null : time
}

export const orderedSpan = ([from, to]: TimeSpan): TimeSpan =>
  from !== null && to !== null && from > to ? [to, from] : [from, to]

export const spanOfRange = (range: unknown): TimeSpan =>
  orderedSpan([parseChartInstant(asRecord(range).from), parseChartInstant(asRecord(range).to)])

// Records never change after they arrive, so what is read from them is cached by identity.
const pointsByList = new WeakMap<object, DomainPoint[]>()
/**
 * The inner map is keyed by market, since one instant can fall on different days in two markets.
 */
const anchorsByRecord = new WeakMap<object, Map<string, DayAnchor[]>>()

export function curvePoints(list: unknown): DomainPoint[] {
  if (!Array.isArray(list)) return []
  if (!pointsByList.has(list)) {
    const points = asRecordList(list).flatMap(({ ts, equity, break_before }) => {
      const x = parseChartInstant(ts)
      // An entry without a readable time is dropped, but one without equity stays with a null y,
      // so the gap remains in the curve.
      return x === null ? [] : [{ x, y: toFiniteNumber(equity), breakBefore: !!break_before }]
    })
    pointsByList.set(list, points)
  }
  return pointsByList.get(list)!
}

export const hasValue = ({ y }: DomainPoint): boolean => y !== null

export function chartExtent(record: ChartRecord): TimeSpan {
  const [from, to] = spanOfRange(record?.extent)
  // The points are read just when the declared extent lacks an end, and they fill in that end
  // alone.
  const times = from === null || to === null ? curvePoints(record?.points).map(({ x }) => x) : []
  if (times.length === 0) return [from, to]
  return orderedSpan([from ?? times.reduce((a, b) => Math.min(a, b)), to ?? times.reduce((a, b) => Math.max(a, b))])
}

/** Null unless the chart's benchmark belongs to the run's market and has a value. */
export function benchmarkSeriesOf(run: RunBase, record: ChartRecord) {
  const { standard_symbol: symbol, points: list } = asRecord(record?.benchmark)
  if (!isBenchmarkSymbol(run.market, symbol)) return null
  // An overseas run accepts no benchmark but the one its own settings lead to; other markets take
  // whatever isBenchmarkSymbol allows.
  if (isOverseasMarket(run.market) && symbol !== backtestBenchmarkOf(run)) return null
  const points = curvePoints(list)
  return points.some(hasValue) ? { symbol, points } : null
}

/**
 * The settings win over run.params whenever they hold a value, even an unreadable one. Returns are
 * divided by this balance, so zero and negative amounts become null.
 */
export function initialBalanceOf(run: RunBase): number | null {
  const balance = toFiniteNumber(backtestSettingsOf(run).init_balance ?? asRecord(run.params).init_balance)
  return balance !== null && balance > 0 ? balance : null
}

/**
 * A date_anchors array, even an empty one, takes the place of the curve. An anchor counts if its
 * stated day is the market day of both its ends. Spans of one day are then merged: 09:30 to 11:30
 * and 13:00 to 15:00 become 09:30 to 15:00.
 */
function readAnchors(record: BacktestChart, market: string): DayAnchor[] {
  const spans = Array.isArray(record.date_anchors)
    ? asRecordList(record.date_anchors).flatMap((anchor) => {
        const [from, to] = [parseChartInstant(anchor.from), parseChartInstant(anchor.to)]
        if (from === null || to === null || from > to) return []
        const day = marketDayKey(from, market)
        return day === anchor.day && (to === from || marketDayKey(to, market) === day) ? [{ day, from, to }] : []
      })
    : curvePoints(record.points)
        .filter(hasValue)
        .map(({ x }) => ({ day: marketDayKey(x, market), from: x, to: x }))
  const byDay = new Map<string, DayAnchor>()
  for (const { day, from, to } of spans) {
    const known = byDay.get(day) ?? { from, to }
    byDay.set(day, { day, from: Math.min(known.from, from), to: Math.max(known.to, to) })
  }
  return [...byDay.values()].sort((a, b) => a.from - b.from)
}

/** The first and last instant of each trading day. */
export function tradingDayAnchors(record: ChartRecord, market = 'stock'): DayAnchor[] {
  if (!record) return []
  const byMarket = anchorsByRecord.get(record) ?? new Map<string, DayAnchor[]>()
  anchorsByRecord.set(record, byMarket)
  if (!byMarket.has(market)) byMarket.set(market, readAnchors(record, market))
  return byMarket.get(market)!
}

/**
 * Missing and negative counts become 0, and fractions are cut off: 2.7 gives 2.
 */
export const tradeCount = (value: unknown): number => Math.max(0, Math.trunc(toFiniteNumber(value) ?? 0))

export function tradeDayMarkerPoints(record: ChartRecord, market = 'stock') {
  const markers: Record<'buys' | 'sells' | 'both', [time: number, equity: number][]> = { buys: [], sells: [], both: [] }
  for (const day of asRecordList(record?.trade_days)) {
    // Without a readable ts, the marker goes to the day's midnight in market time.
    const time = parseChartInstant(day.ts) ?? marketTimeToEpochMs(`${String(day.day)} 00:00:00`, market)
    const equity = toFiniteNumber(day.equity)
    const [buys, sells] = [tradeCount(day.buy_count), tradeCount(day.sell_count)]
    if (time === null || equity === null || buys + sells === 0) continue
    // At least one count is positive here, so no buys means there are sells.
    const onlySide = buys > 0 ? 'buys' : 'sells'
    markers[buys > 0 && sells > 0 ? 'both' : onlySide].push([time, equity])
  }
  return markers
}
