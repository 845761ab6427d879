/*
 * Keeps what the cockpit has open: the tab, the list in it, the search, the page numbers and the
 * comparison line being located. All of it lives in one call of useActivityView and is handed out
 * readonly, so callers change it through the returned functions. Filters for a request are built
 * from this state at the moment they are asked for. Locating starts in openComparisonAt and ends
 * in finishLocating, with locateNotice telling how far it is. No request is sent from here.
 */
import { computed, reactive, readonly, ref, watch, type Ref } from 'vue'
import type { ActivityFilters } from '@/renderer/trading/api/live-trading/activity-records'
import type { LogCategory } from '@/renderer/trading/api/live-trading/records'
import type { CockpitEntry } from '@/renderer/trading/shared/cockpit-entry'

export type CockpitTab = 'overview' | 'trading' | 'logs'
export type ActivityKind = 'positions' | 'comparison' | 'orders' | 'trades' | 'signals' | 'pausedContracts' | 'logs'

/**
 * A function, so each reset gets a new object that holds every key; assigned over the reactive
 * search, it overwrites all fields.
 */
const emptySearch = () => ({
  /** As typed. */
  text: '',
  symbol: '',
  startDate: null as string | null,
  endDate: null as string | null,
  category: 'ALL' as LogCategory,
})
type Search = ReturnType<typeof emptySearch>
export type LogFilter = Partial<Pick<Search, 'category' | 'startDate' | 'endDate'>>

/**
 * The page under records is shared by orders, trades, signals, paused contracts and logs, so it
 * must go back to 1 when another of them opens.
 */
const FIRST_PAGES = { positions: 1, comparison: 1, records: 1 }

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
  const pages = reactive({ ...FIRST_PAGES })
  const location = reactive(noLocation())
  // Trimmed here, so a search of spaces alone becomes '' and sends no keyword.
  const keyword = computed(() => search.text.trim())

  function resetPages(): void {
    Object.assign(pages, FIRST_PAGES)
  }

  function turnTo(list: keyof typeof pages, page: number): void {
    pages[list] = page
  }

  function clearLocation(): void {
    Object.assign(location, noLocation())
  }

  // With flush 'sync' the reset runs during the change of unitId itself, so a load started right
  // after it already reads page 1. The search is kept for the next unit.
  watch(
    unitId,
    () => {
      resetPages()
      clearLocation()
    },
    { flush: 'sync' },
  )

  // isDone has to be tested first: finishLocating leaves signalIds set, and the last line alone
  // would go on saying that the search is running.
  const locateNotice = computed(() => {
    if (location.isDone && location.recordId) return '已定位到轧差历史发生时的对账记录，列表仍按原时间顺序展示。'
    if (location.isDone) return '未找到该轧差历史对应的资金单元对账记录。'
    return location.pendingHistoryId || location.signalIds ? '正在定位轧差历史发生时的对账记录…' : ''
  })

  // Empty fields become undefined. The dates cover whole days: the same day at both ends runs from
  // 00:00:00 to 23:59:59.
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

  /** Without an id when the netting batch has no comparison line. */
  function finishLocating(recordId: string): void {
    // Only the history id is dropped. signalIds and directions stay, so later reads of the
    // comparison are still narrowed by them.
    location.pendingHistoryId = undefined
    location.recordId = recordId
    location.isDone = true
  }

  /** The symbol goes with the search text that showed it; left behind, it would filter unseen. */
  function searchFor(text: string, symbol = ''): void {
    search.text = text
    search.symbol = symbol
  }

  // Merges the given keys only: a filter with just a category leaves both dates as they were.
  function filterLogs(filter: LogFilter): void {
    Object.assign(search, filter)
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

  // The overview returns early and so keeps list, search and pages. For the trading tab, the list
  // changes only if it was the logs.
  function openTab(wanted: CockpitTab): void {
    tab.value = wanted
    if (wanted === 'overview') return
    if (wanted === 'logs') changeKind('logs')
    else if (kind.value === 'logs') changeKind('positions')
    // The log category outlives the change of tab, while text, symbol and dates are emptied.
    Object.assign(search, { ...emptySearch(), category: search.category })
    turnTo('positions', 1)
    turnTo('records', 1)
  }

  function openComparisonAt(entry: CockpitEntry): void {
    tab.value = 'trading'
    // Must come before the lines below, because openKind empties the search they fill.
    openKind('comparison')
    if (entry.source !== 'netting-summary') {
      searchFor(entry.symbol, entry.symbol)
    } else if (entry.nettingHistoryId) {
      location.pendingHistoryId = entry.nettingHistoryId
    } else if (entry.signalIds.length) {
      location.signalIds = entry.signalIds.join(',')
      location.directions = entry.directions.join(',')
    }
  }

  return {
    tab: readonly(tab),
    kind: readonly(kind),
    search: readonly(search),
    keyword,
    pages: readonly(pages),
    location: readonly(location),
    locateNotice,
    activityFilters,
    locationFilters,
    searchFor,
    filterLogs,
    resetPages,
    turnTo,
    clearLocation,
    finishLocating,
    openKind,
    openTab,
    openComparisonAt,
  }
}

export type ActivityView = ReturnType<typeof useActivityView>
