import { onScopeDispose, shallowReactive, watch } from 'vue'
import { resolveErrorMessage } from '../../foundation/errors/resolve'
import { useI18n } from '../../foundation/i18n'
import { marketApiFor } from '../api/market-api'
import type { MarketInstrument, MarketKind } from '../api/records'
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
    instruments: [] as MarketInstrument[],
    total: undefined as number | undefined,
    hasMore: false,
    instrumentsLoading: true,
    instrumentsError: '',
    selectMarket,
    select,
    search: (text: string) => void (list.query = text),
    reload: () => void loadInstruments(),
    loadMore: () => void (list.hasMore && !list.instrumentsLoading && loadInstruments(true)),
  })
  /** A symbol to select as soon as it turns up. */
  let pendingSymbol = initial.symbol
  let nextOffset = 0
  /** Covers one search: its first page, its further pages and its symbol lookup. */
  let search = new AbortController()

  function select(instrument: MarketInstrument | undefined): void {
    pendingSymbol = ''
    list.selected = instrument
  }

  function selectMarket(market: MarketKind): void {
    if (market === list.market) return
    select(undefined)
    // The old market's instruments must not be selectable under the new one.
    Object.assign(list, { market, query: '', instruments: [], total: undefined })
  }

  async function lookUpPendingSymbol(signal: AbortSignal): Promise<void> {
    const symbol = pendingSymbol
    try {
      const context = await marketApiFor(list.market).context(list.market, symbol, signal)
      if (signal.aborted || !pendingSymbol) return
      const found = context.symbol || symbol
      select({ ...context, symbol: found, name: context.name || found, exchange: context.exchange ?? '' })
    } catch (error) {
      if (signal.aborted) return
      const fallback = t('指定标的资料读取失败。', '指定標的資料讀取失敗。', 'Could not load the requested instrument.')
      list.instrumentsError = resolveErrorMessage(error, fallback)
    }
  }

  function chooseSelection(items: MarketInstrument[], signal: AbortSignal): void {
    const match = items.find(({ symbol }) => symbol === pendingSymbol)
    const isListed = items.some(({ symbol }) => symbol === list.selected?.symbol)
    if (!list.selected || (isListShown() && !isListed))
      list.selected = match ?? (pendingSymbol ? undefined : items.at(0))
    if (match) pendingSymbol = ''
    else if (pendingSymbol && !list.selected) void lookUpPendingSymbol(signal)
  }

  async function loadInstruments(isFurtherPage = false): Promise<void> {
    if (!isFurtherPage) {
      search.abort()
      search = new AbortController()
    }
    const { signal } = search
    Object.assign(list, { instrumentsLoading: true, instrumentsError: '' })
    try {
      const page = await marketApiFor(list.market).instruments(
        list.market,
        list.query,
        isFurtherPage ? nextOffset : 0,
        PAGE_SIZE,
        signal,
      )
      if (signal.aborted) return
      const instruments = uniqueBySymbol(isFurtherPage ? [...list.instruments, ...page.items] : page.items)
      Object.assign(list, { instruments, hasMore: !!page.has_more, total: page.total })
      nextOffset = page.next_offset || instruments.length
      if (!isFurtherPage) chooseSelection(instruments, signal)
    } catch (error) {
      if (signal.aborted) return
      const fallback = t('标的列表读取失败。', '標的列表讀取失敗。', 'Could not load the instrument list.')
      list.instrumentsError = resolveErrorMessage(error, fallback)
    }
    list.instrumentsLoading = false
  }

  watch(
    [() => list.market, () => list.query],
    ([, query], _previous, onCleanup) => {
      // From now on a page of the previous search would be stale.
      search.abort()
      Object.assign(list, { instrumentsLoading: true, hasMore: false })
      const timer = setTimeout(list.reload, query ? SEARCH_DELAY_MS : 0)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  onScopeDispose(() => search.abort())

  return list
}

export type InstrumentList = ReturnType<typeof useInstrumentList>
