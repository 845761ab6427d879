import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { useListState } from '@/renderer/utils/use-list-state'
import { isLoginRefused } from '../http'
import { noticeApi, type NoticeList } from './notice-api'
import { normalizeNoticeList } from './notice-list'

export const ALL_NOTICES = -1
const NO_NOTICES: NoticeList['page'] = { records: [], total: 0 }

/** An invalid login signs nobody out here, so the page must say what a retry cannot mend. */
export const noticeFailure = (error: unknown, fallback: string) =>
  isLoginRefused(error) ? '登录已失效，请重新登录后查看通知' : fallback

/** The notice list; the side menu's badge reads it on every page. */
export const useNoticeState = defineStore('noticeState', () => {
  const reads = useListState(NO_NOTICES, (error) => noticeFailure(error, '加载通知失败'))
  const unreadTotal = ref(0)
  const currentPage = ref(1)
  const pageSize = ref(10)
  const currentTab = ref(ALL_NOTICES)
  const shown = { tab: ALL_NOTICES, page: 1 }

  function initNoticeDataSet(): void {
    currentPage.value = 1
    currentTab.value = ALL_NOTICES
  }

  /** Never rejects. A stale response is not displayed: another tab or page is on screen. */
  async function getNoticeData(): Promise<{ success: boolean }> {
    const [tab, pageNo] = [currentTab.value, currentPage.value]
    // One tab's notices must not stand under another's name.
    if (tab !== shown.tab) reads.clear()
    shown.tab = tab
    const outcome = await reads.load(
      async () => {
        const type = tab === ALL_NOTICES ? undefined : tab
        const { code, data } = await noticeApi.getNoticeList({ pageNo, pageSize: pageSize.value, type })
        if (Number(code) !== 200 || !data || !Object.keys(data).length) throw new Error('The response has no list')
        return normalizeNoticeList(data)
      },
      ({ page, totalUnreadCount }) => {
        shown.page = pageNo
        currentPage.value = pageNo
        unreadTotal.value = totalUnreadCount
        return page
      },
    )
    if (outcome === 'failed') currentPage.value = shown.page
    return { success: outcome !== 'failed' }
  }

  return {
    reads,
    unreadTotal,
    noticeList: computed(() => reads.data.records),
    total: computed(() => reads.data.total),
    currentPage,
    pageSize,
    currentTab,
    initNoticeDataSet,
    getNoticeData,
  }
})
