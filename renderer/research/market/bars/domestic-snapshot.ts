/*
 * Brings a served snapshot up to date with a newer quote or the last minute bar. The merge first
 * settles where price, time and trading date come from, and hands back the same snapshot object
 * when that source is missing or older. Only then does it choose the reference price and the day's
 * totals, on which the ratios rest. Figures that cannot be worked out become null or keep their
 * served value, and the inputs are not mutated.
 */
import type { MarketBar, MarketInstrument, MarketSnapshot } from '../api/records'
import { DOMESTIC_OFFSET, MINUTE } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import { completeSum, highestOf, isPositive, lowestOf, turnoverMultiplier, type Figure } from './bar-lists'
import { isFiniteNumber } from '@/renderer/utils/values'
import { minuteBarTime, quoteTradingDate } from './domestic-sessions'

type Hours = MarketInstrument['trading_hours']

/**
 * A zero, null or missing divisor gives null instead of Infinity or NaN. A null value passes
 * through as null too, so calls can be nested without checks in between.
 */
export const quotient = (value: Figure, divisor: Figure, scale = 1): number | null =>
  isFiniteNumber(value) && divisor ? (value / divisor) * scale : null

/**
 * Both figures are null when the reference is not positive. A price of 12 against a reference of 8
 * gives a change of 4 and 50 percent.
 */
export function priceChange(price: number, reference: Figure) {
  const change = isPositive(reference) ? price - reference : null
  return { change, change_pct: quotient(change, reference, 100) }
}

/** The minute bars' volume, provided that they run without a gap from the open. */
function fullDayVolume(minutes: MarketBar[], date: string): number | null {
  // Bars carry the end of their minute, so the first one after the 09:30 open is stamped 09:31.
  // The wall time is parsed as if it were UTC and then shifted back to the real instant.
  const firstStamp = Date.parse(`${date}T09:31Z`) - DOMESTIC_OFFSET
  // The first 120 bars run from 09:31 to 11:30. The 90 extra minutes skip the lunch break, so
  // index 120 lands on 13:01 and index 239 on 15:00.
  const isInPlace = (bar: MarketBar, index: number) =>
    bar.timestamp === firstStamp + (index < 120 ? index : index + 90) * MINUTE
  // The length check comes first because every() is true for an empty list, which would otherwise
  // count as a complete day.
  return minutes.length > 0 && minutes.length <= 240 && minutes.every(isInPlace) ? completeSum(minutes, 'volume') : null
}

/**
 * Tells whether the quote rather than the last bar should give the price. A bar is stamped at its
 * end, so a tick at 09:30:40 is older than the 09:31 bar it belongs to. Such a tick still counts
 * as long as the bar closes at its price.
 */
function isCurrent(quote: MarketQuote, last: MarketBar | undefined, market: string, hours: Hours): boolean {
  if (quote.price === null) return false
  if (!last || quote.timestamp >= last.timestamp) return true
  return minuteBarTime(quote.timestamp, market, hours) === last.timestamp && quote.price === last.close
}

/** The figures that move in proportion to the price. */
function repriced(snapshot: MarketSnapshot, price: number): MarketSnapshot {
  // With a last price of 10 and a new price of 12 the growth is 1.2: a ratio of 20 becomes 24,
  // while a dividend yield of 3 is divided by it and becomes 2.5.
  const growth = quotient(price, snapshot.last_price)
  const scaled = (value: Figure, factor: Figure) =>
    isFiniteNumber(value) && isFiniteNumber(factor) ? value * factor : value
  // Capital is worked out afresh from the share count. Without one, the served figure stays as it
  // is and is not scaled.
  const marketCap = (shares: Figure, served: Figure) => (shares ? price * shares : served)
  return {
    total_market_cap: marketCap(snapshot.total_shares, snapshot.total_market_cap),
    float_market_cap: marketCap(snapshot.float_shares, snapshot.float_market_cap),
    free_float_market_cap: marketCap(snapshot.free_float_shares, snapshot.free_float_market_cap),
    pe_static: scaled(snapshot.pe_static, growth),
    pe_ttm: scaled(snapshot.pe_ttm, growth),
    pb: scaled(snapshot.pb, growth),
    ps_ttm: scaled(snapshot.ps_ttm, growth),
    dividend_yield_ttm: scaled(snapshot.dividend_yield_ttm, quotient(1, growth)),
  }
}

/** Refreshes the service's snapshot with whatever is newer: the quote or the last minute bar. */
export function mergeDomesticSnapshot(
  snapshot: MarketSnapshot | undefined,
  latestQuote: MarketQuote | undefined,
  minutes: MarketBar[],
  minutesDate: string | null | undefined,
  baseline: Figure,
  market: string,
  hours?: Hours,
): MarketSnapshot | undefined {
  if (!snapshot) return undefined
  const last = minutes.at(-1)
  // A quote that is not current loses its say over the price, but latestQuote is kept because its
  // totals may still be used below.
  const quote = latestQuote && isCurrent(latestQuote, last, market, hours) ? latestQuote : undefined
  const price = quote?.price ?? last?.close
  const time = quote?.timestamp ?? last?.timestamp
  const date = quote ? quoteTradingDate(quote, market) : minutesDate
  // Dates are compared as YYYY-MM-DD strings, so their order is that of the calendar. A snapshot
  // without a date accepts any date.
  if (price === undefined || time === undefined || !date || date < (snapshot.trading_date ?? '')) return snapshot
  // Undefined once the trading day has changed, which keeps yesterday's volume, limits and
  // settlement out of the new day.
  const today = date === snapshot.trading_date ? snapshot : undefined
  if (time < (today?.as_of ?? 0)) return snapshot

  // A newer bar replaces the quote's price, but the day's totals must not fall back to those of the first read.
  const isQuoteOfDay = latestQuote && quoteTradingDate(latestQuote, market) === date
  const totals = isQuoteOfDay && latestQuote.timestamp >= (today?.as_of ?? 0) ? latestQuote : undefined
  const isFuture = market === 'future'
  // The baseline belongs to the day of the minute bars, so it is not used when the quote is
  // already on another day.
  const sharesReference = date === minutesDate ? (baseline ?? quote?.previousClose) : quote?.previousClose
  // Futures are measured against the previous settlement, shares against the previous close.
  const reference = (isFuture ? (quote?.previousSettlement ?? baseline) : sharesReference) ?? null
  // Summing the minutes is the last resort, and for shares only, since the gap check knows just
  // the share hours.
  const volume = totals?.cumulativeVolume ?? today?.volume ?? (isFuture ? null : fullDayVolume(minutes, date))
  const amount = totals?.cumulativeAmount ?? today?.amount ?? null
  const high = quote?.high ?? highestOf(minutes, price, today?.high)
  const low = quote?.low ?? lowestOf(minutes, price, today?.low)
  const multiplier = turnoverMultiplier(market, snapshot)
  // Amount over volume is money per contract; the multiplier brings it back to a price. An amount
  // of 2020 for 2 contracts with a multiplier of 10 gives 101.
  const vwap = isPositive(multiplier) ? quotient(quotient(amount, volume), multiplier) : null
  const interest = totals?.openInterest
  // The rise is counted from the served open interest, which on the same day already includes the
  // served change. That is why the two are added below: from 500 with a change of 7, a quote of
  // 520 gives 27.
  const interestRise =
    isFiniteNumber(interest) && isFiniteNumber(snapshot.open_interest) ? interest - snapshot.open_interest : null

  // The order of the spreads matters, as later keys replace the served ones. On a future's new day
  // the old last price becomes the previous close.
  return {
    ...snapshot,
    ...repriced(snapshot, price),
    ...priceChange(price, reference),
    last_price: price,
    trading_date: date,
    as_of: time,
    prev_close: isFuture ? (quote?.previousClose ?? (today ? snapshot.prev_close : snapshot.last_price)) : reference,
    previous_settlement: isFuture ? reference : snapshot.previous_settlement,
    open: quote?.open ?? minutes[0]?.open ?? today?.open ?? null,
    high,
    low,
    volume,
    amount,
    vwap,
    average_price: vwap,
    amplitude: quotient(high - low, reference, 100),
    settlement: today?.settlement ?? null,
    limit_up: today?.limit_up ?? null,
    limit_down: today?.limit_down ?? null,
    open_interest: interest ?? today?.open_interest ?? null,
    open_interest_change:
      interestRise === null ? (today?.open_interest_change ?? null) : interestRise + (today?.open_interest_change ?? 0),
    volume_ratio: quotient(volume, snapshot.average_volume_5d),
    real_turnover_rate: quotient(volume, snapshot.free_float_shares, 100),
    turnover: quotient(volume, snapshot.float_shares, 100),
  }
}
