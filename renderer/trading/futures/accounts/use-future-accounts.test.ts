/*
 * Tests the futures accounts composable with its real account log, replacing only the API calls,
 * the toast, the session and the sound. Each test starts with a fresh effect scope in which the
 * first load has already settled, so account A is selected and shows 20 log lines. Fake timers
 * stand in for the 30-second polling, and pass moves them on while letting pending promises
 * settle.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import { useFutureAccounts } from './use-future-accounts'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn(), success: vi.fn() } }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
vi.mock('../disconnect-sound', () => ({ playDisconnectSound: vi.fn() }))

const readAccounts = vi.spyOn(futureAccountApi, 'getFutureAccountList')
const readLog = vi.spyOn(futureAccountApi, 'getAccountLogs')

const accounts = ['A', 'B'].map((accountId) => ({ accountId, accountName: accountId, status: 1, brokerId: '6090' }))
const line = (account: string, id: number) => ({ id, message: account, createdAt: '', level: 1 })
/** 30 lines: a full page and a half one. */
const logPage = (account: string, page: number) =>
  Array.from({ length: 30 }, (_, at) => line(account, 30 - at)).slice((page - 1) * 20, page * 20)

let scope: EffectScope
let page: ReturnType<typeof useFutureAccounts>
/**
 * With 0 ms it only lets promises and due timers run, which is enough for a mocked response to
 * arrive.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

beforeEach(async () => {
  vi.useFakeTimers()
  // Clears recorded calls, so that the counts in a test include its own initial load but nothing
  // from earlier tests.
  vi.clearAllMocks()
  readAccounts.mockResolvedValue({ code: 0, data: accounts as never })
  readLog.mockImplementation(async (query) => ({ code: 0, data: { items: logPage(query.accountId, query.page) } }))
  scope = effectScope()
  page = scope.run(useFutureAccounts)!
  await pass()
})
afterEach(() => {
  // Stopping the scope ends the pollers, which would otherwise outlive the test.
  scope.stop()
  vi.useRealTimers()
})

test('the log of an account that is no longer selected never shows', async () => {
  let respondFirst = (_response: object) => {}
  // Holds back the first log response, the one for B, until A is selected again and has loaded.
  readLog.mockImplementationOnce(() => new Promise((resolve) => (respondFirst = resolve as never)))
  page.select('B')
  page.select('A')
  await pass()
  respondFirst({ code: 0, data: { items: [line('B', 99)] } })
  await pass()
  expect(page.log.lines.value.map(({ message }) => message)).not.toContain('B')
  expect(page.log.lines.value).toHaveLength(20)
})

test('a poll keeps a log that the user has paged through; a manual refresh resets it', async () => {
  await page.log.loadMore()
  // Does nothing: page 2 brought 10 lines, fewer than a full page, so there is no more to load.
  await page.log.loadMore()
  await pass(30_000)
  // The initial load and one poll.
  expect(readAccounts).toHaveBeenCalledTimes(2)
  expect(page.log.lines.value).toHaveLength(30)
  await page.refresh()
  await pass()
  expect(page.log.lines.value).toHaveLength(20)
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('期货账号数据已刷新')
})

test('new lines arriving between pages cause no duplicates', async () => {
  // The page holds ids 12, 11 and 5. The first two are already shown, so 20 lines grow to 21.
  readLog.mockResolvedValueOnce({ code: 0, data: { items: logPage('A', 1).slice(-2).concat(line('A', 5)) } })
  await page.log.loadMore()
  const ids = page.log.lines.value.map(({ id }) => id)
  expect(ids).toHaveLength(21)
  expect(new Set(ids).size).toBe(21)
})

test('a failed load shows its message beside the accounts, and the selection survives it', async () => {
  page.select('B')
  // Fails only once; the next poll succeeds again and clears the message.
  readAccounts.mockResolvedValueOnce({ code: 500, message: '服务异常' })
  await page.refresh()
  expect({ accountCount: page.accounts.value.length, failure: page.reads.failure }).toEqual({
    accountCount: 2,
    failure: '服务异常',
  })
  expect(toast.success).not.toHaveBeenCalled()
  await pass(30_000)
  expect(page.reads.failure).toBe('')
  expect(page.selectedId.value).toBe('B')
})

test('an account that was disconnected can be connected again, although the first connection got no response', async () => {
  // A promise that never settles keeps the first connect command pending, so only the disconnect
  // can make way for the second.
  const connect = vi.spyOn(futureAccountApi, 'connectFutureAccount').mockReturnValue(new Promise(() => undefined))
  vi.spyOn(futureAccountApi, 'disconnectFutureAccount').mockResolvedValue({ code: 0 })
  void page.connect('A')
  await page.disconnect('A')
  void page.connect('A')
  expect(connect).toHaveBeenCalledTimes(2)
})

test('polling stops when the page is left', async () => {
  scope.stop()
  vi.clearAllMocks()
  // Long enough for two polls, had they gone on.
  await pass(60_000)
  expect(readAccounts).not.toHaveBeenCalled()
})
