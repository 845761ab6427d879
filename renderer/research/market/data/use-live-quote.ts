/*
 * Keeps the live quote of one selection current and reports the state of its feed. Domestic ticks
 * go through the minute series first, and one refused there never reaches the quote; overseas
 * quotes are shown at once and then folded into the minutes. A domestic book starts from local
 * storage and is written back at most once per frame while ticks arrive. Nothing connects until
 * `connectLiveFeed` runs, and the feed closes with the surrounding Vue scope.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { isDomesticMarket } from '../api/records'
import { withLatestBook } from '../bars/domestic-series'
import { bookCacheKey, readCachedBook, writeCachedBook } from '../feeds/book-cache'
import { fetchCloseQuote } from '../feeds/close-quote'
import { openDomesticQuoteStream } from '../feeds/domestic-stream'
import { subscribeOverseasQuote } from '../feeds/overseas-feed'
import type { LiveFeedState, MarketQuote } from '../feeds/quote'
import { isFollowingMarket, type MarketSelection } from './selection'
import type { MinuteSeries } from './use-minute-series'

/** The feed and the quotes of one instrument. `catchUp` reads what a dropped connection has missed. */
export function useLiveQuote(selection: MarketSelection, minutes: MinuteSeries, catchUp: () => void) {
  const { market, instrument, signal } = selection
  const isDomestic = isDomesticMarket(market)
  // With an end date only history is wanted, so there is no key, and both the cache read and the
  // cache write are skipped.
  const cacheKey = isDomestic && !selection.endDate ? bookCacheKey(market, instrument) : undefined
  const quote = shallowRef(cacheKey ? readCachedBook(cacheKey, market) : undefined)
  const closeQuote = shallowRef<MarketQuote>()
  const quoteError = ref(false)
  const state = ref<LiveFeedState>('connecting')
  let closeFeed: (() => void) | undefined
  let cacheFrame: number | undefined
  let isReadingClose = false

  function cacheBook(): void {
    // `disconnect` calls this outside a frame, so a frame still pending is cancelled to avoid a
    // second write.
    if (cacheFrame !== undefined) cancelAnimationFrame(cacheFrame)
    cacheFrame = undefined
    if (cacheKey && quote.value) writeCachedBook(cacheKey, quote.value)
  }

  async function refreshCloseQuote(): Promise<void> {
    // A call during a running read is dropped, not queued.
    if (!isDomestic || isReadingClose || !isFollowingMarket(selection)) return
    isReadingClose = true
    try {
      closeQuote.value = await fetchCloseQuote(market, instrument, signal)
      quoteError.value = false
    } catch {
      // The order book shows a fixed message for every failure.
      quoteError.value = true
    } finally {
      isReadingClose = false
    }
  }

  function openDomesticFeed(): () => void {
    let connects = 0
    return openDomesticQuoteStream({
      market,
      instrument,
      onState: (next) => (state.value = next),
      onConnect() {
        // The first connect has missed nothing; from the second on there may be a gap to fill.
        if (++connects === 1) return
        catchUp()
        void refreshCloseQuote()
      },
      onQuote(tick) {
        if (!minutes.addDomesticTick(tick)) return
        quote.value = withLatestBook(tick, quote.value, closeQuote.value, market)
        // One pending frame serves all ticks that arrive before it, since `cacheBook` reads the
        // quote only when it runs.
        cacheFrame ??= requestAnimationFrame(cacheBook)
      },
    })
  }

  function openOverseasFeed(): () => void {
    const onQuote = (next: MarketQuote) => {
      quote.value = next
      minutes.addOverseasQuote(next)
    }
    return subscribeOverseasQuote(market, instrument.symbol, onQuote, (next) => {
      // Must come before the assignment: once `state` holds `next`, this condition could never be
      // true.
      if (state.value === 'disconnected' && next !== 'disconnected') catchUp()
      state.value = next
    })
  }

  function connectLiveFeed(): void {
    // Closing first lets a repeated call replace the feed instead of adding a second one.
    closeFeed?.()
    closeFeed = undefined
    if (isFollowingMarket(selection)) closeFeed = isDomestic ? openDomesticFeed() : openOverseasFeed()
  }

  function disconnect(): void {
    // Written at once, because a hidden page may not get another animation frame.
    cacheBook()
    closeFeed?.()
    closeFeed = undefined
    state.value = 'disconnected'
  }

  function retry(): void {
    connectLiveFeed()
    void refreshCloseQuote()
  }

  onScopeDispose(disconnect)
  return { quote, closeQuote, quoteError, state, connectLiveFeed, disconnect, refreshCloseQuote, retry }
}
