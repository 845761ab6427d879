/*
 * Checks the option lists that dialogs share: the workflow list is reused for a minute and dropped
 * on a failure, while account options are requested on each load. The HTTP call and the user id
 * are mocked, so the request count shows when the cache was used. The cache lives in the module
 * and outlasts a single test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { httpGet } from '@/renderer/shell/http'
import { firmofferOptionsCache } from './options-cache'

vi.mock('@/renderer/shell/http', () => ({ httpGet: vi.fn() }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
const get = vi.mocked(httpGet)

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  vi.clearAllMocks()
})

test('concurrent callers share one workflow request, which is cached for a minute', async () => {
  const { loadWorkflowList, getCachedWorkflowList } = firmofferOptionsCache
  const workflows = [{ id: 1, name: '趋势', workflowType: 'Agent' }]
  expect(getCachedWorkflowList()).toBeNull()
  get.mockResolvedValue({ code: '0', data: workflows })
  // The second call finds the first still running and gets the same promise.
  expect(await Promise.all([loadWorkflowList(), loadWorkflowList()])).toEqual([workflows, workflows])
  vi.advanceTimersByTime(59_999)
  await loadWorkflowList()
  expect(get).toHaveBeenCalledTimes(1)

  // At exactly 60,000 ms the list is no longer fresh, so the next load makes a request.
  vi.advanceTimersByTime(1)
  get.mockResolvedValue({ code: 1 })
  await expect(loadWorkflowList()).rejects.toThrow('加载工作流策略失败')
  // The failed load also discards the old list.
  expect(getCachedWorkflowList()).toBeNull()
})

test('refused account options are not cached as an empty list', async () => {
  get.mockResolvedValueOnce({ code: 500, message: '服务异常' })
  await expect(firmofferOptionsCache.loadFutureAccountOptions()).rejects.toThrow('服务异常')
  get.mockResolvedValueOnce({ code: 0, data: [{ accountId: '88', accountName: '主力' }] })
  expect(await firmofferOptionsCache.loadFutureAccountOptions()).toEqual([{ id: '88', name: '主力', code: '88' }])
})
