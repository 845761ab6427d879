import { shallowRef } from 'vue'
import { marketApiFor } from '../api/market-api'
import { isDomesticMarket, type IntradaySeries, type MarketBar } from '../api/records'
import { addTickToSeries, mergeDomesticSeries } from '../bars/domestic-series'
import { quoteTradingDate } from '../bars/domestic-sessions'
import { applyTickToIntraday, intradayCovers, mergeIntradayPayload } from '../bars/overseas-series'
import { MINUTE } from '../feeds/market-time'
import type { MarketQuote } from '../feeds/quote'
import type { MarketSelection } from './selection'

/** The service may still correct its latest minutes. */
const REREAD_SPAN = 5 * MINUTE

/** The day's minute bars, fed by both the service and the live ticks. */
export function useMinuteSeries(selection: MarketSelection) {
  const { market, instrument, signal } = selection
  const isDomestic = isDomesticMarket(market)
  const series = shallowRef<IntradaySeries>()
  /** The last tick folded in. Overseas it is dropped once a response covers it. */
  const lastTick = shallowRef<MarketQuote>()
  /** The service's own: after a pause, ticks go on behind the minutes that it has yet to send. */
  let lastReadBar: MarketBar | undefined

  async function read(): Promise<void> {
    const since = isDomestic && lastReadBar ? lastReadBar.timestamp - REREAD_SPAN : undefined
    const fresh = await marketApiFor(market).intraday(market, instrument.symbol, signal, since)
    lastReadBar = fresh.bars.at(-1) ?? lastReadBar
    if (!isDomestic && lastTick.value && intradayCovers(fresh, lastTick.value.timestamp)) lastTick.value = undefined
    const merged = isDomestic
      ? mergeDomesticSeries(series.value, fresh, lastTick.value, selection)
      : mergeIntradayPayload(series.value, fresh)
    // While the market is closed, the periodic read must not wake the chart.
    if (JSON.stringify(merged) !== JSON.stringify(series.value)) series.value = merged
  }

  /** False for a repeated or outdated tick. */
  function addDomesticTick(tick: MarketQuote): boolean {
    if (tick.timestamp <= (lastTick.value?.timestamp ?? 0)) return false
    if (quoteTradingDate(tick, market) < (series.value?.trading_date ?? '')) return false
    series.value &&= addTickToSeries(series.value, tick, lastTick.value, selection)
    lastTick.value = tick
    return true
  }

  function addOverseasQuote(quote: MarketQuote): void {
    if (quote.timestamp < (lastTick.value?.timestamp ?? 0)) return
    const grown = applyTickToIntraday(series.value, quote, market, instrument.symbol)
    if (grown === series.value) return
    series.value = grown
    lastTick.value = quote
  }

  return { series, lastTick, read, addDomesticTick, addOverseasQuote }
}

export type MinuteSeries = ReturnType<typeof useMinuteSeries>
