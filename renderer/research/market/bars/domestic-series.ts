import type { IntradaySeries, MarketInstrument } from '../api/records'
import { hasBookPrice, type MarketQuote } from '../feeds/quote'
import { isPositive, mergeBarsByTimestamp } from './bar-lists'
import { mergeLiveTick } from './domestic-bars'
import { minuteBarTime, quoteTradingDate } from './domestic-sessions'

export interface DomesticSubject {
  market: string
  instrument: MarketInstrument
}

export function addTickToSeries(
  series: IntradaySeries,
  tick: MarketQuote,
  previous: MarketQuote | undefined,
  { market, instrument }: DomesticSubject,
): IntradaySeries {
  const trading_date = quoteTradingDate(tick, market)
  // A response may overtake the feed. Its volumes then include this tick, which must not be counted twice.
  const isCounted = tick.timestamp <= (series.as_of ?? 0)
  const bars = mergeLiveTick(series.bars, tick, isCounted ? tick : previous, market, instrument)
  // Yesterday's reference prices must not become those of the new day.
  const isNewDay = !!series.trading_date && series.trading_date !== trading_date
  return { ...series, ...(isNewDay && { prev_close: null, prev_settlement: null }), bars, trading_date }
}

function isNewerThan(tick: MarketQuote, series: IntradaySeries, { market, instrument }: DomesticSubject): boolean {
  if (quoteTradingDate(tick, market) !== series.trading_date) return false
  const lastStamp = series.bars.at(-1)?.timestamp ?? 0
  // A tick inside the last bar is earlier than that bar's stamp, so the response's own time has to decide.
  const isInLastBar = minuteBarTime(tick.timestamp, market, instrument.trading_hours) === lastStamp
  return tick.timestamp >= lastStamp || (isInLastBar && tick.timestamp >= (series.as_of ?? 0))
}

/** Folds a response into the series on screen without undoing the ticks that arrived while it was on its way. */
export function mergeDomesticSeries(
  current: IntradaySeries | undefined,
  fresh: IntradaySeries,
  lastTick: MarketQuote | undefined,
  subject: DomesticSubject,
): IntradaySeries {
  if (current?.trading_date && (fresh.trading_date ?? '') < current.trading_date) return current
  const base = current?.trading_date === fresh.trading_date ? current : undefined
  const held = new Map(base?.bars.map((bar) => [bar.timestamp, bar]))
  const widened = fresh.bars.map((bar) => {
    const { high, low } = held.get(bar.timestamp) ?? bar
    return { ...bar, high: Math.max(high, bar.high), low: Math.min(low, bar.low) }
  })
  const merged = { ...fresh, bars: mergeBarsByTimestamp(base?.bars ?? [], widened) }
  if (lastTick && isNewerThan(lastTick, merged, subject)) {
    merged.bars = mergeLiveTick(merged.bars, lastTick, lastTick, subject.market, subject.instrument)
  }
  if (!base) return merged
  return {
    ...merged,
    prev_close: isPositive(fresh.prev_close) ? fresh.prev_close : base.prev_close,
    prev_settlement: isPositive(fresh.prev_settlement) ? fresh.prev_settlement : base.prev_settlement,
    as_of: Math.max(fresh.as_of ?? 0, base.as_of ?? 0) || undefined,
  }
}

/** A tick without a book keeps the day's last known one. */
export function withLatestBook(
  tick: MarketQuote,
  quote: MarketQuote | undefined,
  closeQuote: MarketQuote | undefined,
  market: string,
): MarketQuote {
  const isSameDay = (other: MarketQuote | undefined): other is MarketQuote =>
    !!other && quoteTradingDate(other, market) === quoteTradingDate(tick, market)
  const dayClose = isSameDay(closeQuote) ? closeQuote : undefined
  const base = isSameDay(quote) && hasBookPrice(quote) ? quote : dayClose
  const source = hasBookPrice(tick) && tick.timestamp >= (base?.bookTimestamp ?? 0) ? tick : base
  const bookTimestamp = source?.bookTimestamp ?? source?.timestamp
  return { ...tick, asks: source?.asks ?? [], bids: source?.bids ?? [], bookTimestamp }
}

/** The price that changes are measured against; only sources of the latest trading date count. */
export function domesticBaseline(
  series: IntradaySeries | undefined,
  quote: MarketQuote | undefined,
  closeQuote: MarketQuote | undefined,
  market: string,
): number | null {
  const quoteDate = quote ? quoteTradingDate(quote, market) : ''
  const date = [quoteDate, series?.trading_date ?? ''].sort()[1]
  const [live, closing] = [quote, closeQuote].map((one) =>
    one && quoteTradingDate(one, market) === date ? one : undefined,
  )
  const day = series?.trading_date === date ? series : undefined
  const candidates =
    market === 'future'
      ? [live?.previousSettlement, day?.prev_settlement, day?.prev_close, closing?.previousSettlement]
      : [day?.prev_close, live?.previousClose, closing?.previousClose]
  return candidates.find(isPositive) ?? null
}
