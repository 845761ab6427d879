/*
 * Brings served period bars of Hong Kong and the US up to date, either from the day's minute bars
 * or from a single quote. Both ways rest on one key that is equal for all times within a bar.
 * Minute periods are rebuilt bucket by bucket, while days and longer periods have only their live
 * bar replaced. Longer periods may first rebuild their daily bars through the same entry point.
 * Bars are stamped at the start of their time, and the inputs are copied rather than changed.
 */
import { marketNow } from '../api/market-clock'
import type { IntradaySeries, MarketBar, MarketPeriod } from '../api/records'
import {
  DAY,
  fromOverseasWallTime,
  marketDay,
  MINUTE,
  minuteOfDay,
  overseasWallTime,
  startOfMinute,
  startOfPeriod,
} from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import {
  combineBars,
  groupBars,
  highestOf,
  knownSum,
  lowestOf,
  mergeBarsByTimestamp,
  sortedBars,
  updateTail,
} from './bar-lists'
import { isLiveTrade } from './overseas-series'

/** Minutes of the exchange's day; for the US: pre-market, regular and after hours. */
const SESSION_WINDOWS: Record<string, [start: number, end: number][]> = {
  hk: [
    [570, 720],
    [780, 960],
  ],
  us: [
    [240, 570],
    [570, 960],
    [960, 1200],
  ],
}

/** No period is longer. */
const LONGEST_PERIOD = 32 * DAY

export const isMinutePeriod = (period: MarketPeriod): boolean => period.endsWith('m')

/**
 * Real instants, not minutes of the day. The end is exclusive.
 */
interface Bucket {
  start: number
  end: number
  /** Where its first minute bar belongs: Hong Kong's first hour is stamped 09:00 but opens at 09:30. */
  coverageStart: number
}

/** Undefined outside the trading sessions. */
function bucketAt(timestamp: number, market: string, span: number): Bucket | undefined {
  const minute = minuteOfDay(overseasWallTime(timestamp, market))
  // The end of a window is exclusive because bars are stamped at their start: in Hong Kong, minute
  // 720 already lies in the lunch break.
  const window = SESSION_WINDOWS[market]?.find(([start, end]) => minute >= start && minute < end)
  if (!window) return undefined
  // Hours follow the clock, while shorter spans are counted from the opening of their window. In
  // Hong Kong 09:45 is minute 585, so its hour starts at 540 and its 30m bucket at 570.
  const start = minute - (span === 60 ? minute % 60 : (minute - window[0]) % span)
  // US hours run across the session boundaries.
  const [earliest, latest] = market === 'us' && span === 60 ? [0, 1200] : window
  const at = (dayMinute: number) => startOfMinute(timestamp) + (dayMinute - minute) * MINUTE
  // The last bucket of a window is cut at the window's end. For Hong Kong's first hour, start is
  // 09:00 and coverageStart 09:30.
  return { start: at(start), end: at(Math.min(start + span, latest)), coverageStart: at(Math.max(start, earliest)) }
}

/** Equal for all times that belong to one bar. */
function periodKey(timestamp: number, market: string, period: MarketPeriod): number {
  // Keys of days and longer periods are wall times, those of minute periods are real instants.
  // Compare only keys made for the same period, and convert the former before using them as a
  // stamp.
  if (!isMinutePeriod(period)) return startOfPeriod(overseasWallTime(timestamp, market), period)
  return bucketAt(timestamp, market, parseInt(period))?.start ?? startOfMinute(timestamp)
}

/** Moves the current bar with a quote. A quote never opens a bar. */
export function applyTickToPeriodBar(
  periodBars: MarketBar[],
  quote: MarketQuote,
  market: string,
  period: MarketPeriod,
  minutes: MarketBar[] = [],
): MarketBar[] {
  if (!isLiveTrade(quote)) return periodBars
  const isShort = isMinutePeriod(period)
  // Needed because periodKey falls back to the plain minute outside the sessions, which is not the
  // start of a bucket.
  if (isShort && !bucketAt(quote.timestamp, market, parseInt(period))) return periodBars
  const key = periodKey(quote.timestamp, market, period)
  const isLive = (bar: MarketBar) => periodKey(bar.timestamp, market, period) === key
  // Going back by the longest period is enough to reach the start of the bar that holds the quote,
  // so older bars need no look.
  return updateTail(periodBars, isShort ? key : quote.timestamp - LONGEST_PERIOD, (tail) => {
    const bar = tail.find(isLive)
    if (!bar) return tail
    // The minute bars of the same period are included, since they may hold a high or low that the
    // served bar has not seen yet. Volume and turnover stay as served.
    const covered = [bar, ...minutes.filter(isLive)]
    const moved = {
      ...bar,
      high: highestOf(covered, quote.price),
      low: lowestOf(covered, quote.price),
      close: quote.price,
    }
    return tail.map((other) => (other === bar ? moved : other))
  })
}

const isToday = (series: IntradaySeries, market: string) => series.trading_date === marketDay(marketNow(), market)

/**
 * Needs at least one minute bar. The caller filters by the key of the last bar, so that bar is
 * always among them.
 */
function fromMinutes(
  minutes: MarketBar[],
  base: MarketBar | undefined,
  period: MarketPeriod,
): Omit<MarketBar, 'timestamp'> {
  const prices = {
    open: base && !base.partial ? base.open : minutes[0].open,
    high: highestOf(minutes, base?.high),
    low: lowestOf(minutes, base?.low),
    close: minutes.at(-1)!.close,
  }
  // The minutes cover a single day, so for a week or longer their sum would be too small and the
  // served totals are kept.
  const served = { volume: base?.volume ?? null, turnover: base?.turnover ?? null }
  if (period !== '1d') return { ...prices, ...served }
  const [volume, turnover] = [knownSum(minutes, 'volume'), knownSum(minutes, 'turnover')]
  // The larger daily volume wins, and turnover is taken from the same side first so that the two
  // match. Minutes adding up to 30 replace a served 20 but not a served 90.
  if (volume !== null && volume >= (served.volume ?? 0))
    return { ...prices, volume, turnover: turnover ?? served.turnover }
  return { ...prices, volume: served.volume, turnover: served.turnover ?? turnover }
}

function aggregateDays(
  tail: MarketBar[],
  series: IntradaySeries,
  market: string,
  period: MarketPeriod,
  periodDays?: MarketBar[],
): MarketBar[] {
  const last = series.bars.at(-1)!
  // A bar stamped after the last minute means that the served bars are already ahead of the
  // series.
  if (tail.some((bar) => bar.timestamp > last.timestamp)) return tail
  const key = periodKey(last.timestamp, market, period)
  const isLive = (bar: MarketBar) => periodKey(bar.timestamp, market, period) === key
  const base = tail.find(isLive)
  const timestamp = base?.timestamp ?? fromOverseasWallTime(key, market)
  if (timestamp === undefined) return tail

  // Daily bars come from the argument or from those stored on the live bar by an earlier merge.
  // The inner call uses '1d', for which hasDays is false, so the recursion ends after one step.
  const servedDays = periodDays ?? base?.period_days
  const hasDays = period !== '1d' && Array.isArray(servedDays) && isToday(series, market)
  const days = hasDays ? aggregatePeriodBars(sortedBars(servedDays), series, market, '1d').filter(isLive) : []
  const figures = days.length
    ? { ...combineBars(days, timestamp), period_days: days }
    : fromMinutes(series.bars.filter(isLive), base, period)
  // The live bar can go last because no bar in the tail is stamped after the newest minute. It
  // stays partial until a complete served bar becomes its base.
  return [...tail.filter((bar) => !isLive(bar)), { ...figures, timestamp, partial: !base || !!base.partial }]
}

/** The bucket is still open, and its minute bars run without a gap from its start up to now. */
function replacesServedBar(minutes: MarketBar[], bucket: Bucket | undefined): boolean {
  // At 09:32 Hong Kong's first hour needs exactly the bars 09:30, 09:31 and 09:32. One missing
  // minute fails the comparison for those after it, and the served bar stays.
  const now = marketNow()
  return (
    !!bucket &&
    bucket.end > now &&
    minutes.every((bar, index) => bar.timestamp === bucket.coverageStart + index * MINUTE) &&
    minutes.at(-1)!.timestamp === startOfMinute(now)
  )
}

function aggregateMinutes(
  periodBars: MarketBar[],
  series: IntradaySeries,
  market: string,
  period: MarketPeriod,
): MarketBar[] {
  const span = parseInt(period)
  if (span > 1 && !isToday(series, market)) return periodBars
  const buckets = groupBars(series.bars, (bar) => periodKey(bar.timestamp, market, period))
  // The caller has made sure that there are bars; without any, the minimum would be Infinity.
  return updateTail(periodBars, Math.min(...buckets.keys()), (tail) => {
    const servedBars = new Map(tail.map((bar) => [bar.timestamp, bar]))
    const live = [...buckets].map(([start, minutes]) => {
      const served = servedBars.get(start)
      // Single minutes take the series' bar without this test. A bucket that was not served is
      // built from whatever minutes there are.
      if (served && span > 1 && !replacesServedBar(minutes, bucketAt(minutes[0].timestamp, market, span))) return served
      const bar = combineBars(minutes, start)
      return {
        ...bar,
        volume: bar.volume ?? served?.volume ?? null,
        turnover: bar.turnover ?? served?.turnover ?? null,
      }
    })
    return mergeBarsByTimestamp(tail, live)
  })
}

/** Brings ascending period bars up to date with the day's minute bars. */
export function aggregatePeriodBars(
  periodBars: MarketBar[],
  series: IntradaySeries | undefined,
  market: string,
  period: MarketPeriod,
  periodDays?: MarketBar[],
): MarketBar[] {
  if (!series?.bars.length || series.market !== market) return periodBars
  // Sorted first, because the steps below read the last bar as the newest and the first as the
  // open.
  const day = { ...series, bars: sortedBars(series.bars) }
  if (isMinutePeriod(period)) return aggregateMinutes(periodBars, day, market, period)
  const from = day.bars.at(-1)!.timestamp - LONGEST_PERIOD
  return updateTail(periodBars, from, (tail) => aggregateDays(tail, day, market, period, periodDays))
}
