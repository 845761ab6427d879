/*
 * Tests the log export through useLogExport, with the HTTP call, the download and the toasts
 * mocked, so that paging, period arithmetic and line formatting run for real. Queued responses
 * play the backend, page by page. The checks look at the toast, the query sent and the file handed
 * to the download.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { httpGet } from '@/renderer/shell/http'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { toast } from '@/renderer/ui/overlays/toast'
import { downloadInBrowser } from '@/renderer/utils/browser-download'
import { EXPORT_RANGES } from './log-export'
import { useLogExport } from './use-log-export'

vi.mock('@/renderer/shell/http', () => ({ httpGet: vi.fn() }))
vi.mock('@/renderer/utils/browser-download', () => ({ downloadInBrowser: vi.fn() }))
vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), info: vi.fn(), warning: vi.fn(), error: vi.fn() },
}))

const STRATEGY = { id: 5, name: '实盘', strategyName: '趋势一号' } as ProductStrategy
const REFUSED = { code: 1 }
/**
 * Ids fall from 5000, newest first, so a page of 1000 ends at 4001.
 */
const page = (count: number) => ({
  code: 0,
  data: {
    logs: Array.from({ length: count }, (_, at) => ({ id: String(5000 - at), createdAt: 'T', level: 2, message: 'm' })),
  },
})

beforeEach(() => {
  // Also drops queued responses that a case left unread, which would otherwise answer the next
  // one.
  vi.resetAllMocks()
  // Months count from 0, so this is 31 March 2025, a day that February lacks.
  vi.setSystemTime(new Date(2025, 2, 31, 9, 5, 7))
})
afterEach(() => vi.useRealTimers())

// The last column is the number of files saved: a read cut short still saves what it has.
test.each([
  ['complete', [page(1000), page(2)], 'success', '已导出 1002 条日志', 1],
  ['empty', [page(0)], 'info', '该时间范围内没有日志', 0],
  ['refused', [REFUSED], 'error', '日志下载失败，请重试', 0],
  ['cut short', [page(1000), REFUSED], 'warning', '日志不完整：仅导出最近 1000 条，更早的日志未能读取', 1],
] as const)('an export that is %s says so', async (_, responses, kind, text, files) => {
  for (const response of responses) vi.mocked(httpGet).mockResolvedValueOnce(response)
  await useLogExport().exportLog(STRATEGY, EXPORT_RANGES[0])
  expect(toast[kind]).toHaveBeenCalledExactlyOnceWith(text)
  expect(downloadInBrowser).toHaveBeenCalledTimes(files)
})

test('a month back from the 31st is read page by page into a named file', async () => {
  vi.mocked(httpGet).mockResolvedValueOnce(page(1000)).mockResolvedValueOnce(page(1))
  await useLogExport().exportLog(STRATEGY, EXPORT_RANGES[3])
  const period = { startTime: '2025-02-28 00:00:00', endTime: '2025-03-31 09:05:07' }
  // The second request continues from the first page's last id, within the same period.
  expect(vi.mocked(httpGet).mock.lastCall?.[1]).toEqual({ productStrategyId: 5, count: 1000, lastId: 4001, ...period })
  const [file, name] = vi.mocked(downloadInBrowser).mock.lastCall!
  expect(name).toBe('趋势一号_日志_近一个月_20250331_090507.txt')
  // Level 2 reads WARN, and the absent name leaves two spaces before the message.
  expect((await file.text()).split('\r\n')).toEqual(Array(1001).fill('[ T ] -WARN-  m'))
})
