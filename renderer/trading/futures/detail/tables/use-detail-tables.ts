/*
 * Holds the state of the detail tables and derives from it what the view shows. A change of
 * strategy, account, tab or filter reads the list again; the rows then pass through sorting and,
 * for orders and trades, are cut into pages. Sorting and paging happen here on rows already read,
 * so neither causes a request.
 */
import { computed, reactive, ref, watch, type Ref } from 'vue'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { nextSort, type TableSort } from '@/renderer/ui/table/table-columns'
import { accountCodeOf } from '../account-code'
import { useAreaData } from '../use-area-data'
import { COLUMNS, NO_FILTER, type DetailColumn, type DetailTab } from './columns'
import { NO_ROWS, TABLE_FAILURES, readOrders, readPositions, readTrades } from './read-rows'
import { sortRows } from './sort-rows'

export const TABLE_PAGE_SIZE = 10
/**
 * In px. A column dragged to 20 is stored as 50.
 */
const LEAST_COLUMN_WIDTH = 50

/**
 * Undefined leaves the condition unset; the platform choice 0 passes through as a real value.
 */
const filterValue = (option: string | number) => (option === NO_FILTER ? undefined : option)

/** The open tab and its table. Sort and column widths are kept per tab, across strategies. */
export function useDetailTables(
  strategy: Readonly<Ref<ProductStrategy | undefined>>,
  shouldResetFilter: () => boolean,
) {
  const tab = ref<DetailTab>('position')
  const page = ref(1)
  const statusFilter = ref<string | number>(NO_FILTER)
  const platformFilter = ref<string | number>(NO_FILTER)
  const sorts = reactive<Partial<Record<DetailTab, TableSort | null>>>({})
  // Keyed by tab and column, as in "order:symbol", because tabs share column keys.
  const draggedWidths = reactive<Record<string, number>>({})
  const account = computed(() => accountCodeOf(strategy.value))

  const list = useAreaData(
    NO_ROWS,
    () => (tab.value === 'log' ? '' : TABLE_FAILURES[tab.value]),
    async (options, showPart) => {
      const strategyId = strategy.value?.id
      // The log tab has no table here, and without an account code there is nothing to ask for.
      if (tab.value === 'log' || !account.value) return NO_ROWS
      if (tab.value === 'position') return readPositions(account.value, options)
      // Checked only now, because positions need just the account, while orders and trades are
      // queried by strategy as well.
      if (!strategyId) return NO_ROWS
      const query = { strategyId, accountId: account.value, nowSystemOrder: filterValue(platformFilter.value) }
      if (tab.value === 'trade') return readTrades(query, options, showPart)
      // Only orders take the status filter; a status chosen there has no effect on the trade
      // query.
      return readOrders({ ...query, status: filterValue(statusFilter.value) }, options, showPart)
    },
  )

  function load() {
    // The new list may be shorter, and a later page could then be empty.
    page.value = 1
    return list.load()
  }

  // Synchronous, so that a change of strategy loads once, and without the previous one's filters.
  watch(
    shouldResetFilter,
    () => {
      platformFilter.value = NO_FILTER
      statusFilter.value = NO_FILTER
    },
    { flush: 'sync' },
  )
  // The id is watched beside the account, since two strategies with the same account code still
  // have different orders. The first run is immediate and loads the opening tab.
  watch([() => strategy.value?.id, account, tab, statusFilter, platformFilter], load, { immediate: true })

  const sort = computed(() => sorts[tab.value])
  const sortedRows = computed(() => sortRows(list.data.value.rows, sort.value))
  /** Undefined until the first rows have come. */
  const total = computed(() => {
    // Rows already shown are counted even during a read or after a failure. Only an empty list is
    // ambiguous: it counts as 0 once a read has ended without failure.
    const isUnread = list.reads.loading || list.reads.failure
    return list.data.value.rows.length || (isUnread ? undefined : 0)
  })
  // Positions are shown whole. For the others, page 2 holds the sorted rows 11 to 20.
  const isPaged = computed(() => tab.value === 'order' || tab.value === 'trade')

  return {
    tab,
    page,
    statusFilter,
    platformFilter,
    sort,
    isPaged,
    load,
    reads: list.reads,
    isCapped: computed(() => list.data.value.isCapped),
    total,
    columns: computed((): DetailColumn[] =>
      (tab.value === 'log' ? [] : COLUMNS[tab.value]).map((column) => ({
        ...column,
        width: draggedWidths[`${tab.value}:${column.key}`] ?? column.width,
      })),
    ),
    shownRows: computed(() =>
      isPaged.value
        ? sortedRows.value.slice((page.value - 1) * TABLE_PAGE_SIZE, page.value * TABLE_PAGE_SIZE)
        : sortedRows.value,
    ),
    sortBy(key: string) {
      sorts[tab.value] = nextSort(sort.value, key)
      // Sorting moves rows across pages, so the view goes back to where the new order begins.
      page.value = 1
    },
    resizeColumn(key: string, width: number) {
      draggedWidths[`${tab.value}:${key}`] = Math.max(LEAST_COLUMN_WIDTH, width)
    },
    /** Orders and trades are not polled: they are read whole. */
    async refreshPositions() {
      // Goes through refresh and not load, so the page number is left alone; on the other tabs it
      // does nothing.
      if (tab.value === 'position') await list.refresh()
    },
  }
}
