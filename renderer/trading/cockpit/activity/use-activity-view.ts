import { computed, reactive, ref, watch, type Ref } from 'vue'
import type { ActivityFilters } from '@/renderer/trading/api/live-trading/activity-records'
import type { LogCategory } from '@/renderer/trading/api/live-trading/records'
import type { CockpitEntry } from '@/renderer/trading/shared/cockpit-entry'

export type CockpitTab = 'overview' | 'trading' | 'logs'
export type ActivityKind = 'positions' | 'comparison' | 'orders' | 'trades' | 'signals' | 'pausedContracts' | 'logs'

const emptySearch = () => ({
  /** As typed. */
  text: '',
  symbol: '',
  startDate: null as string | null,
  endDate: null as string | null,
  category: 'ALL' as LogCategory,
})

/** The search for the comparison line of a netting batch. */
const noLocation = () => ({ pendingHistoryId: undefined as number | undefined, recordId: '', isDone: false })

/** Which tab and list are open, with their filters and pages. */
export function useActivityView(unitId: Readonly<Ref<number | null>>, entry: Readonly<Ref<CockpitEntry>>) {
  const tab = ref<CockpitTab>('overview')
  const kind = ref<ActivityKind>('positions')
  const search = reactive(emptySearch())
  const pages = reactive({ positions: 1, comparison: 1, records: 1 })
  const location = reactive(noLocation())
  const keyword = computed(() => search.text.trim())

  const resetPages = () => Object.assign(pages, { positions: 1, comparison: 1, records: 1 })
  const clearLocation = () => Object.assign(location, noLocation())
  watch(unitId, () => [resetPages(), clearLocation()], { flush: 'sync' })

  const filtersBySignal = computed(() => {
    const { assetUnitId, signalIds, nettingHistoryId } = entry.value
    return assetUnitId === unitId.value && signalIds.length > 0 && !nettingHistoryId
  })

  const locateNotice = computed(() => {
    if (location.isDone && location.recordId) return '已定位到轧差历史发生时的对账记录，列表仍按原时间顺序展示。'
    if (location.isDone) return '未找到该轧差历史对应的资金单元对账记录。'
    return location.pendingHistoryId || filtersBySignal.value ? '正在定位轧差历史发生时的对账记录…' : ''
  })

  function activityFilters(): ActivityFilters {
    const { signalIds, directions } = entry.value
    return {
      symbol: search.symbol || undefined,
      signalIds: (filtersBySignal.value && signalIds.join(',')) || undefined,
      directions: (filtersBySignal.value && directions.join(',')) || undefined,
      nettingHistoryId: location.pendingHistoryId,
      keyword: keyword.value || undefined,
      startTime: search.startDate ? `${search.startDate} 00:00:00` : undefined,
      endTime: search.endDate ? `${search.endDate} 23:59:59` : undefined,
    }
  }

  /** Opens a list at its first page, without any filter. */
  function openKind(wanted: ActivityKind): void {
    kind.value = wanted
    Object.assign(search, emptySearch())
    resetPages()
  }

  function openTab(wanted: CockpitTab): void {
    tab.value = wanted
    if (wanted === 'overview') return
    kind.value = wanted === 'logs' ? 'logs' : kind.value === 'logs' ? 'positions' : kind.value
    // The symbol goes with the search text that showed it; left behind, it would filter unseen.
    Object.assign(search, { ...emptySearch(), category: search.category })
    Object.assign(pages, { positions: 1, records: 1 })
  }

  function openComparisonAt({ source, symbol, nettingHistoryId }: CockpitEntry): void {
    tab.value = 'trading'
    openKind('comparison')
    if (source === 'netting-summary') Object.assign(location, noLocation(), { pendingHistoryId: nettingHistoryId })
    else Object.assign(search, { symbol, text: symbol })
  }

  return {
    tab,
    kind,
    search,
    keyword,
    pages,
    location,
    locateNotice,
    activityFilters,
    resetPages,
    clearLocation,
    openKind,
    openTab,
    openComparisonAt,
  }
}

export type ActivityView = ReturnType<typeof useActivityView>
