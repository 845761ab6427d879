import { onScopeDispose, readonly, ref, shallowReadonly, shallowRef, watch, type Ref } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type {
  ActivityFilters,
  PositionComparison,
  UnitPosition,
  UnitPositionsView,
} from '@/renderer/trading/api/live-trading/activity-records'
import type { LiveTradingQuote } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import type { ActivityView } from '../activity/use-activity-view'
import { revaluePositions } from '../overview/mark-to-market'
import { comparisonLineKey } from './comparison-rules'

export const POSITIONS_PAGE_SIZE = 10
const LOAD_FAILED = '加载持仓失败'

/** The size of a comparison that has not been read. */
const UNREAD: { total?: number; pageCount: number } = { pageCount: 1 }

const hasFilter = (filters: ActivityFilters) => Object.values(filters).some(Boolean)

/** The selected unit's positions and their comparison with its signals. One request reads both. */
export function usePositions(unitId: Readonly<Ref<number | null>>, view: ActivityView) {
  const rows = shallowRef<readonly UnitPosition[]>([])
  /** All positions as they were last read, whatever the rows are filtered by. */
  const all = shallowRef<readonly UnitPosition[]>()
  /** A search has left out some of them. */
  let isNarrowed = false
  const readCount = ref(0)
  const lines = shallowRef<readonly PositionComparison[]>([])
  const comparisonSize = shallowRef(UNREAD)
  /** The total as it was last read, so that the tabs keep their places while another comparison is read. */
  const comparisonCount = ref<number>()

  // Each half of a response goes stale on its own: a poll for the positions must not drop a comparison in flight.
  let positionsGeneration = 0
  let comparisonGeneration = 0
  let unitReads = new AbortController()

  watch(
    unitId,
    () => {
      unitReads.abort()
      unitReads = new AbortController()
      rows.value = []
      all.value = undefined
      clearComparison()
      comparisonCount.value = undefined
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => unitReads.abort())

  /** For another comparison than the one before. */
  function clearComparison(): void {
    lines.value = []
    comparisonSize.value = UNREAD
  }

  function showAll(positions: readonly UnitPosition[]): void {
    positionsGeneration++
    isNarrowed = false
    all.value = positions
    rows.value = positions
  }

  /** Rows that an earlier search left out must not look as if they were not held. */
  function widen(): void {
    if (isNarrowed && all.value) showAll(all.value)
  }
  // The list narrows while the user types.
  watch(view.keyword, widen, { flush: 'sync' })

  function showComparison(data: UnitPositionsView, wasLocating: boolean): void {
    const { comparisonItems, comparisonLocation: found, comparisonPagination: paging, summary } = data
    lines.value = comparisonItems
    if (wasLocating && view.location.pendingHistoryId) {
      view.finishLocating(found.found === true ? (found.recordId ?? '') : '')
    }
    const total = paging.total ?? summary.comparisonLineCount ?? comparisonItems.length
    const pageCount = Math.max(1, paging.totalPages ?? Math.ceil(total / POSITIONS_PAGE_SIZE))
    comparisonSize.value = { total, pageCount }
    comparisonCount.value = total
    view.turnTo('comparison', Math.min(pageCount, Math.max(1, paging.page ?? view.pages.comparison)))
  }

  /** Resolves to the positions read; to nothing when it was refused or the unit has changed. A failed request rejects. */
  async function loadPositions(silent = false, withComparison = view.kind.value === 'comparison') {
    const id = unitId.value
    const { signal } = unitReads
    if (id === null || signal.aborted) return undefined
    positionsGeneration++
    if (withComparison) comparisonGeneration++
    const ownPositions = positionsGeneration
    const ownComparison = comparisonGeneration
    const filters = { ...view.activityFilters(), ...(withComparison && view.locationFilters()) }
    const paging = { page: view.pages.comparison, pageSize: POSITIONS_PAGE_SIZE }
    const query = { ...filters, includeComparisonHistory: withComparison, ...paging }
    const limit = silent && !withComparison && POLL_LIMIT

    const response = await liveTradingApi.getPositions(id, query, { signal, ...limit }).catch((error: unknown) => {
      if (!signal.aborted) throw error
    })
    if (signal.aborted || response === undefined) return undefined
    let data: UnitPositionsView
    try {
      data = assertEnvelopeOk(response, LOAD_FAILED).data!
    } catch (error) {
      if (!silent) reportFailure(error, LOAD_FAILED)
      return undefined
    }

    if (ownPositions === positionsGeneration) {
      rows.value = data.directionItems
      isNarrowed = hasFilter(filters)
      if (!isNarrowed) all.value = data.directionItems
      readCount.value++
      if (filters.keyword !== view.activityFilters().keyword) widen()
    }
    if (data.comparisonHistoryLoaded && ownComparison === comparisonGeneration) {
      showComparison(data, !!filters.nettingHistoryId)
    }
    return data.directionItems
  }

  /** After a command. Its failure is reported apart: only the command's own response decides the outcome. */
  async function reloadPositions(): Promise<void> {
    await loadPositions().catch((error: unknown) => reportFailure(error, LOAD_FAILED))
  }

  /** Reads all positions, whatever the rows are filtered by, and refreshes the rows. */
  async function loadAllPositions(withComparison?: boolean): Promise<readonly UnitPosition[] | undefined> {
    const id = unitId.value
    const { signal } = unitReads
    const rowsRead = loadPositions(true, withComparison)
    const ownPositions = positionsGeneration
    if (id === null || !hasFilter(view.activityFilters())) return rowsRead
    const [response] = await Promise.all([
      liveTradingApi.getPositions(id, undefined, { signal, ...POLL_LIMIT }),
      rowsRead,
    ])
    if (signal.aborted) return undefined
    const { directionItems } = assertEnvelopeOk(response, LOAD_FAILED).data!
    if (ownPositions === positionsGeneration) all.value = directionItems
    return directionItems
  }

  return {
    rows: shallowReadonly(rows),
    all: shallowReadonly(all),
    readCount: shallowReadonly(readCount),
    lines: shallowReadonly(lines),
    comparisonSize: shallowReadonly(comparisonSize),
    comparisonCount: readonly(comparisonCount),
    loadPositions,
    loadAllPositions,
    reloadPositions,
    /** Shows an unfiltered list that was read elsewhere. */
    showAll,
    revalue(quotes: readonly LiveTradingQuote[]): void {
      rows.value = revaluePositions(rows.value, quotes)
    },
    clearComparison,
    /** For a read of the same comparison, which keeps its size meanwhile. */
    clearLines(): void {
      lines.value = []
    },
    /** Withdraws a line's buttons at once: should the re-read fail, they would invite a second order. */
    withdrawActions(line: PositionComparison): void {
      const key = comparisonLineKey(line)
      lines.value = lines.value.map((other) =>
        comparisonLineKey(other) === key ? { ...other, canSupplement: false, canIgnore: false } : other,
      )
    },
  }
}

export type Positions = ReturnType<typeof usePositions>
