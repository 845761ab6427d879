import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import type { LiveCliPage, LiveCliQuery } from '@/common/live-cli'
import { formatBeijingClock } from '@/renderer/ui/format'
import type { CliKind, CliRecord } from './cli-columns'
import { PAGE_SIZE, filterRows, lastPage } from './cli-filter'
import { requestLiveCliPage } from './live-cli'

export type OrderFilter = NonNullable<LiveCliQuery['status']>
export interface CliAccount {
  accountId: number
  accountCode: string
}

/** What was read of one kind of record; all of it goes when something else is asked for. */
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
 * Positions, trades and orders of a CLI account, a page at a time. Positions come whole and are paged here; the others
 * are read by cursor, and the way back leads over the cursors that led here.
 */
export function useCliPages(account: CliAccount) {
  const kind = ref<CliKind>('positions')
  const filter = ref('')
  const tradeDate = ref<string | null>(null)
  const status = ref<OrderFilter>('ALL')
  const page = ref(0)
  const isLoading = ref(false)
  const read = shallowRef(nothingRead())
  const snapshot = shallowRef(noSnapshot())
  /** The cursor of each page up to the present one; the first page has none. */
  let cursors = ['']
  let generation = 0

  const isPositions = computed(() => kind.value === 'positions')
  const filtered = computed(() => filterRows(read.value.rows, kind.value, filter.value))
  const shown = computed(() =>
    isPositions.value ? filtered.value.slice(page.value * PAGE_SIZE, (page.value + 1) * PAGE_SIZE) : filtered.value,
  )
  const hasNext = computed(() =>
    isPositions.value ? (page.value + 1) * PAGE_SIZE < filtered.value.length : read.value.nextCursor !== '',
  )

  function queryOf(): LiveCliQuery {
    const asked = { realAccountId: account.accountId, kind: kind.value }
    if (isPositions.value) return asked
    const lastId = cursors[page.value]
    return {
      ...asked,
      count: PAGE_SIZE,
      ...(lastId && { lastId }),
      ...(tradeDate.value && { tradeDate: tradeDate.value }),
      ...(kind.value === 'orders' && { status: status.value }),
    }
  }

  /** Answers whether what is shown now is what the last read gave. */
  async function refresh(): Promise<boolean> {
    if (isLoading.value) return true
    const own = generation
    const { accountId, accountCode } = account
    const isCurrent = () => own === generation && accountId === account.accountId && accountCode === account.accountCode
    isLoading.value = true
    try {
      const answer = await requestLiveCliPage(queryOf())
      if (isCurrent()) show(answer)
    } catch (error) {
      if (isCurrent()) read.value = { ...read.value, error: (error as Error).message || '读取失败，请稍后刷新' }
    }
    if (isCurrent()) isLoading.value = false
    return !read.value.error
  }

  function show({ account: answered, items, available, meta, ...answer }: LiveCliPage): void {
    if (
      Number(answered?.realAccountId) !== account.accountId ||
      String(answered?.accountCode) !== account.accountCode
    ) {
      throw new Error('返回账号不一致，已停止展示')
    }
    const hasNoSnapshot = isPositions.value && available === false
    if (!hasNoSnapshot && !Array.isArray(items)) throw new Error('账号数据格式异常，请稍后刷新')
    read.value = {
      rows: items ?? [],
      isLoaded: true,
      error: '',
      readAt: formatBeijingClock(new Date()),
      nextCursor: meta?.hasMore === true ? String(meta.nextLastId ?? '') : '',
    }
    snapshot.value = {
      isAvailable: !isPositions.value || available === true,
      time: answer.snapshot_at_utc || '',
      status: answer.snapshot_status || 'UNAVAILABLE',
    }
    if (isPositions.value) page.value = Math.min(page.value, lastPage(filtered.value.length))
  }

  /** Whatever is on its way was asked for another page or list. */
  function startAnew(): void {
    generation += 1
    isLoading.value = false
    read.value = nothingRead()
    void refresh()
  }

  function goToPage(target: number): void {
    if (isPositions.value) {
      page.value = target
      return
    }
    if (target > page.value) {
      if (!read.value.nextCursor) return
      cursors[target] = read.value.nextCursor
    }
    page.value = target
    startAnew()
  }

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
    startAnew()
  })
  watch(filter, () => {
    if (isPositions.value) page.value = 0
  })
  onScopeDispose(() => (generation += 1))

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
