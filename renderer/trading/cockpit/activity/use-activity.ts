import { ref, shallowRef, watch, type Ref } from 'vue'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { isHttpRequestError } from '@/renderer/shell/http'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { ActivityRows, PausedContract } from '@/renderer/trading/api/live-trading/activity-records'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import type { Positions } from '../positions/use-positions'
import type { ActivityView } from './use-activity-view'

const LOAD_FAILED = '加载记录失败'

type RecordRows = ActivityRows & { pausedContracts: PausedContract }
type RecordKind = keyof RecordRows

export const pageSizeOf = (kind: RecordKind) => (kind === 'logs' ? 20 : 10)

function saveTextFile(name: string, text: string): void {
  const href = URL.createObjectURL(new Blob([text], { type: 'text/plain;charset=utf-8' }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  URL.revokeObjectURL(href)
}

/** Loads the open list of the trading and log tabs. */
export function useActivity(unitId: Readonly<Ref<number | null>>, view: ActivityView, positions: Positions) {
  const shown = shallowRef<{ kind: RecordKind; rows: object[]; total: number; pageCount: number }>()
  const isLoading = ref(false)
  const isExporting = ref(false)
  /** Why the list is missing or out of date; shown in place, so that it is not taken for an empty one. */
  const failure = ref('')
  const latest = useLatest()

  function clear(): void {
    latest.abort()
    shown.value = undefined
    isLoading.value = false
    failure.value = ''
  }
  watch(unitId, clear, { flush: 'sync' })

  // The positions are also polled; once they have come, their failure is over.
  watch(positions.readCount, () => {
    if (view.kind.value === 'positions') failure.value = ''
  })

  function recordFilters() {
    const { category } = view.search
    return { ...view.activityFilters(), ...(view.kind.value === 'logs' && category !== 'ALL' && { category }) }
  }

  async function readRecords(id: number, kind: RecordKind, signal: AbortSignal): Promise<boolean> {
    const [page, size] = [view.pages.records, pageSizeOf(kind)]
    const response =
      kind === 'pausedContracts'
        ? await liveTradingApi.getPausedContracts(id, page, size, view.keyword.value, { signal })
        : await liveTradingApi.getActivity(id, kind, page, size, recordFilters(), { signal })
    signal.throwIfAborted()
    const { items, total, totalPages } = assertEnvelopeOk(response, LOAD_FAILED).data!
    const pageCount = totalPages ?? Math.ceil(total / size)
    // Resuming the only contract of the last page leaves that page empty.
    if (!items.length && page > Math.max(1, pageCount)) {
      view.pages.records = Math.max(1, pageCount)
      return readRecords(id, kind, signal)
    }
    shown.value = { kind, rows: items, total, pageCount }
    return true
  }

  async function readPositions(withComparison: boolean): Promise<boolean> {
    if (withComparison) positions.clearComparison()
    return !!(await positions.loadPositions(false, withComparison))
  }

  /** Resolves to false when it failed. */
  async function loadActivity(): Promise<boolean> {
    const [id, kind] = [unitId.value, view.kind.value]
    if (id === null) return true
    isLoading.value = true
    try {
      const isRead = await latest((signal) =>
        kind === 'positions' || kind === 'comparison'
          ? readPositions(kind === 'comparison')
          : readRecords(id, kind, signal),
      )
      if (isRead === undefined) return true
      failure.value = isRead ? '' : '加载持仓失败'
    } catch (error) {
      failure.value = describeRequestError(error, LOAD_FAILED)
      if (!isHttpRequestError(error)) toast.error(failure.value)
    }
    isLoading.value = false
    return !failure.value
  }

  function pageOf<Kind extends RecordKind>(kind: Kind) {
    const { rows = [], total = 0, pageCount = 0 } = shown.value?.kind === kind ? shown.value : {}
    return { rows: rows as RecordRows[Kind][], total, pageCount }
  }

  async function exportUnitLogs(): Promise<void> {
    const id = unitId.value
    if (id === null || isExporting.value) return
    isExporting.value = true
    try {
      const body = await liveTradingApi.downloadLogs(id, recordFilters())
      const text = typeof body === 'string' ? body : assertEnvelopeOk(body, '下载日志失败').data
      if (typeof text === 'string' && text) saveTextFile(`live-trading-${id}-logs.txt`, text)
      else toast.warning('暂无可下载日志')
    } catch (error) {
      reportFailure(error, '下载日志失败')
    } finally {
      isExporting.value = false
    }
  }

  return {
    isLoading,
    isExporting,
    failure,
    pageOf,
    clear,
    loadActivity,
    exportUnitLogs,
    runSearch(): void {
      view.resetPages()
      void loadActivity()
    },
    turnTo(list: 'comparison' | 'records', page: number): void {
      view.pages[list] = page
      void loadActivity()
    },
  }
}
