import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { RequestOptions } from '../http'
import { noticeApi, type Notice, type NoticeList } from './notice-api'
import { normalizeNoticeList } from './notice-list'

export const ALL_NOTICES = -1

export type NoticeResult = { success: true; data: NoticeList } | { success: false; data?: unknown; error?: unknown }

/** The notice list; the side menu's badge reads it on every page. */
export const useNoticeState = defineStore('noticeState', () => {
  const unreadTotal = ref(0)
  const noticeList = ref<Notice[]>([])
  const total = ref(0)
  const currentPage = ref(1)
  const pageSize = ref(10)
  const currentTab = ref(ALL_NOTICES)

  function show(list?: NoticeList): void {
    noticeList.value = list?.page.records ?? []
    total.value = list?.page.total ?? 0
    unreadTotal.value = list?.totalUnreadCount ?? 0
  }

  function initNoticeDataSet(): void {
    currentPage.value = 1
    currentTab.value = ALL_NOTICES
  }

  let latestRequest = 0

  async function getNoticeData(options?: RequestOptions): Promise<NoticeResult> {
    const request = ++latestRequest
    // A stale response is returned to its caller but not displayed: another tab or page is on screen.
    const showIfNewest = (list?: NoticeList) => {
      if (request === latestRequest) show(list)
    }
    try {
      const type = currentTab.value === ALL_NOTICES ? undefined : currentTab.value
      const query = { pageNo: currentPage.value, pageSize: pageSize.value, type }
      const { code, data } = await noticeApi.getNoticeList(query, options)
      const hasList = Number(code) === 200 && data && Object.keys(data).length > 0
      const list = hasList ? normalizeNoticeList(data) : undefined
      showIfNewest(list)
      return list ? { success: true, data: list } : { success: false, data }
    } catch (error) {
      showIfNewest()
      return { success: false, error }
    }
  }

  return {
    unreadTotal,
    noticeList,
    total,
    currentPage,
    pageSize,
    currentTab,
    initNoticeDataSet,
    getNoticeData,
  }
})
