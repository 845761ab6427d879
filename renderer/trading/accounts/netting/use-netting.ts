import { defaultWindow, useEventListener } from '@vueuse/core'
import { reactive, toRefs, watch, type Ref } from 'vue'
import { beijingDate } from '@/common/beijing-clock'
import { accountPartitionApi } from '@/renderer/trading/api/account-partition-api'
import { NETTING_SUMMARY_CHANGED, type NettingSummaryChanged } from '@/renderer/trading/shared/netting-event'
import { useRecord } from '@/renderer/trading/shared/records/use-record'
import { PAGE_SIZE, pageCountOf } from '@/renderer/trading/shared/sheets/pager-rules'
import { createRequestIdMemo } from '@/renderer/utils/request-id'

const makeRequestId = (prefix: string) => `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8)}`
const WEEK_MS = 7 * 86_400_000

export type Netting = ReturnType<typeof useNetting>

/** The pending and the handled netting batches of an account. `onOutdated` is called when they have changed elsewhere. */
export function useNetting(accountId: Ref<number | null>, onOutdated: () => void) {
  /** The texts and dates survive a change of account. */
  const filter = reactive({
    keyword: '',
    historyKeyword: '',
    startDate: null as string | null,
    endDate: null as string | null,
  })
  const pages = reactive({ pending: 1, history: 1 })
  let shownPages = { ...pages }
  let failedPages = { ...pages }
  watch(
    accountId,
    () => {
      shownPages = { pending: 1, history: 1 }
      Object.assign(pages, shownPages)
    },
    { flush: 'sync' },
  )

  const summary = useRecord((options) => {
    const query = {
      pendingPage: pages.pending,
      pendingPageSize: PAGE_SIZE,
      keyword: filter.keyword.trim() || undefined,
      startDate: filter.startDate || undefined,
      endDate: filter.endDate || undefined,
      historyPage: pages.history,
      historyPageSize: PAGE_SIZE,
    }
    return accountPartitionApi.getNettingSummary(accountId.value!, query, options)
  }, '加载轧差失败')

  async function load(): Promise<void> {
    const wanted = { ...pages }
    try {
      if (!(await summary.load())) return
    } catch (error) {
      failedPages = wanted
      Object.assign(pages, shownPages)
      throw error
    }
    shownPages = { ...pages }
    // Deciding the only batch of the last page removes that page.
    const { items, total } = summary.data.value?.pending ?? {}
    if (items?.length || pages.pending <= pageCountOf(total)) return
    pages.pending = pageCountOf(total)
    await load()
  }

  /** Unless both dates are set, the history opens on the last seven days. */
  function prepareHistory(): void {
    if (filter.startDate && filter.endDate) return
    const now = new Date()
    filter.endDate = beijingDate(now)
    filter.startDate = beijingDate(new Date(now.getTime() - WEEK_MS))
  }

  function handleNettingSummaryChanged({ detail }: NettingSummaryChanged): void {
    const changedId = Number(detail?.realAccountId) || 0
    if (changedId && changedId !== accountId.value) return
    summary.clear()
    onOutdated()
  }
  useEventListener(defaultWindow, NETTING_SUMMARY_CHANGED, handleNettingSummaryChanged)

  // Kept here, not in the dialog: a retry must carry the same id also after the dialog was closed and reopened.
  const decisionIds = {
    repair: createRequestIdMemo(() => makeRequestId('netting-repair')),
    ignore: createRequestIdMemo(() => makeRequestId('netting-ignore')),
  }

  function retry(): void {
    Object.assign(pages, failedPages)
    // The failure shows in place.
    load().catch(() => undefined)
  }
  const reads = reactive({ ...toRefs(summary.reads), retry })

  return { summary: summary.data, reads, filter, pages, decisionIds, load, clear: summary.clear, prepareHistory }
}
