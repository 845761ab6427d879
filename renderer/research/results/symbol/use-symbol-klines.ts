/*
 * Keeps the bars and the paged trades of one symbol in step with the run, share token and symbol
 * it is given. Two independent loads run side by side, each with its own loading flag, error and
 * guard against overtaken responses. Watchers start both at setup and again on changes: the bars
 * follow the subject and the period, the trades follow the subject and the page. Responses are
 * checked against what was asked before they are shown.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import type {
  BacktestResultPage,
  SymbolBars,
  TradeMarker,
} from '@/renderer/research/foundation/records/backtest-results'
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { useLatest } from '@/renderer/utils/use-latest'
import { backtestSettingsOf } from '../parameters/market-tables'
import { asRecord, asRecordList, errorText } from '../records/readers'
import { pageRows, SYMBOL_TRADES_PAGE_SIZE } from '../records/rows'

/** YYYY-MM-DD, or empty when the run has no usable date. */
function backtestPeriodDate(run: RunBase | null | undefined, key: 'period_start' | 'period_end'): string {
  const value = backtestSettingsOf(run)[key]
  // A compact date gains its dashes, so `20240102` becomes `2024-01-02`; a date that already has
  // them passes through unchanged.
  const date = typeof value === 'string' ? value.trim().replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3') : ''
  return /^\d{4}-\d{2}-\d{2}$/.test(date) ? date : ''
}

/** Loads one symbol's daily bars and, page by page, its trades in a backtest. A share token replaces the run id. */
export function useSymbolKlines(
  runId: () => string,
  symbol: () => string,
  run: () => RunBase | null | undefined = () => undefined,
  shareToken: () => string | undefined = () => undefined,
) {
  // Either a run id or a share token will do, but a symbol is always needed.
  const canRead = () => !!(runId() || shareToken()) && !!symbol()
  const start = computed(() => backtestPeriodDate(run(), 'period_start'))
  const end = computed(() => backtestPeriodDate(run(), 'period_end'))

  const bars = shallowRef<SymbolBars>()
  const chartLoading = ref(false)
  const chartError = ref('')
  const periodUnavailable = ref(false)
  const latestBars = useLatest()

  async function loadKlines(): Promise<void> {
    // Ends the earlier read even when no new one follows, so it cannot fill in bars for a subject
    // that is gone.
    latestBars.abort()
    bars.value = undefined
    chartError.value = ''
    // The period is judged only when a run was given. Without one the read goes ahead, and the
    // server's error code can still report the period as unavailable.
    periodUnavailable.value = !!run() && (!start.value || !end.value)
    chartLoading.value = canRead() && !periodUnavailable.value
    if (!chartLoading.value) return
    const token = shareToken()
    try {
      const response = await latestBars((signal) =>
        token
          ? strategiesApi.publicShareSymbolKlines(token, symbol(), signal)
          : strategiesApi.symbolKlines(runId(), symbol(), signal),
      )
      // No response means this read was overtaken. It returns without touching the loading flag,
      // which now belongs to the later call.
      if (!response) return
      if (response.symbol !== symbol()) throw new Error('返回的行情标的不一致。')
      bars.value = response
    } catch (failure) {
      // The code may sit in the error's payload or on the error itself. An unavailable period is a
      // state of its own and leaves `chartError` empty.
      periodUnavailable.value =
        errorCodeOf(asRecord(failure).payload ?? failure) === 'STRATEGY_BACKTEST_PERIOD_UNAVAILABLE'
      if (!periodUnavailable.value) chartError.value = errorText(failure)
    }
    chartLoading.value = false
  }

  const page = ref(0)
  const trades = shallowRef<unknown[]>([])
  const markers = shallowRef<TradeMarker[]>([])
  const total = ref<number>()
  const hasMore = ref(false)
  const partial = ref(false)
  const tradesLoading = ref(false)
  const tradesError = ref('')
  const latestTrades = useLatest()

  function showTrades(response: BacktestResultPage) {
    trades.value = pageRows(response) ?? []
    total.value = Number.isFinite(response.total) ? response.total : undefined
    hasMore.value = !!response.has_more
    partial.value = !!response.partial
    // Markers are replaced only by a response that brings a list, so a page without one keeps
    // those already on the chart.
    if (Array.isArray(response.trade_markers)) markers.value = asRecordList(response.trade_markers)
  }

  async function loadTrades(): Promise<void> {
    latestTrades.abort()
    // Rows are cleared for each read, while markers and total stay, so paging does not disturb the
    // chart or the page count.
    trades.value = []
    tradesError.value = ''
    tradesLoading.value = canRead()
    if (!tradesLoading.value) return
    const token = shareToken()
    // Kept in a constant because the response must be compared with the offset requested, even if
    // the page has changed since.
    const offset = page.value * SYMBOL_TRADES_PAGE_SIZE
    try {
      const response = await latestTrades((signal) =>
        token
          ? strategiesApi.publicShareSymbolTrades(token, symbol(), offset, SYMBOL_TRADES_PAGE_SIZE, signal)
          : strategiesApi.runResult(runId(), 'trades', offset, SYMBOL_TRADES_PAGE_SIZE, { symbol: symbol(), signal }),
      )
      if (!response) return
      // A public response names neither its run nor its section.
      const isOwnPage = !!token || (response.run_id === runId() && response.field === 'trades')
      // The offset is checked for shared results too, as it is the one sign that the rows belong
      // to the requested page.
      if (!isOwnPage || response.offset !== offset) throw new Error('标的成交明细分页归属不一致。')
      showTrades(response)
    } catch (failure) {
      tradesError.value = errorText(failure)
    }
    tradesLoading.value = false
  }

  const subject = [runId, shareToken, symbol]
  // Synchronous, so that a change of symbol causes one read, of the first page.
  watch(
    subject,
    () => {
      page.value = 0
      // An empty response clears the rows, total and flags, and its explicit empty list also
      // clears the former symbol's markers.
      showTrades({ trade_markers: [] })
    },
    { flush: 'sync' },
  )
  watch([...subject, start, end], loadKlines, { immediate: true })
  // Runs after the synchronous reset above, so a new subject and its page 0 arrive together as one
  // change.
  watch([...subject, page], loadTrades, { immediate: true })

  // With a total of 45 and pages of 20, pages 0 and 1 have a next page and page 2 does not, as 60
  // exceeds 45. Without a total, the server's `has_more` decides.
  const canNext = computed(() =>
    total.value === undefined ? hasMore.value : (page.value + 1) * SYMBOL_TRADES_PAGE_SIZE < total.value,
  )

  return {
    start,
    end,
    bars,
    chartLoading,
    chartError,
    periodUnavailable,
    loadKlines,
    page,
    trades,
    markers,
    total,
    hasMore,
    partial,
    canNext,
    tradesLoading,
    tradesError,
    loadTrades,
  }
}
