/*
 * Holds the query of one CLI account next to the rows last read for it. A change of account, kind,
 * trade date or status reaches a watcher that resets page, cursors and snapshot, then restarts the
 * read: queryOf builds the request and show checks and stores the response. The text filter is no
 * part of the query and only narrows rows already loaded. No watcher is immediate, so the first
 * read needs a call to refresh.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { LiveCliPage, LiveCliQuery } from '@/common/live-cli'
import { formatBeijingClock } from '@/renderer/ui/format'
import { useLatest } from '@/renderer/utils/use-latest'
import { recordOf, unwrapItems } from '@/renderer/trading/api/fields'
import { describeRequestError } from '@/renderer/trading/api/envelope'
import type { CliKind, CliRecord } from './cli-columns'
import { PAGE_SIZE, filterRows, lastPage } from './cli-filter'
import { requestLiveCliPage } from './live-cli'

export type OrderFilter = NonNullable<LiveCliQuery['status']>
export interface CliAccount {
  accountId: number
  accountCode: string
}

/** The loaded page; reset whenever the query changes. */
const nothingRead = () => ({
  rows: [] as CliRecord[],
  /** A read has succeeded. */
  isLoaded: false,
  error: '',
  readAt: '',
  nextCursor: '',
})
const noSnapshot = () => ({ isAvailable: false, time: '', status: 'UNAVAILABLE' })

/**
 * Positions, trades and orders of a CLI account, a page at a time. Positions load at once and are paged locally;
 * the others are paged by cursor, and going back reuses the earlier cursors.
 */
export function useCliPages(account: CliAccount) {
  const kind = ref<CliKind>('positions')
  const filter = ref('')
  const tradeDate = ref<string | null>(null)
  const status = ref<OrderFilter>('ALL')
  const page = ref(0)
  const isLoading = ref(false)
  // A shallowRef notices only a new object, so replace the whole value; setting a field inside it
  // would not update the view.
  const read = shallowRef(nothingRead())
  const snapshot = shallowRef(noSnapshot())
  /** The cursor of each page up to the current one; the first page has none. */
  let cursors = ['']
  const latest = useLatest()

  const isPositions = computed(() => kind.value === 'positions')
  const filtered = computed(() => filterRows(read.value.rows, kind.value, filter.value))
  const shown = computed(() =>
    isPositions.value ? filtered.value.slice(page.value * PAGE_SIZE, (page.value + 1) * PAGE_SIZE) : filtered.value,
  )
  // The positions test is strict, so a full last page has no next one: with a page size of 20 and
  // 40 rows, page 1 gives 40 < 40, false.
  const hasNext = computed(() =>
    isPositions.value ? (page.value + 1) * PAGE_SIZE < filtered.value.length : read.value.nextCursor !== '',
  )

  function queryOf(): LiveCliQuery {
    const query = { realAccountId: account.accountId, kind: kind.value }
    if (isPositions.value) return query
    // The first page's cursor is empty, and the spread below then leaves lastId out of the
    // request.
    const lastId = cursors[page.value]
    return {
      ...query,
      count: PAGE_SIZE,
      ...(lastId && { lastId }),
      ...(tradeDate.value && { tradeDate: tradeDate.value }),
      ...(kind.value === 'orders' && { status: status.value }),
    }
  }

  /** Reads again, also while an earlier read goes on. Returns false when the last request failed. */
  async function refresh(): Promise<boolean> {
    isLoading.value = true
    try {
      const response = await latest.refresh(async () => recordOf<LiveCliPage>(await requestLiveCliPage(queryOf())))
      if (!response) return !read.value.error
      show(response)
    } catch (error) {
      // Errors thrown by show land here too. Only the error text is replaced, so rows from an
      // earlier successful read stay.
      read.value = { ...read.value, error: describeRequestError(error, '读取失败，请稍后刷新') }
    }
    isLoading.value = false
    return !read.value.error
  }

  function show({ account: returned, items, available, meta, ...response }: LiveCliPage): void {
    if (
      Number(returned?.realAccountId) !== account.accountId ||
      String(returned?.accountCode) !== account.accountCode
    ) {
      throw new Error('返回账号不一致，已停止展示')
    }
    // Positions may come without items when the response says that no snapshot is available; any
    // other response without an array is rejected.
    const hasNoSnapshot = isPositions.value && available === false
    if (!hasNoSnapshot && !Array.isArray(items)) throw new Error('账号数据格式异常，请稍后刷新')
    read.value = {
      rows: unwrapItems(items),
      isLoaded: true,
      error: '',
      readAt: formatBeijingClock(new Date()),
      nextCursor: meta?.hasMore === true ? String(meta.nextLastId ?? '') : '',
    }
    snapshot.value = {
      isAvailable: !isPositions.value || available === true,
      time: response.snapshot_at_utc || '',
      status: response.snapshot_status || 'UNAVAILABLE',
    }
    // A reload may bring fewer positions than before. This must follow the assignment of read,
    // from which filtered is recomputed.
    if (isPositions.value) page.value = Math.min(page.value, lastPage(filtered.value.length))
  }

  /** The query has changed, so a request in flight is stale. */
  function restart(): void {
    latest.abort()
    isLoading.value = false
    read.value = nothingRead()
    void refresh()
  }

  function goToPage(target: number): void {
    if (isPositions.value) {
      page.value = target
      return
    }
    // The next cursor belongs to the page right after the current one, so go forward one page at a
    // time.
    if (target > page.value) {
      if (!read.value.nextCursor) return
      cursors[target] = read.value.nextCursor
    }
    page.value = target
    restart()
  }

  // Starts no read itself: the watchers react to the changed values, and reopening an unchanged
  // kind with default filters reads nothing.
  function openKind(next: CliKind): void {
    kind.value = next
    filter.value = ''
    tradeDate.value = null
    status.value = 'ALL'
  }

  const accountKey = () => `${account.accountId}/${account.accountCode}`
  watch(accountKey, () => openKind('positions'))
  watch([accountKey, kind, tradeDate, status], () => {
    page.value = 0
    cursors = ['']
    snapshot.value = noSnapshot()
    restart()
  })
  // For the cursor-paged kinds the page is a place in the server's list, which a local filter must
  // not move.
  watch(filter, () => {
    if (isPositions.value) page.value = 0
  })

  return {
    kind,
    filter,
    tradeDate,
    status,
    page,
    isLoading,
    read,
    snapshot,
    isPositions,
    filtered,
    shown,
    hasNext,
    refresh,
    goToPage,
    openKind,
  }
}
