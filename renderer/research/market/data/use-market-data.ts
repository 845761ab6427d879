/*
 * Turns the chosen market, instrument, period and end date into one load and exposes its state as
 * computed refs. A watcher on a string key builds each load in an effect scope of its own and
 * stops that scope when the key changes or the owner is disposed. Since the refs read through the
 * current load, they switch together, and they fall back to defaults while no instrument is
 * chosen. A clock that moves every second lets a quote turn stale without any new data.
 */
import { computed, effectScope, onScopeDispose, ref, shallowRef, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { marketNow } from '../api/market-clock'
import {
  isDomesticMarket,
  type MarketBar,
  type MarketInstrument,
  type MarketKind,
  type MarketPeriod,
} from '../api/records'
import { hasBookPrice } from '../feeds/quote'
import { loadMarketData, type MarketLoad } from './load-market-data'

/**
 * The limits differ by market: a quote 16 s old is stale on a domestic market but not overseas,
 * where it may be up to 120 s old.
 */
const DOMESTIC_STALE_MS = 15_000
const OVERSEAS_STALE_MS = 120_000
/**
 * A quote may be dated slightly ahead of the clock: 4 s ahead is accepted, 6 s ahead counts as
 * stale.
 */
const CLOCK_TOLERANCE_MS = 5000

/** The data behind the market board. Every change of the selection replaces the load as a whole. */
export function useMarketData(
  market: MaybeRefOrGetter<MarketKind>,
  instrument: MaybeRefOrGetter<MarketInstrument | undefined>,
  period: MaybeRefOrGetter<MarketPeriod>,
  endDate?: MaybeRefOrGetter<string | undefined>,
) {
  const load = shallowRef<MarketLoad>()
  const now = ref(marketNow())
  // Without this ref changing, `stale` would be computed again only on a new quote, and a silent
  // feed would go on looking fresh.
  const clock = setInterval(() => (now.value = marketNow()), 1000)
  onScopeDispose(() => clearInterval(clock))

  // An empty end date becomes undefined, so both ways of saying "none" give the same key.
  const choice = () => ({ market: toValue(market), period: toValue(period), endDate: toValue(endDate) || undefined })

  // Holds only what identifies the instrument, so a changed name does not reload. A string is
  // compared by value, whereas a new object would count as a change each time.
  function loadKey(): string {
    const { symbol, dominant_id, trading_code } = toValue(instrument) ?? {}
    return JSON.stringify([choice(), symbol, dominant_id, trading_code])
  }

  watch(
    loadKey,
    (_key, _previous, onCleanup) => {
      const selected = toValue(instrument)
      // Detached from the caller's scope, so the load ends only through the cleanup below. That
      // runs before the next load is built and when the watcher itself stops.
      const scope = effectScope(true)
      load.value = selected && scope.run(() => loadMarketData({ ...choice(), instrument: selected }))
      onCleanup(() => scope.stop())
    },
    { immediate: true },
  )

  const quote = computed(() => load.value?.live.quote.value)
  const closeQuote = computed(() => load.value?.live.closeQuote.value)

  const stale = computed(() => {
    if (!quote.value) return true
    const age = now.value - quote.value.timestamp
    return (
      age < -CLOCK_TOLERANCE_MS || age > (isDomesticMarket(toValue(market)) ? DOMESTIC_STALE_MS : OVERSEAS_STALE_MS)
    )
  })

  return {
    bars: computed(() => load.value?.bars.value ?? []),
    hasMore: computed(() => load.value?.history.hasMore.value ?? false),
    nextBefore: computed(() => load.value?.history.nextBefore.value),
    intraday: computed(() => load.value?.minutes.series.value),
    baseline: computed(() => load.value?.baseline.value ?? null),
    loading: computed(() => load.value?.loading.value ?? false),
    error: computed(() => load.value?.error.value ?? ''),
    snapshot: computed(() => load.value?.snapshot.value),
    snapshotError: computed(() => load.value?.details.snapshotError.value ?? ''),
    context: computed(() => load.value?.details.context.value),
    contextError: computed(() => load.value?.details.contextError.value ?? ''),
    contextLoading: computed(() => load.value?.details.contextLoading.value ?? false),
    fundamentals: computed(() => load.value?.details.fundamentals.value),
    quote,
    closeQuote,
    book: computed(() => (quote.value && hasBookPrice(quote.value) ? quote.value : closeQuote.value)),
    quoteError: computed(() => load.value?.live.quoteError.value ?? false),
    liveState: computed(() => load.value?.live.state.value ?? 'connecting'),
    stale,
    now,
    retryBars: () => void load.value?.retry(),
    retrySnapshot: () => void load.value?.details.retrySnapshot(),
    retryQuote: () => load.value?.live.retry(),
    retryContext: () => void load.value?.details.retryContext(),
    history: (older: MarketBar[], hasMore: boolean, nextBefore?: number) =>
      load.value?.history.addHistory(older, hasMore, nextBefore),
  }
}
