import { readonly, ref, shallowReactive, shallowReadonly, watch, type Ref } from 'vue'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { isHttpRequestError, type RequestOptions } from '@/renderer/shell/http'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { ActivityRows, PausedContract } from '@/renderer/trading/api/live-trading/activity-records'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { toast } from '@/renderer/ui/overlays/toast'
import { downloadInBrowser } from '@/renderer/utils/browser-download'
import { useListState } from '@/renderer/utils/use-list-state'
import type { Positions } from '../positions/use-positions'
import type { ActivityKind, ActivityView } from './use-activity-view'

const LOAD_FAILED = '加载记录失败'

type RecordRows = ActivityRows & { pausedContracts: PausedContract }
type RecordKind = keyof RecordRows
type RecordPage = { kind: RecordKind; keyword: string; page: number; rows: object[]; total: number; pageCount: number }

export const pageSizeOf = (kind: RecordKind) => (kind === 'logs' ? 20 : 10)

/** Loads the open list of the trading and log tabs. */
export function useActivity(unitId: Readonly<Ref<number | null>>, view: ActivityView, positions: Positions) {
  const reads = useListState<RecordPage | undefined>(undefined, (error) => describeRequestError(error, LOAD_FAILED))
  const isExporting = ref(false)
  /** They keep their places until the list is read again: the next press is aimed at the row below. */
  const resumed = shallowReactive(new WeakSet<PausedContract>())
  watch(unitId, reads.clear, { flush: 'sync' })

  // The positions are also polled; once they have come, their failure is over.
  watch(positions.shownRead, () => {
    if (view.kind.value === 'positions') reads.show(reads.data)
  })

  function recordFilters() {
    const { category } = view.search
    return { ...view.activityFilters(), ...(view.kind.value === 'logs' && category !== 'ALL' && { category }) }
  }

  async function readRecords(
    id: number,
    kind: RecordKind,
    page: number,
    signal: AbortSignal,
    limit?: RequestOptions,
  ): Promise<RecordPage> {
    const options = { signal, ...limit }
    const size = pageSizeOf(kind)
    const keyword = view.keyword.value
    const response =
      kind === 'pausedContracts'
        ? await liveTradingApi.getPausedContracts(id, page, size, keyword, options)
        : await liveTradingApi.getActivity(id, kind, page, size, recordFilters(), options)
    signal.throwIfAborted()
    const { items, total, totalPages } = assertEnvelopeOk(response, LOAD_FAILED).data!
    const pageCount = totalPages ?? Math.ceil(total / size)
    // Resuming the only contract of the last page leaves that page empty.
    const lastPage = Math.max(1, pageCount)
    if (!items.length && page > lastPage) return readRecords(id, kind, lastPage, signal, limit)
    return { kind, keyword, page, rows: items, total, pageCount }
  }

  function withItsNumber(records: RecordPage): RecordPage {
    view.turnTo('records', records.page)
    return records
  }

  /** The positions are kept apart, because they are also polled: a read of them leaves the records as they are. */
  async function readList(
    id: number,
    kind: ActivityKind,
    page: number,
    signal: AbortSignal,
  ): Promise<RecordPage | undefined> {
    if (kind !== 'positions' && kind !== 'comparison') return readRecords(id, kind, page, signal)
    const withComparison = kind === 'comparison'
    if (withComparison) positions.clearLines()
    await positions.loadPositions(false, withComparison)
    return undefined
  }

  /** Call when the open list becomes another one. */
  function clear(): void {
    reads.clear()
    if (view.kind.value === 'comparison') positions.clearComparison()
  }

  /** Resolves to false when it failed. */
  async function loadActivity(): Promise<boolean> {
    const id = unitId.value
    const kind = view.kind.value
    if (id === null) return true
    const page = view.pages.records
    const outcome = await reads.load(
      (signal) => readList(id, kind, page, signal),
      (records) => (records ? withItsNumber(records) : reads.data),
    )
    if (outcome === 'failed' && !isHttpRequestError(reads.error)) toast.error(reads.failure)
    return outcome !== 'failed'
  }

  /**
   * The rows of most lists have commands, or are read like a text: they must not move. Orders, trades and signals follow what
   * the strategy does, but not on a later page or in a search. A paused contract that is being closed can be resumed only
   * afterwards, so its list is read again as it is.
   */
  function isFollowed(kind: ActivityKind): kind is RecordKind {
    if (kind === 'pausedContracts') {
      const isClosing = pageOf(kind).rows.some(({ manualCloseInProgress }) => manualCloseInProgress === true)
      return isClosing && reads.data?.keyword === view.keyword.value
    }
    if (kind !== 'orders' && kind !== 'trades' && kind !== 'signals') return false
    return view.pages.records === 1 && !Object.values(recordFilters()).some(Boolean)
  }

  async function pollRecords(): Promise<void> {
    const id = unitId.value
    const kind = view.kind.value
    if (id === null || view.tab.value !== 'trading' || !isFollowed(kind)) return
    await reads.refresh((signal) => readRecords(id, kind, view.pages.records, signal, POLL_LIMIT), withItsNumber)
  }

  /** Without a total until the list has been read. */
  function pageOf<Kind extends RecordKind>(kind: Kind) {
    const { rows = [], total, pageCount = 0 } = reads.data?.kind === kind ? reads.data : {}
    return { rows: rows as RecordRows[Kind][], total, pageCount }
  }

  async function exportUnitLogs(): Promise<void> {
    const id = unitId.value
    if (id === null || isExporting.value) return
    isExporting.value = true
    try {
      const body = await liveTradingApi.downloadLogs(id, recordFilters())
      const text = typeof body === 'string' ? body : assertEnvelopeOk(body, '下载日志失败').data
      if (typeof text !== 'string' || !text) return toast.warning('暂无可下载日志')
      downloadInBrowser(new Blob([text], { type: 'text/plain;charset=utf-8' }), `live-trading-${id}-logs.txt`)
    } catch (error) {
      reportFailure(error, '下载日志失败')
    } finally {
      isExporting.value = false
    }
  }

  return {
    reads: shallowReadonly(reads),
    isExporting: readonly(isExporting),
    pageOf,
    clear,
    loadActivity,
    pollRecords,
    exportUnitLogs,
    isResumed: (contract: PausedContract) => resumed.has(contract),
    /** False when the list has been read since. */
    markResumed(contract: PausedContract): boolean {
      const isListed = pageOf('pausedContracts').rows.includes(contract)
      if (isListed) resumed.add(contract)
      return isListed
    },
    runSearch(): void {
      view.resetPages()
      if (view.kind.value === 'comparison') clear()
      void loadActivity()
    },
    turnTo(list: 'comparison' | 'records', page: number): void {
      view.turnTo(list, page)
      void loadActivity().then((isLoaded) => {
        if (!isLoaded && list === 'records' && reads.data) withItsNumber(reads.data)
      })
    },
  }
}
