/*
 * Holds the bars of one selection and merges every response into them by timestamp. A domestic
 * refresh asks for updates since the last bar; an overseas one reads the newest page again and
 * fills any gap behind it. Older pages come in through `addHistory`, which also moves the history
 * cursor.
 */
import { ref, shallowRef } from 'vue'
import { steadyNow } from '@/renderer/utils/steady-now'
import { marketApiFor } from '../api/market-api'
import { isDomesticMarket, type KlinePage, type MarketBar } from '../api/records'
import { mergeBarsByTimestamp } from '../bars/bar-lists'
import { isMinutePeriod } from '../bars/overseas-bars'
import type { MarketSelection } from './selection'

const FIRST_PAGE_BARS = 160
const GAP_PAGE_BARS = 400
/**
 * Bounds one refresh even if the service keeps reporting more.
 */
const MAX_UPDATE_PAGES = 10
const FULL_READ_INTERVAL_MS = 30_000

/** The service's bars of the selected period, ascending, with the cursor into their history. */
export function usePeriodBars({ market, instrument: { symbol }, period, endDate, signal }: MarketSelection) {
  const api = marketApiFor(market)
  const bars = shallowRef<MarketBar[]>([])
  const periodDays = shallowRef<MarketBar[]>()
  const hasMore = ref(false)
  const nextBefore = ref<number>()
  // Starts at creation because `readLatest` does not set it when called directly for the first
  // load.
  let lastFullRead = steadyNow()

  /** After a long pause the newest bars begin behind those on hand: reads back until they meet. */
  async function readGap(newest: KlinePage): Promise<MarketBar[]> {
    // With nothing on hand no bar can be later than Infinity, so a first read fetches no gap
    // pages.
    const lastHeld = bars.value.at(-1)?.timestamp ?? Infinity
    let [found, page, cursor] = [newest.bars, newest, Infinity]
    // Ends on overlap, on the last page, or when the cursor no longer moves back. An empty page
    // ends it as well, since comparing undefined with a number is false.
    while (found[0]?.timestamp > lastHeld && page.has_more && page.next_before && page.next_before < cursor) {
      cursor = page.next_before
      page = await api.klines(market, symbol, period, GAP_PAGE_BARS, cursor, signal)
      found = mergeBarsByTimestamp(page.bars, found)
    }
    return found
  }

  async function readLatest(): Promise<void> {
    const page = await api.klines(market, symbol, period, FIRST_PAGE_BARS, undefined, signal, endDate)
    // The gap is filled before the bars are assigned, so a failed gap page leaves them as they
    // were and no hole is shown.
    bars.value = mergeBarsByTimestamp(bars.value, await readGap(page))
    periodDays.value = Array.isArray(page.period_days) ? page.period_days : undefined
    hasMore.value ||= !!page.has_more
    // A cursor already held stays, because that of the newest page would lead back over history
    // already read.
    nextBefore.value ??= page.next_before ?? undefined
  }

  async function readUpdates(since: number): Promise<void> {
    for (let count = 0; count < MAX_UPDATE_PAGES; count++) {
      const page = await api.updates(market, symbol, period, since, signal)
      bars.value = mergeBarsByTimestamp(bars.value, page.bars)
      // A cursor that does not advance would request the same page again.
      if (!page.has_more || !page.next_since || page.next_since <= since) return
      since = page.next_since
    }
  }

  async function refresh(): Promise<void> {
    const last = bars.value.at(-1)
    if (last && isDomesticMarket(market)) return readUpdates(last.timestamp)
    // Without bars the read is always due: skipping it would clear the error of a failed first read.
    if (last && !isMinutePeriod(period) && steadyNow() - lastFullRead < FULL_READ_INTERVAL_MS) return
    await readLatest()
    // Set only after success, so a failed read is due again at the next refresh.
    lastFullRead = steadyNow()
  }

  function addHistory(older: MarketBar[], more: boolean, cursor?: number): void {
    bars.value = mergeBarsByTimestamp(older, bars.value)
    hasMore.value = more
    nextBefore.value = cursor
  }

  return { bars, periodDays, hasMore, nextBefore, readLatest, refresh, addHistory }
}
