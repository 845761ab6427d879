/*
 * Combines the minute series, period bars, instrument details and live quote of one selection into
 * the bars, snapshot and baseline that a view reads. The parts share one abort signal, and
 * computed values merge them by separate rules for domestic and overseas markets. The first read
 * ends the loading state; after that a timer and the page's return to view trigger refreshes, and
 * the live quote is handed the same refresh function.
 */
import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref } from 'vue'
import { isDomesticMarket } from '../api/records'
import { mergeLiveBars } from '../bars/domestic-bars'
import { domesticBaseline } from '../bars/domestic-series'
import { mergeDomesticSnapshot } from '../bars/domestic-snapshot'
import { aggregatePeriodBars, applyTickToPeriodBar } from '../bars/overseas-bars'
import { deriveOverseasSnapshot } from '../bars/overseas-snapshot'
import { isFollowingMarket, readErrorText, type MarketSelection } from './selection'
import { useInstrumentDetails } from './use-instrument-details'
import { useLiveQuote } from './use-live-quote'
import { useMinuteSeries } from './use-minute-series'
import { usePeriodBars } from './use-period-bars'

const REFRESH_INTERVAL_MS = 10_000

/**
 * Turns a failed read into a text instead of a rejection, so Promise.all in refreshBars waits for
 * both reads. A missing read counts as a success.
 */
const errorTextOf = (read?: Promise<void>) => Promise.resolve(read).then(() => '', readErrorText)

/**
 * Loads one selection and keeps it current until the effect scope stops. A late response can only write into the
 * state of its own load, which nobody reads any more.
 */
export function loadMarketData(choice: Omit<MarketSelection, 'signal'>) {
  const controller = new AbortController()
  const selection = { ...choice, signal: controller.signal }
  const { market, instrument, period } = selection
  const isDomestic = isDomesticMarket(market)
  const isIntraday = period === 'intraday'

  const minutes = useMinuteSeries(selection)
  const history = usePeriodBars(selection)
  const details = useInstrumentDetails(selection)
  // refresh is hoisted, but it uses loading and isRefreshing, which are declared below. It must
  // not be called before this setup has passed them.
  const live = useLiveQuote(selection, minutes, refresh)
  const loading = ref(true)
  const error = ref('')
  let isRefreshing = false

  async function refreshBars(withHistory = true): Promise<void> {
    // A call during the first load or another refresh is dropped, not queued; the next trigger
    // makes up for it.
    if (isRefreshing || loading.value || !isFollowingMarket(selection)) return
    isRefreshing = true
    const bars = withHistory && !isIntraday ? history.refresh() : undefined
    const [minutesError, barsError] = await Promise.all([minutes.read(), bars].map(errorTextOf))
    // With both reads failed, the error of the period bars is the one shown.
    error.value = barsError || minutesError
    isRefreshing = false
  }

  /** Bars and ticks move the price, but only the snapshot and some feeds tell what has been traded. */
  function refresh(): void {
    // Bars and snapshot are read independently, so a slow snapshot does not hold up the next
    // refresh of the bars.
    void refreshBars()
    if (isFollowingMarket(selection)) void details.readSnapshot()
  }

  async function readBars(): Promise<void> {
    error.value = await errorTextOf(isIntraday ? minutes.read() : history.readLatest())
    loading.value = false
    // Period bars appear as soon as history has arrived, and the minutes follow. History was just
    // read, so it is left out, and loading must already be false or refreshBars would return at
    // once.
    if (!isIntraday && !error.value) await refreshBars(false)
  }

  /** Repeats the read that failed. What is shown stays. */
  function retry(): Promise<void> {
    error.value = ''
    // With bars on screen a refresh is enough; the loading state returns only when there is
    // nothing to show.
    if (bars.value.length) return refreshBars()
    loading.value = true
    return readBars()
  }

  const baseline = computed(() => {
    const [series, quote] = [minutes.series.value, live.quote.value]
    if (isDomestic) return domesticBaseline(series, quote, live.closeQuote.value, market)
    // The sources are tried in order, and only null or undefined passes on to the next.
    return series?.prev_close ?? quote?.previousClose ?? details.snapshot.value?.prev_close ?? null
  })

  const bars = computed(() => {
    const series = minutes.series.value
    if (isIntraday) return series?.bars ?? []
    if (isDomestic) return mergeLiveBars(history.bars.value, series?.bars ?? [], period, market, instrument)
    // The minutes are folded into the period bars first, and the last tick is then applied on top
    // of that result.
    const aggregated = aggregatePeriodBars(history.bars.value, series, market, period, history.periodDays.value)
    const tick = minutes.lastTick.value
    return tick ? applyTickToPeriodBar(aggregated, tick, market, period, series?.bars) : aggregated
  })

  const snapshot = computed(() => {
    const [series, quote, closeQuote] = [minutes.series.value, live.quote.value, live.closeQuote.value]
    if (!isDomestic) return deriveOverseasSnapshot(details.snapshot.value, series, quote)
    // The close quote wins only when it is strictly newer; at equal timestamps the live quote
    // stays. A missing live quote counts as time 0.
    const latest = closeQuote && closeQuote.timestamp > (quote?.timestamp ?? 0) ? closeQuote : quote
    return mergeDomesticSnapshot(
      details.snapshot.value,
      latest,
      series?.bars ?? [],
      series?.trading_date,
      baseline.value,
      market,
      instrument.trading_hours,
    )
  })

  live.connectLiveFeed()
  void live.refreshCloseQuote()
  void readBars()
  details.read()

  const timer = setInterval(() => {
    refresh()
    void live.refreshCloseQuote()
  }, REFRESH_INTERVAL_MS)

  useEventListener(document, 'visibilitychange', () => {
    // A hidden page drops the feed. On return it reconnects and refreshes at once instead of
    // waiting up to ten seconds for the timer.
    if (document.hidden) return live.disconnect()
    live.connectLiveFeed()
    refresh()
  })

  onScopeDispose(() => {
    // Aborting also makes isFollowingMarket false, so a refresh that is still triggered later
    // reads nothing.
    controller.abort()
    clearInterval(timer)
  })

  return { bars, snapshot, baseline, loading, error, retry, minutes, history, details, live }
}

export type MarketLoad = ReturnType<typeof loadMarketData>
