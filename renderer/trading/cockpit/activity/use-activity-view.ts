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

/** The search for the comparison lines of a netting batch, or of some signals. */
const noLocation = () => ({
  pendingHistoryId: undefined as number | undefined,
  signalIds: '',
  directions: '',
  recordId: '',
  isDone: false,
})

/** Which tab and list are open, with their filters and pages. */
export function useActivityView(unitId: Readonly<Ref<number | null>>) {
  const tab = ref<CockpitTab>('overview')
  const kind = ref<ActivityKind>('positions')
  const search = reactive(emptySearch())
  const pages = reactive({ positions: 1, comparison: 1, records: 1 })
  const location = reactive(noLocation())
  const keyword = computed(() => search.text.trim())

  const resetPages = () => Object.assign(pages, { positions: 1, comparison: 1, records: 1 })
  const clearLocation = () => Object.assign(location, noLocation())
  watch(
    unitId,
    () => {
      resetPages()
      clearLocation()
    },
    { flush: 'sync' },
  )

  const locateNotice = computed(() => {
    if (location.isDone && location.recordId) return '已定位到轧差历史发生时的对账记录，列表仍按原时间顺序展示。'
    if (location.isDone) return '未找到该轧差历史对应的资金单元对账记录。'
    return location.pendingHistoryId || location.signalIds ? '正在定位轧差历史发生时的对账记录…' : ''
  })

  function activityFilters(): ActivityFilters {
    return {
      symbol: search.symbol || undefined,
      keyword: keyword.value || undefined,
      startTime: search.startDate ? `${search.startDate} 00:00:00` : undefined,
      endTime: search.endDate ? `${search.endDate} 23:59:59` : undefined,
    }
  }

  /** Only for reads of the comparison: nothing on the screen says that another list is filtered by them. */
  function locationFilters(): ActivityFilters {
    const { pendingHistoryId, signalIds, directions } = location
    return {
      signalIds: signalIds || undefined,
      directions: directions || undefined,
      nettingHistoryId: pendingHistoryId,
    }
  }

  function changeKind(wanted: ActivityKind): void {
    if (wanted !== kind.value) clearLocation()
    kind.value = wanted
  }

  /** Opens a list at its first page, without any filter. */
  function openKind(wanted: ActivityKind): void {
    changeKind(wanted)
    Object.assign(search, emptySearch())
    resetPages()
  }

  function openTab(wanted: CockpitTab): void {
    tab.value = wanted
    if (wanted === 'overview') return
    if (wanted === 'logs') changeKind('logs')
    else if (kind.value === 'logs') changeKind('positions')
    // The symbol goes with the search text that showed it; left behind, it would filter unseen.
    Object.assign(search, { ...emptySearch(), category: search.category })
    Object.assign(pages, { positions: 1, records: 1 })
  }

  function openComparisonAt(entry: CockpitEntry): void {
    tab.value = 'trading'
    openKind('comparison')
    if (entry.source !== 'netting-summary') {
      search.symbol = entry.symbol
      search.text = entry.symbol
    } else if (entry.nettingHistoryId) {
      location.pendingHistoryId = entry.nettingHistoryId
    } else if (entry.signalIds.length) {
      location.signalIds = entry.signalIds.join(',')
      location.directions = entry.directions.join(',')
    }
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
    locationFilters,
    resetPages,
    clearLocation,
    openKind,
    openTab,
    openComparisonAt,
  }
}

export type ActivityView = ReturnType<typeof useActivityView>
