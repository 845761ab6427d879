import { beforeEach, expect, test, vi } from 'vitest'
import { httpGet, httpPost } from '@/renderer/shell/http'
import { ALL, firmofferApi, futureAccountApi } from './futures-api'
import { firmofferOptionsCache } from '@/renderer/trading/futures/options-cache'
import { useConnectionTest } from '@/renderer/trading/shared/account-form/use-connection-test'

vi.mock('@/renderer/shell/http', () => ({ httpGet: vi.fn(), httpPost: vi.fn(async () => ({ code: 0 })) }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
const get = vi.mocked(httpGet)
const post = vi.mocked(httpPost)

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  vi.clearAllMocks()
})

test('only an explicit "all" acts on everything', async () => {
  await futureAccountApi.connectFutureAccount({ accountId: ALL, modifyUser: '7' })
  await firmofferApi.stopFirmoffer({ productStrategyId: 5, modifyUser: '7' })
  expect(post.mock.calls.map(([, body]) => body)).toEqual([
    { modifyUser: '7' },
    { modifyUser: '7', productStrategyId: 5 },
  ])

  post.mockClear()
  const missing = undefined as unknown as number
  await expect(firmofferApi.startFirmoffer({ productStrategyId: missing, modifyUser: '7' })).rejects.toThrow()
  await expect(futureAccountApi.disconnectFutureAccount({ accountId: '', modifyUser: '7' })).rejects.toThrow()
  expect(post).not.toHaveBeenCalled()
})

test('workflows are read once for everyone who asks, and again after a minute', async () => {
  const { loadWorkflowList, getCachedWorkflowList } = firmofferOptionsCache
  const workflows = [{ id: 1, name: '趋势', workflowType: 'Agent' }]
  expect(getCachedWorkflowList()).toBeNull()
  get.mockResolvedValue({ code: '0', data: workflows })
  expect(await Promise.all([loadWorkflowList(), loadWorkflowList(true)])).toEqual([workflows, workflows])
  vi.advanceTimersByTime(59_999)
  await loadWorkflowList()
  expect(get).toHaveBeenCalledTimes(1)

  vi.advanceTimersByTime(1)
  get.mockResolvedValue({ code: 1 })
  await expect(loadWorkflowList()).rejects.toThrow('加载工作流策略失败')
  expect(getCachedWorkflowList()).toBeNull()
})

test('a refused read of the account choices is no empty list', async () => {
  get.mockResolvedValueOnce({ code: 500, message: '服务异常' })
  await expect(firmofferOptionsCache.loadFutureAccountOptions()).rejects.toThrow('服务异常')
  get.mockResolvedValueOnce({ code: 0, data: [{ accountId: '88', accountName: '主力' }] })
  expect(await firmofferOptionsCache.loadFutureAccountOptions()).toEqual([{ id: '88', name: '主力' }])
})

test('the answer of an interrupted connection test does not reach the next one', async () => {
  const answers: ((answer: object) => void)[] = []
  post.mockImplementation(() => new Promise((resolve) => answers.push(resolve as never)))
  const { test: shown, start, interrupt } = useConnectionTest()
  const account = {} as Parameters<typeof start>[0]
  const first = start(account)
  interrupt()
  const second = start(account)
  answers[0]({ code: 0, data: { success: true } })
  await first
  expect(shown).toMatchObject({ isShown: true, state: 'connecting' })
  answers[1]({ code: 0, message: '密码错误', data: { success: false } })
  await second
  expect(shown).toMatchObject({ state: 'failed', text: '密码错误' })
})
