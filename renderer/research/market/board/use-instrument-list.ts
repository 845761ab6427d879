import { shallowReactive, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { marketApiFor } from '../api/market-api'
import type { InstrumentPage, MarketInstrument, MarketKind } from '../api/records'
import type { InitialChoice } from './initial-choice'

const PAGE_SIZE = 50
const SEARCH_DELAY_MS = 200

/** An entry keeps its first position and takes its latest data. */
const uniqueBySymbol = (items: MarketInstrument[]) => [...new Map(items.map((item) => [item.symbol, item])).values()]

/** The market, the search, the paged list and the instrument selected from it. */
export function useInstrumentList(initial: InitialChoice, isListShown: () => boolean) {
  const { t } = useI18n()
  const list = shallowReactive({
    market: initial.market,
    query: initial.symbol,
    selected: initial.instrument,
    total: undefined as number | undefined,
    hasMore: false,
    reads: useResearchList<MarketInstrument[]>([], (error) =>
      resolveErrorMessage(error, t('标的列表读取失败。', '標的列表讀取失敗。', 'Could not load the instrument list.')),
    ),
    /** The read of one instrument's own record. */
    lookup: useResearchList(undefined, (error) =>
      resolveErrorMessage(
        error,
        t('指定标的资料读取失败。', '指定標的資料讀取失敗。', 'Could not load the requested instrument.'),
      ),
    ),
    selectMarket,
    select(instrument: MarketInstrument | undefined) {
      isChosen = true
      select(instrument)
    },
    search(text: string) {
      pendingSymbol = ''
      list.query = text
    },
    loadMore: () => void (list.hasMore && !list.reads.loading && loadInstruments(true)),
    renew,
  })
  /** A symbol to select as soon as it turns up. */
  let pendingSymbol = initial.symbol
  /** The user has chosen an instrument since the search began. */
  let isChosen = false
  let nextOffset = 0

  function select(instrument: MarketInstrument | undefined): void {
    pendingSymbol = ''
    list.selected = instrument
  }

  function selectMarket(market: MarketKind): void {
    if (market === list.market) return
    select(undefined)
    // The old market's instruments must not be selectable under the new one.
    Object.assign(list, { market, query: '', total: undefined })
    list.reads.clear()
  }

  function lookUpPendingSymbol(): void {
    const [market, symbol] = [list.market, pendingSymbol]
    void list.lookup.load(
      (signal) => marketApiFor(market).context(market, symbol, signal),
      (context) => {
        const found = context.symbol || symbol
        if (pendingSymbol)
          select({ ...context, symbol: found, name: context.name || found, exchange: context.exchange ?? '' })
      },
    )
  }

  /** False when the selected instrument is not among these. */
  function renewSelected(items: MarketInstrument[]): boolean {
    const latest = items.find(({ symbol }) => symbol === list.selected?.symbol)
    if (latest) list.selected = latest
    return !!latest
  }

  /** What the user looks at stays, unless a search has found something else. */
  function chooseSelection(items: MarketInstrument[]): void {
    const match = items.find(({ symbol }) => symbol === pendingSymbol)
    if (match) return select(match)
    if (renewSelected(items)) return
    if (pendingSymbol && !list.selected) return lookUpPendingSymbol()
    const isFoundAnew = list.query && !pendingSymbol && !isChosen && isListShown()
    if ((!list.selected || isFoundAnew) && items.length) list.selected = items[0]
  }

  function takePage(page: InstrumentPage, listed: MarketInstrument[] = []): MarketInstrument[] {
    const instruments = uniqueBySymbol([...listed, ...page.items])
    Object.assign(list, { hasMore: !!page.has_more, total: page.total })
    nextOffset = page.next_offset || instruments.length
    return instruments
  }

  function loadInstruments(isFurtherPage = false): void {
    const { market, query } = list
    const offset = isFurtherPage ? nextOffset : 0
    void list.reads.load(
      (signal) => marketApiFor(market).instruments(market, query, offset, PAGE_SIZE, signal),
      (page) => {
        if (isFurtherPage) return takePage(page, list.reads.data)
        const instruments = takePage(page)
        chooseSelection(instruments)
        return instruments
      },
    )
  }

  /** As many as are listed, page by page. */
  async function readListed(signal: AbortSignal): Promise<InstrumentPage> {
    const { market, query, reads } = list
    const items: MarketInstrument[] = []
    for (let offset = 0; ;) {
      const page = await marketApiFor(market).instruments(market, query, offset, PAGE_SIZE, signal)
      items.push(...page.items)
      offset = page.next_offset || items.length
      if (!page.has_more || !page.items.length || items.length >= reads.data.length) return { ...page, items }
    }
  }

  /** Reads all records on hand again, as another contract may now stand behind a future. */
  function renew(): void {
    const { market, selected, reads, lookup } = list
    if (!reads.loading) void reads.refresh(readListed, (page) => takePage(page))
    // It may come from an earlier search.
    if (!selected) return
    void lookup.load(
      (signal) => marketApiFor(market).instruments(market, selected.symbol, 0, PAGE_SIZE, signal),
      ({ items }) => void renewSelected(items),
    )
  }

  watch(
    [() => list.market, () => list.query],
    ([, query], _previous, onCleanup) => {
      list.reads.announce()
      list.lookup.clear()
      list.hasMore = false
      isChosen = false
      const timer = setTimeout(loadInstruments, query ? SEARCH_DELAY_MS : 0)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )

  return list
}

export type InstrumentList = ReturnType<typeof useInstrumentList>
