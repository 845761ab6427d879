import { AxiosError, type AxiosResponse } from 'axios'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { cleanup, render } from 'vitest-browser-vue'
import type { DesktopApi } from '@/common/bridge'
import { toast } from '@/renderer/ui/overlays/toast'
import { router } from '../router'
import { noticeApi, type Notice } from './notice-api'
import { useNoticeState } from './use-notice-state'
import NoticePage from './NoticePage.vue'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn(), success: vi.fn() } }))
vi.mock('./notice-api', () => ({ noticeApi: { getNoticeList: vi.fn(), setNoticeRead: vi.fn() } }))
const { getNoticeList, setNoticeRead } = vi.mocked(noticeApi)

const notice = (id: number, isRead: number, content = `第 ${id} 条`): Notice => ({
  id,
  title: `通知 ${id}`,
  content,
  isRead,
})
const response = (records: Notice[], code: number | string = 200) => ({
  code,
  data: { page: { records, total: 30 }, totalUnreadCount: 4 },
})

const openExternalUrl = vi.fn(async () => {})
beforeEach(() => {
  vi.clearAllMocks()
  globalThis.desktopApi = { openExternalUrl } as unknown as DesktopApi
  setActivePinia(createPinia())
})
async function showNotices(records: Notice[]) {
  getNoticeList.mockResolvedValue(response(records))
  render(NoticePage, { global: { plugins: [router] } })
  // As the frame does for its badge.
  await useNoticeState().getNoticeData()
}
const expand = (at: number) => page.getByRole('button', { name: '展开详情' }).nth(at).click()

test('expanding an unread notice marks it; a read one sends nothing; cards stay open across the reload', async () => {
  await showNotices([notice(1, 0), notice(2, 1)])
  setNoticeRead.mockResolvedValue({ code: '200' })
  // A newer one has come.
  getNoticeList.mockResolvedValue(response([notice(3, 1), notice(1, 1), notice(2, 1)]))
  await expand(0)
  await vi.waitFor(() => expect(toast.success).toHaveBeenCalledWith('标记已读成功!'))
  await expect.element(page.getByLabelText('未读')).not.toBeInTheDocument()
  await expect.element(page.getByRole('article').nth(1).getByRole('button', { name: '收起详情' })).toBeVisible()
  await page.getByRole('button', { name: '全部已读' }).click({ force: true })
  expect(setNoticeRead.mock.calls).toEqual([[[1]]])

  await page.getByRole('tab', { name: '移仓' }).click()
  expect(getNoticeList.mock.lastCall?.[0]).toEqual({ pageNo: 1, pageSize: 10, type: 0 })
  await expect.element(page.getByRole('button', { name: '收起详情' })).not.toBeInTheDocument()
})

test('coming back shows the tab and the page that were left', async () => {
  await showNotices([notice(1, 1)])
  await page.getByRole('tab', { name: '移仓' }).click()
  await page.getByText('3', { exact: true }).click()
  cleanup()
  await showNotices([notice(1, 1)])
  expect(getNoticeList.mock.lastCall?.[0]).toEqual({ pageNo: 3, pageSize: 10, type: 0 })
  await expect.element(page.getByRole('tab', { name: '移仓' })).toHaveAttribute('aria-selected', 'true')
})

test('a rejected mark-as-read shows an error and changes nothing', async () => {
  await showNotices([notice(1, 0)])
  setNoticeRead.mockRejectedValue(new Error('Network Error'))
  await page.getByRole('button', { name: '全部已读' }).click()
  await vi.waitFor(() => expect(toast.error).toHaveBeenCalledWith('标记已读失败!'))
  expect(setNoticeRead).toHaveBeenCalledWith([])
  expect(getNoticeList).toHaveBeenCalledTimes(1)
})

test('untrusted HTML runs no code, and its links open in the system browser', async () => {
  const content = '<img src="x" onerror="document.title=\'taken\'"><a href="https://example.com/a">公告</a>'
  await showNotices([notice(1, 1, content)])
  await page.getByRole('link', { name: '公告' }).click()
  expect(openExternalUrl).toHaveBeenCalledWith('https://example.com/a')
  expect(document.title).not.toBe('taken')
})

test('a stale response never replaces a newer one, and a failed request keeps the list, with its reason', async () => {
  const notices = useNoticeState()
  let answerFirst!: (list: ReturnType<typeof response>) => void
  getNoticeList.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)))
  const first = notices.getNoticeData()
  getNoticeList.mockResolvedValueOnce(response([notice(2, 0)], '200'))
  await notices.getNoticeData()
  answerFirst(response([notice(1, 0)]))
  expect((await first).success).toBe(true)
  expect({ id: notices.noticeList[0].id, total: notices.total, unreadTotal: notices.unreadTotal }).toEqual({
    id: 2,
    total: 30,
    unreadTotal: 4,
  })

  getNoticeList.mockResolvedValueOnce({ code: 200, data: {} as never })
  expect((await notices.getNoticeData()).success).toBe(false)
  expect({ id: notices.noticeList[0].id, unreadTotal: notices.unreadTotal, failure: notices.reads.failure }).toEqual({
    id: 2,
    unreadTotal: 4,
    failure: '加载通知失败',
  })

  getNoticeList.mockRejectedValueOnce(new AxiosError('', '', undefined, undefined, { status: 401 } as AxiosResponse))
  await notices.getNoticeData()
  expect(notices.reads.failure).toBe('登录已失效，请重新登录后查看通知')
})
