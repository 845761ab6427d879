/*
 * Applies live quotes to domestic bars in two steps. `mergeLiveTick` folds one quote into the
 * minute bars of its trading day, and `mergeLiveBars` then combines those minutes into the bars of
 * the chosen period. Both return new lists where something changes and leave the given bars
 * untouched, so the caller has to keep the result. Bars must come in ascending order, since the
 * last one is taken as the current one.
 */
import type { MarketBar, MarketInstrument, MarketPeriod } from '../api/records'
import { DAY, DOMESTIC_OFFSET, MINUTE, startOfPeriod } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import {
  combineBars,
  completeSum,
  groupBars,
  highestOf,
  lowestOf,
  mergeBarsByTimestamp,
  updateTail,
  type Figure,
} from './bar-lists'
import { isFiniteNumber } from '@/renderer/utils/values'
import {
  bucketBarTimestamp,
  domesticMinute,
  isOutsideSessions,
  minuteBarTime,
  quoteTradingDate,
  tradingDayOf,
  tradingSessions,
} from './domestic-sessions'

type Activity = Pick<MarketBar, 'volume' | 'turnover'>
type Hours = Pick<MarketInstrument, 'trading_hours'>

/** A trading day may begin on the Friday night before it. */
const TRADING_DAY_LEAD = 3 * DAY

/**
 * Minutes 540 to 571 of the day, 09:00 to 09:31. A list that begins later lacks trades, and the
 * remainder would put all of them into the current bar.
 */
const reachesOpen = (first?: MarketBar) =>
  !!first && domesticMinute(first.timestamp) >= 9 * 60 && domesticMinute(first.timestamp) <= 9 * 60 + 31

/** With the whole day on hand, the current bar holds whatever the earlier ones do not. */
function remainderOfDay(earlier: MarketBar[], quote: MarketQuote, held: Activity): Activity | undefined {
  const earlierVolume = completeSum(earlier, 'volume')
  if (earlierVolume === null || !isFiniteNumber(quote.cumulativeVolume)) return undefined
  // With 900 in the earlier bars, a total of 1000 leaves 100 for the current one. A total of 850
  // contradicts them, so the bar keeps what it has.
  if (quote.cumulativeVolume < earlierVolume) return held
  const earlierAmount = completeSum(earlier, 'turnover')
  const amount =
    earlierAmount !== null && isFiniteNumber(quote.cumulativeAmount) ? quote.cumulativeAmount - earlierAmount : -1
  // The -1 stands for an amount that is unknown; it and a real negative remainder both end as
  // null.
  return { volume: quote.cumulativeVolume - earlierVolume, turnover: amount >= 0 ? amount : null }
}

function addRise(base: Figure, before: Figure, after: Figure): number | null {
  // An unknown base stays unknown: adding a rise to it would show a part as the whole. A falling
  // or missing total adds 0.
  if (!isFiniteNumber(base)) return null
  return base + (isFiniteNumber(before) && isFiniteNumber(after) ? Math.max(0, after - before) : 0)
}

function riseSince(previous: MarketQuote, quote: MarketQuote, current?: MarketBar): Activity {
  // A bar that is just beginning starts from zero. With totals of 1000 and then 1050, it gets 50,
  // while a bar that already holds 300 goes to 350.
  const base = current ?? { volume: 0, turnover: 0 }
  const volume = addRise(base.volume, previous.cumulativeVolume, quote.cumulativeVolume)
  const turnover = volume === null ? null : addRise(base.turnover, previous.cumulativeAmount, quote.cumulativeAmount)
  return { volume, turnover }
}

/** A new trading day counts from zero, but its first messages may repeat the last of the day before. */
function hasRisen(previous: MarketQuote | undefined, quote: MarketQuote, isSameDay: boolean): boolean {
  const [before, after] = [previous?.cumulativeVolume, quote.cumulativeVolume]
  if (!isFiniteNumber(before) || !isFiniteNumber(after)) return false
  return after > before || (!isSameDay && after > 0 && after !== before)
}

/**
 * Folds a tick into the day's minute bars. Volumes come from the cumulative figures and are never made up. Outside the
 * sessions most ticks only repeat the last price: there only one that brings volume changes a bar.
 */
export function mergeLiveTick(
  bars: MarketBar[],
  quote: MarketQuote,
  previous: MarketQuote | undefined,
  market: string,
  instrument?: Hours,
): MarketBar[] {
  const { price } = quote
  if (price === null) return bars
  const date = quoteTradingDate(quote, market)
  const day = Date.parse(date)
  // The first tick of a new trading day empties the list here, so the minutes never span two days.
  const kept = bars.filter((bar) => tradingDayOf(bar.timestamp, market) === day)
  const last = kept.at(-1)
  const timestamp = minuteBarTime(quote.timestamp, market, instrument?.trading_hours) ?? last?.timestamp
  // A tick older than the last bar is ignored, as its price must not become the latest close. A
  // tick without a minute of its own goes into the last bar, if there is one.
  if (timestamp === undefined || (last && last.timestamp > timestamp)) return kept

  const current = last?.timestamp === timestamp ? last : undefined
  const earlier = current ? kept.slice(0, -1) : kept
  const held = { volume: current?.volume ?? null, turnover: current?.turnover ?? null }
  const isSameDay = !!previous && quoteTradingDate(previous, market) === date
  // After a gap of more than a minute the rise may belong to several bars, so it is not credited
  // to this one.
  const follows = isSameDay && quote.timestamp - previous.timestamp <= MINUTE
  // The remainder is preferred because it corrects itself after missed ticks. For futures, and for
  // days whose start is missing, the rise since the previous quote has to do. If neither applies,
  // a new bar gets a null volume.
  const activity =
    (market !== 'future' && reachesOpen(kept[0]) ? remainderOfDay(earlier, quote, held) : undefined) ??
    (follows ? riseSince(previous, quote, current) : held)
  const isTrade = hasRisen(previous, quote, isSameDay) || (activity.volume ?? 0) > (held.volume ?? 0)
  if (!isTrade && isOutsideSessions(quote.timestamp, market, instrument?.trading_hours)) return kept

  const { open = price, high = price, low = price } = current ?? {}
  return [
    ...earlier,
    { timestamp, open, high: Math.max(high, price), low: Math.min(low, price), close: price, ...activity },
  ]
}

/** The service's bar may cover trades that the minute bars lack. */
function reconcile(live: MarketBar, served?: MarketBar): MarketBar {
  if (!served) return live
  // The larger volume is taken as the more complete one, and its turnover comes with it so that
  // both cover the same trades. With 500 live and 800 served, the served pair wins.
  const { volume, turnover } = !isFiniteNumber(live.volume) || (served.volume ?? 0) > live.volume ? served : live
  const [high, low] = [Math.max(served.high, live.high), Math.min(served.low, live.low)]
  return { timestamp: served.timestamp, open: served.open, high, low, close: live.close, volume, turnover }
}

function mergeWeekOrMonth(periodBars: MarketBar[], minutes: MarketBar[], period: string, market: string): MarketBar[] {
  const keyOf = (bar: MarketBar) => startOfPeriod(tradingDayOf(bar.timestamp, market), period)
  const last = minutes.at(-1)!
  const key = keyOf(last)
  const start = key - DOMESTIC_OFFSET
  return updateTail(periodBars, start - TRADING_DAY_LEAD, (tail) => {
    // The tail reaches back before the period's start and may include the bar of the period
    // before, so the key decides, not the position.
    const base = tail.findLast((bar) => keyOf(bar) === key)
    const live = {
      timestamp: base?.timestamp ?? start,
      open: (base ?? minutes[0]).open,
      high: highestOf(minutes, base?.high),
      low: lowestOf(minutes, base?.low),
      close: last.close,
      volume: base?.volume ?? null,
      turnover: base?.turnover ?? null,
      partial: !base || !!base.partial,
    }
    return mergeBarsByTimestamp(tail, [live])
  })
}

/** Brings ascending period bars up to date with the day's minute bars. */
export function mergeLiveBars(
  periodBars: MarketBar[],
  minutes: MarketBar[],
  period: MarketPeriod,
  market: string,
  instrument?: Hours,
): MarketBar[] {
  if (period === 'intraday') return minutes
  // The code below relies on at least one minute: there is no last bar otherwise, and `Math.min`
  // of nothing is Infinity.
  if (!minutes.length) return periodBars
  if (period === '1w' || period === '1M') return mergeWeekOrMonth(periodBars, minutes, period, market)

  const sessions = tradingSessions(market, instrument?.trading_hours)
  const bucketOf = (bar: MarketBar) => bucketBarTimestamp(bar.timestamp, period, market, instrument, sessions)
  const buckets = groupBars(minutes, bucketOf)
  const isDaily = period === '1d'
  return updateTail(periodBars, Math.min(...buckets.keys()) - (isDaily ? TRADING_DAY_LEAD : 0), (tail) => {
    // A served daily bar may carry another stamp than its bucket, so days are matched by bucket.
    // Shorter periods have to match by exact timestamp.
    const served = new Map(tail.map((bar) => [isDaily ? bucketOf(bar) : bar.timestamp, bar]))
    const live = [...buckets].map(([stamp, bars]) => reconcile(combineBars(bars, stamp), served.get(stamp)))
    // `reconcile` keeps the served stamp, so all served bars of a live day are taken out first and
    // the day ends up with one bar. For shorter periods the merge itself replaces bars with equal
    // stamps.
    const untouched = tail.filter((bar) => !isDaily || !buckets.has(bucketOf(bar)))
    return mergeBarsByTimestamp(untouched, live)
  })
}
