import { defaultWindow, useEventListener } from '@vueuse/core'
import { reactive, type Ref } from 'vue'
import { beijingDate } from '@/common/beijing-clock'
import { accountPartitionApi, type NettingQuery } from '@/renderer/trading/api/account-partition-api'
import type { NettingSummary } from '@/renderer/trading/api/accounting-records'
import { NETTING_SUMMARY_CHANGED, type NettingSummaryChanged } from '@/renderer/trading/shared/netting-event'
import { usePagedRecord } from '@/renderer/trading/shared/records/use-record'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'

const BOTH_LISTS = { pendingPage: 1, pendingPageSize: PAGE_SIZE, historyPage: 1, historyPageSize: PAGE_SIZE }
const WEEK_MS = 7 * 86_400_000

export type Netting = ReturnType<typeof useNetting>

/**
 * The pending or the handled netting batches. The service searches all pages of both lists, so each list has a request
 * of its own. A page tells the search text that it was read with.
 */
export function useBatches(
  accountId: () => number,
  list: keyof NettingSummary,
  filter: () => Pick<NettingQuery, 'keyword' | 'startDate' | 'endDate'>,
) {
  return usePagedRecord(async (page, options) => {
    const keyword = filter().keyword?.trim() || undefined
    const query = { ...BOTH_LISTS, [`${list}Page`]: page, ...filter(), keyword }
    const { data, ...envelope } = await accountPartitionApi.getNettingSummary(accountId(), query, options)
    return { ...envelope, data: data && { ...data[list], keyword } }
  }, '加载轧差失败')
}

/** The pending netting batches of an account. `onOutdated` is called when they have changed elsewhere. */
export function useNetting(accountId: Ref<number | null>, onOutdated: () => void) {
  /** The texts and dates survive a change of account. */
  const filter = reactive({
    keyword: '',
    history: { keyword: '', startDate: null as string | null, endDate: null as string | null },
  })
  const pending = useBatches(
    () => accountId.value!,
    'pending',
    () => ({ keyword: filter.keyword }),
  )

  let lastWeek = { startDate: '', endDate: '' }

  /** The history opens on the last seven days, until the user has chosen both dates. */
  function prepareHistory(): void {
    const { startDate, endDate } = filter.history
    const isUntouched = startDate === lastWeek.startDate && endDate === lastWeek.endDate
    if (startDate && endDate && !isUntouched) return
    const now = new Date()
    lastWeek = { startDate: beijingDate(new Date(now.getTime() - WEEK_MS)), endDate: beijingDate(now) }
    Object.assign(filter.history, lastWeek)
  }

  function handleNettingSummaryChanged({ detail }: NettingSummaryChanged): void {
    const changedId = Number(detail?.realAccountId) || 0
    if (changedId && changedId !== accountId.value) return
    // The page number stays.
    pending.reads.clear()
    onOutdated()
  }
  useEventListener(defaultWindow, NETTING_SUMMARY_CHANGED, handleNettingSummaryChanged)

  return { pending, filter, load: pending.load, clear: pending.clear, prepareHistory }
}
