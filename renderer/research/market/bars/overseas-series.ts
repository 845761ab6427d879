/*
 * Keeps the minute series on screen in step with live quotes and with responses that arrive later.
 * A quote extends the newest minute or starts the next one, and a response is merged in without
 * undoing a live minute it has not caught up with. Whether it has caught up is decided by as_of
 * or, failing that, by a finished minute. Input that is too old or belongs to another instrument
 * leaves the series as it is.
 */
import { marketNow } from '../api/market-clock'
import type { IntradaySeries } from '../api/records'
import { isFreshTick, marketDay, MINUTE, startOfMinute } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import { mergeBarsByTimestamp } from './bar-lists'

/**
 * A missing tradeUpdated counts as a trade; only an explicit false does not. The type guard lets
 * callers use the price without a null check.
 */
export const isLiveTrade = (quote: MarketQuote): quote is MarketQuote & { price: number } =>
  quote.price !== null && quote.tradeUpdated !== false && isFreshTick(quote.timestamp)

/** Grows the minute bars by a quote. Ticks say nothing reliable about a minute's volume, so it becomes null. */
export function applyTickToIntraday(
  series: IntradaySeries | undefined,
  quote: MarketQuote,
  market: string,
  symbol: string,
): IntradaySeries | undefined {
  if (!isLiveTrade(quote)) return series
  const date = marketDay(quote.timestamp, market)
  if (series && (series.market !== market || series.symbol !== symbol)) return series
  // A quote with the same time as as_of still passes; only an older one is dropped.
  if ((series?.trading_date ?? '') > date || (series?.as_of ?? 0) > quote.timestamp) return series

  const today = series?.trading_date === date ? series : undefined
  const bars = today?.bars ?? []
  const timestamp = startOfMinute(quote.timestamp)
  const last = bars.at(-1)
  // Only the newest minute may be changed, so the list stays in ascending order.
  if (last && last.timestamp > timestamp) return series

  const { price } = quote
  const current = last?.timestamp === timestamp ? last : undefined
  // A new minute starts with open, high and low all at the quote's price; an existing one keeps
  // its own values.
  const { open = price, high = price, low = price } = current ?? {}
  const bar = {
    timestamp,
    open,
    high: Math.max(high, price),
    low: Math.min(low, price),
    close: price,
    volume: null,
    turnover: null,
  }
  // The previous close is carried over within the same day only, so a new day starts with the
  // quote's value or null.
  return {
    market,
    symbol,
    trading_date: date,
    prev_close: quote.previousClose ?? today?.prev_close ?? null,
    bars: [...(current ? bars.slice(0, -1) : bars), bar],
    source: 'zwk_native_ws',
    as_of: quote.timestamp,
    realtime: true,
  }
}

export function intradayCovers(series: IntradaySeries | undefined, timestamp: number): boolean {
  if (!series?.bars.length) return false
  if ((series.as_of ?? 0) >= timestamp) return true
  const minute = startOfMinute(timestamp)
  // A bar alone proves little while its minute is running, as it may have been made before the
  // trade. For a trade at 10:15:20 the 10:15 bar counts from 10:16:00 on.
  return marketNow() >= minute + MINUTE && series.bars.some((bar) => bar.timestamp === minute)
}

/** Folds a response into the series on screen, keeping the live minute when the response is behind the feed. */
export function mergeIntradayPayload(current: IntradaySeries | undefined, fresh: IntradaySeries): IntradaySeries {
  // After a switch to another instrument nothing on screen is worth keeping, so the response
  // replaces it.
  if (!current || current.market !== fresh.market || current.symbol !== fresh.symbol) return fresh
  const liveTime = current.as_of ?? 0
  const isOlderDay = fresh.trading_date && current.trading_date && fresh.trading_date < current.trading_date
  if (!fresh.bars.length || isOlderDay) {
    // The response is not used, but this is still the moment to clear the realtime flag when the
    // last tick has gone stale.
    return current.realtime && !isFreshTick(liveTime) ? { ...current, realtime: false } : current
  }
  if (fresh.trading_date !== current.trading_date) return fresh

  const keepsLiveMinute = !!current.realtime && liveTime > 0 && !intradayCovers(fresh, liveTime)
  // When nothing is kept, live is undefined and matches no bar below, so the merged bars pass
  // unchanged.
  const live = keepsLiveMinute ? current.bars.find((bar) => bar.timestamp === startOfMinute(liveTime)) : undefined
  // Only the prices of the live minute are restored. Its volume is left to the merged bar, because
  // ticks set it to null.
  const bars = mergeBarsByTimestamp(current.bars, fresh.bars).map((bar) =>
    bar.timestamp === live?.timestamp
      ? { ...bar, close: live.close, high: Math.max(bar.high, live.high), low: Math.min(bar.low, live.low) }
      : bar,
  )
  // The later of the two times is kept, so as_of does not go backwards; zero, meaning that neither
  // side had a time, becomes null.
  return {
    ...fresh,
    bars,
    prev_close: fresh.prev_close ?? current.prev_close ?? null,
    as_of: Math.max(fresh.as_of ?? 0, liveTime) || null,
    ...(keepsLiveMinute && isFreshTick(liveTime) && { realtime: true, source: current.source }),
  }
}
