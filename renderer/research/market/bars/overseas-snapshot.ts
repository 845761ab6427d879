/*
 * Refreshes the served snapshot of a Hong Kong or US instrument from its minute series and the
 * latest quote. A current quote gives price and time, otherwise the last minute bar does, and the
 * snapshot comes back unchanged unless that time is newer than its own. Prices of the regular
 * session are then worked out apart from the last price, which may come from extended hours. Each
 * remaining figure falls back step by step from the quote to the same day's snapshot and the
 * session totals.
 */
import type { IntradaySeries, MarketBar, MarketSnapshot } from '../api/records'
import { isFreshTick, marketDay, MINUTE, minuteOfDay, overseasWallTime } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import { highestOf, knownSum, lowestOf, sortedBars } from './bar-lists'
import { isFiniteNumber, isNonNegative } from '@/renderer/utils/values'
import { priceChange, quotient } from './domestic-snapshot'
import { intradayCovers } from './overseas-series'

const REGULAR_OPEN = 9 * 60 + 30

/**
 * Negative before the open, so US pre-market bars can be told apart by sign.
 */
const minutesSinceOpen = (timestamp: number, market: string) =>
  minuteOfDay(overseasWallTime(timestamp, market)) - REGULAR_OPEN

function isInRegularSession(timestamp: number, market: string): boolean {
  const minutes = minutesSinceOpen(timestamp, market)
  // 150 and 210 minutes after 09:30 are 12:00 and 13:00. The limit of 390 below is 16:00; a bar
  // stamped at that minute is already outside.
  const isLunchBreak = market === 'hk' && minutes >= 150 && minutes < 210
  return minutes >= 0 && minutes < 390 && !isLunchBreak
}

/** Totals over the session's bars; undefined unless they reach back to the open. */
function sessionTotals(bars: MarketBar[], market: string) {
  // Expects sorted bars of the regular session. A first bar at 09:30 or 09:31 passes, while a
  // series that starts later would give totals that are too small.
  const first = bars.at(0)
  if (!first || minutesSinceOpen(first.timestamp, market) > 1 || (first.volume ?? first.turnover) == null)
    return undefined
  // A bar with a volume of 500 and a turnover of 0 would pull the average price down, so it is
  // left out of both sides of the division. Its 500 still counts in the volume total.
  const consistent = bars.filter(
    ({ volume, turnover }) => isNonNegative(volume) && isNonNegative(turnover) && (volume === 0) === (turnover === 0),
  )
  const amount = knownSum(consistent, 'turnover')
  return {
    open: first.open,
    volume: knownSum(bars, 'volume'),
    amount,
    vwap: quotient(amount, knownSum(consistent, 'volume')),
  }
}

function isCurrent(quote: MarketQuote, series?: IntradaySeries): boolean {
  if (quote.price === null || !isFreshTick(quote.timestamp)) return false
  // A series that was just grown by this very quote also covers it. The first condition keeps the
  // quote in use then, along with the figures that a bar does not carry.
  return (!!series?.realtime && series.as_of === quote.timestamp) || !intradayCovers(series, quote.timestamp)
}

/** A bar is stamped at the start of its minute; the series tells how far into that minute its close reaches. */
const closeTimeOf = ({ timestamp }: MarketBar, series?: IntradaySeries) =>
  Math.min(Math.max(timestamp, series?.as_of ?? 0), timestamp + MINUTE - 1)

/** Refreshes the service's snapshot. Open, high and low describe the regular session only. */
export function deriveOverseasSnapshot(
  snapshot: MarketSnapshot | undefined,
  anySeries: IntradaySeries | undefined,
  latestQuote: MarketQuote | undefined,
): MarketSnapshot | undefined {
  const market = snapshot?.market
  if (!snapshot || (market !== 'hk' && market !== 'us')) return snapshot
  // The series may still be that of another instrument, so both market and symbol must match.
  const series = anySeries?.market === market && anySeries.symbol === snapshot.symbol ? anySeries : undefined
  const quote = latestQuote && isCurrent(latestQuote, series) ? latestQuote : undefined
  const last = series?.bars.at(-1)
  const time = quote?.timestamp ?? (last && closeTimeOf(last, series))
  const price = quote?.price ?? last?.close
  // An equal time is not newer, so the same trade does not refresh the snapshot twice.
  if (time === undefined || price === undefined || time <= (snapshot.as_of ?? 0)) return snapshot
  const date = marketDay(time, market)
  if (date < (snapshot.trading_date ?? '')) return snapshot

  // Undefined on a new day, so that none of the old day's figures serve as a fallback.
  const today = date === snapshot.trading_date ? snapshot : undefined
  // A newer bar replaces the quote's price, but the day's totals must not fall back to those of the first read.
  const isQuoteOfDay = latestQuote && marketDay(latestQuote.timestamp, market) === date
  const traded = isQuoteOfDay && latestQuote.timestamp > (snapshot.as_of ?? 0) ? latestQuote : undefined
  const previousClose = quote?.previousClose ?? series?.prev_close ?? today?.prev_close ?? null
  // Bars of another trading date must not enter this day's open, range or totals.
  const dayBars = series?.trading_date === date ? sortedBars(series.bars) : []
  const bars = dayBars.filter((bar) => isInRegularSession(bar.timestamp, market))
  const totals = sessionTotals(bars, market)
  // A quote from before the open or after the close still sets the last price, but not open, high
  // or low.
  const inSession = quote && isInRegularSession(quote.timestamp, market) ? quote : undefined
  // Without a served high and without bars back to the open, the range is only known in part. It
  // is then null unless the quote itself states a high.
  const high =
    inSession?.high ?? (isFiniteNumber(today?.high) || totals ? highestOf(bars, today?.high, inSession?.price) : null)
  const low =
    inSession?.low ?? (isFiniteNumber(today?.low) || totals ? lowestOf(bars, today?.low, inSession?.price) : null)

  // The average price takes amount and volume from the same quote or falls back as a whole, so
  // totals of different times are not divided by each other.
  return {
    ...snapshot,
    ...priceChange(price, previousClose),
    last_price: price,
    prev_close: previousClose,
    open: inSession?.open ?? today?.open ?? totals?.open ?? null,
    high,
    low,
    // It is shown beside the high and the low, so it has to follow them.
    amplitude:
      quotient(high !== null && low !== null ? high - low : null, previousClose, 100) ?? today?.amplitude ?? null,
    volume: traded?.totalVolume ?? today?.volume ?? totals?.volume ?? null,
    amount: traded?.cumulativeAmount ?? today?.amount ?? totals?.amount ?? null,
    vwap: quotient(traded?.cumulativeAmount, traded?.totalVolume) ?? today?.vwap ?? totals?.vwap ?? null,
    trading_date: date,
    as_of: time,
  }
}
