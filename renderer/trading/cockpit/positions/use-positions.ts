import { computed, onScopeDispose, readonly, ref, shallowReadonly, shallowRef, watch, type Ref } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { liveTradingApi, type PositionsQuery } from '@/renderer/trading/api/live-trading-api'
import type {
  ActivityFilters,
  PositionComparison,
  UnitPosition,
  UnitPositionsView,
} from '@/renderer/trading/api/live-trading/activity-records'
import type { LiveTradingQuote } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'
import type { ActivityView } from '../activity/use-activity-view'
import { revaluePositions } from '../overview/mark-to-market'
import { RELOAD_MS } from '../poll-times'
import { comparisonLineKey } from './comparison-rules'

export const POSITIONS_PAGE_SIZE = 10
const LOAD_FAILED = '加载持仓失败'

/** The size of a comparison that has not been read. */
const UNREAD: { total?: number; pageCount: number } = { pageCount: 1 }

const hasFilter = (filters: ActivityFilters) => Object.values(filters).some(Boolean)

/** The selected unit's positions and their comparison with its signals. One request reads both. */
export function usePositions(unitId: Readonly<Ref<number | null>>, view: ActivityView) {
  /** All that the unit holds, whatever is searched for: a contract that a search left out would look as if it were not held. */
  const all = shallowRef<readonly UnitPosition[]>()
  const lines = shallowRef<readonly PositionComparison[]>([])
  const comparisonSize = shallowRef(UNREAD)
  /** The total as it was last read, so that the tabs keep their places while another comparison is read. */
  const comparisonCount = ref<number>()

  const freshness = useFreshness('持仓', RELOAD_MS)
  /**
   * The reads are numbered as they are asked for. Positions show unless later ones are shown already, so that a slow backend
   * still moves them. A comparison shows only if it is the latest: an older one would offer again what was just sent.
   */
  let latestRead = 0
  let latestComparison = 0
  const shownRead = ref(0)
  let unitReads = new AbortController()

  watch(
    unitId,
    () => {
      unitReads.abort()
      unitReads = new AbortController()
      freshness.clear()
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

  const nextRead = () => ++latestRead

  function showAll(positions: readonly UnitPosition[], asked: number): void {
    if (asked < shownRead.value) return
    shownRead.value = asked
    all.value = positions
  }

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

  /** Resolves to nothing when the unit has changed. */
  async function read(id: number, query?: PositionsQuery, limit?: RequestOptions) {
    const { signal } = unitReads
    try {
      const response = await liveTradingApi.getPositions(id, query, { signal, ...limit })
      return signal.aborted ? undefined : assertEnvelopeOk(response, LOAD_FAILED).data!
    } catch (error) {
      if (signal.aborted) return undefined
      throw error
    }
  }

  const comparisonFilters = (): ActivityFilters => ({ ...view.activityFilters(), ...view.locationFilters() })

  /** Resolves to what was read, of which a search in the comparison leaves out a part; to nothing when the unit has changed. */
  async function loadPositions(silent = false, withComparison = view.kind.value === 'comparison') {
    const id = unitId.value
    if (id === null || unitReads.signal.aborted) return undefined
    const asked = nextRead()
    if (withComparison) latestComparison = asked
    const filters = withComparison ? comparisonFilters() : {}
    const paging = { page: view.pages.comparison, pageSize: POSITIONS_PAGE_SIZE }
    const query = { ...filters, includeComparisonHistory: withComparison, ...paging }
    const data = await freshness.track(read(id, query, silent && !withComparison ? POLL_LIMIT : undefined))
    if (!data) return undefined

    if (!hasFilter(filters)) showAll(data.directionItems, asked)
    if (data.comparisonHistoryLoaded && asked === latestComparison) showComparison(data, !!filters.nettingHistoryId)
    return data.directionItems
  }

  /** After a command. Its failure is reported apart: only the command's own response decides the outcome. */
  async function reloadPositions(): Promise<void> {
    await loadPositions().catch((error: unknown) => reportFailure(error, LOAD_FAILED))
  }

  /** Reads all positions, and an open comparison. */
  async function loadAllPositions(): Promise<readonly UnitPosition[] | undefined> {
    const asShown = loadPositions(true)
    if (view.kind.value !== 'comparison' || !hasFilter(comparisonFilters())) return asShown
    const [positions] = await Promise.all([loadPositions(true, false), asShown])
    return positions
  }

  return {
    freshness,
    all: shallowReadonly(all),
    rows: computed(() => all.value ?? []),
    shownRead: readonly(shownRead),
    lines: shallowReadonly(lines),
    comparisonSize: shallowReadonly(comparisonSize),
    comparisonCount: readonly(comparisonCount),
    loadPositions,
    loadAllPositions,
    reloadPositions,
    /** The number of a read that is made elsewhere; `showAll` shows its list. */
    nextRead,
    showAll,
    revalue(quotes: readonly LiveTradingQuote[]): void {
      all.value &&= revaluePositions(all.value, quotes)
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
