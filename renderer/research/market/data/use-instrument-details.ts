import { ref, shallowRef } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { marketApiFor } from '../api/market-api'
import { isDomesticMarket, type MarketContext, type MarketFundamentals, type MarketSnapshot } from '../api/records'
import { readErrorText, type MarketSelection } from './selection'

/** The snapshot, the context and the fundamentals, each read and failing on its own. */
export function useInstrumentDetails({ market, instrument: { symbol }, signal }: MarketSelection) {
  const api = marketApiFor(market)
  const snapshot = shallowRef<MarketSnapshot>()
  const snapshotError = ref('')
  const context = shallowRef<MarketContext>()
  const contextError = ref('')
  const contextLoading = ref(false)
  const fundamentals = shallowRef<MarketFundamentals>()
  const latestContext = useLatest()
  let snapshotRead: Promise<void> | undefined

  async function loadSnapshot(): Promise<void> {
    try {
      snapshot.value = await api.snapshot(market, symbol, signal)
      snapshotError.value = ''
    } catch (error) {
      snapshotError.value = readErrorText(error)
    }
  }

  /** One at a time: slow reads would fill the queue of the market's requests, and an older one could end last. */
  function readSnapshot(): Promise<void> {
    snapshotRead ??= loadSnapshot().finally(() => (snapshotRead = undefined))
    return snapshotRead
  }

  async function readContext(): Promise<void> {
    contextLoading.value = true
    contextError.value = ''
    try {
      const response = await latestContext((contextSignal) => api.context(market, symbol, contextSignal))
      if (!response) return
      context.value = response
    } catch (error) {
      contextError.value = readErrorText(error)
    }
    contextLoading.value = false
  }

  async function readFundamentals(): Promise<void> {
    if (isDomesticMarket(market)) return
    // They are an extra: without them the valuation tab stays empty.
    fundamentals.value = await api.fundamentals(market, symbol, signal).catch(() => undefined)
  }

  function retrySnapshot(): Promise<void> {
    snapshotError.value = ''
    return readSnapshot()
  }

  function retryContext(): void {
    void readContext()
    if (!fundamentals.value) void readFundamentals()
  }

  function read(): void {
    void readSnapshot()
    retryContext()
  }

  return {
    snapshot,
    snapshotError,
    context,
    contextError,
    contextLoading,
    fundamentals,
    read,
    readSnapshot,
    retrySnapshot,
    retryContext,
  }
}
