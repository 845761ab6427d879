/*
 * Runs the trade group composable against a mocked API and fake timers. Each test starts with
 * groups a and b listed and a on screen, then changes the list or the outcome of a decision and
 * lets polls pass. The tests cover which group is shown, what the user is told and how often
 * requests go out.
 */
import { effectScope, nextTick, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import { useTradeGroups } from './use-trade-groups'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), info: vi.fn(), warning: vi.fn() },
}))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))

const read = vi.spyOn(firmofferApi, 'listAwaitingTradeGroups')
const confirm = vi.spyOn(firmofferApi, 'confirmTradeGroup')
/**
 * The answer holds for every later read until it is replaced, except where a test queues one-time
 * answers.
 */
const waiting = (...ids: string[]) =>
  read.mockResolvedValue({
    code: 0,
    data: ids.map((tradeGroupId) => ({ tradeGroupId, productStrategyName: `策略 ${tradeGroupId}` })) as never,
  })

const onDecided = vi.fn()
let scope: EffectScope
let trades: ReturnType<typeof useTradeGroups>
/**
 * Advances by exactly one polling interval, which also lets the pending promises settle.
 */
const poll = () => vi.advanceTimersByTimeAsync(3000)
const shown = () => trades.current.value?.tradeGroupId

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  waiting('a', 'b')
  // Outside a component, the scope owns the composable's effects, so that `afterEach` can stop
  // them before the next test.
  scope = effectScope()
  trades = scope.run(() => useTradeGroups(onDecided))!
  await poll()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('the shown group stays across polls while it waits', async () => {
  trades.next()
  const before = trades.highlightToken.value
  // Only the order changes. The position is looked up by id, so b stays on screen though it moved
  // from second to first; the changed order raises the token once.
  waiting('b', 'a')
  await poll()
  expect({ shown: shown(), highlightToken: trades.highlightToken.value }).toEqual({
    shown: 'b',
    highlightToken: before + 1,
  })
  await poll()
  expect(trades.highlightToken.value).toBe(before + 1)
  // With b gone the lookup gives -1, which is raised to 0, so the first group is shown.
  waiting('c', 'a')
  await poll()
  expect(shown()).toBe('c')
})

test('a decision is sent once; if it is refused, the group stays and the reason is shown', async () => {
  // Each sent decision replaces this function, so it answers the latest one.
  let settle = (_response: object) => {}
  confirm.mockImplementation(() => new Promise((resolve) => (settle = resolve as never)))
  void trades.decide('confirm')
  // Returns without sending, since the first decision on this group is still under way.
  void trades.decide('confirm')
  const reads = read.mock.calls.length
  await poll()
  // The poller skips its read while the shown group is being decided.
  expect(read).toHaveBeenCalledTimes(reads)
  settle({ code: 1, message: '柜台繁忙' })
  await poll()
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('策略 a：交易组确认失败，柜台繁忙')
  expect({ shown: shown(), submitAction: trades.submitAction.value }).toEqual({ shown: 'a', submitAction: '' })

  void trades.decide('confirm')
  // Set before the answer, because an accepted decision reloads the list at once; a must no longer
  // be in it.
  waiting('b')
  settle({ code: 0 })
  await poll()
  // Two identical calls: the refused one and the accepted one. Only the accepted one reached
  // `onDecided`.
  expect(confirm.mock.calls).toEqual(Array(2).fill(['a', { userId: '7', deviceInfo: { source: 'desktop_client' } }]))
  expect({ shown: shown(), callCount: onDecided.mock.calls.length }).toEqual({ shown: 'b', callCount: 1 })
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('策略 a：交易组已确认')
})

test('after a lost response the user learns whose group is gone, not that it was confirmed', async () => {
  confirm.mockRejectedValueOnce(Object.assign(new Error(), { isAxiosError: true, outcome: 'unknown' }))
  // With a absent from the list, the check counts the decision as done, but there is no message
  // from the backend. The group may as well have expired, so the text does not claim a
  // confirmation.
  waiting('b')
  await trades.decide('confirm')
  expect(toast.info).toHaveBeenCalledExactlyOnceWith('策略 a：交易组已不在待确认列表，请在实盘日志中核对')
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('策略 a：交易组确认结果未知，正在核对实际状态')
  expect(shown()).toBe('b')
})

test('groups that could not be read, or were refused, are not taken for none', async () => {
  // Two one-time answers, a refusal with an empty list and a network error. The third poll gets
  // the usual list again and clears the failure.
  read.mockResolvedValueOnce({ code: 1, data: [] }).mockRejectedValueOnce(new Error('Network Error'))
  for (const _time of [1, 2]) {
    await poll()
    expect({ shown: shown(), failure: trades.reads.failure }).toEqual({
      shown: 'a',
      failure: expect.stringContaining('可能有交易正在等待您确认'),
    })
  }
  await poll()
  expect(trades.reads.failure).toBe('')
})

test('an expired group is removed at once, even when the backend does not respond', async () => {
  read.mockRejectedValue(new Error('Network Error'))
  void trades.expire()
  // Checked without awaiting anything: the group is removed before the reload is sent, so a failed
  // read cannot keep it on screen.
  expect(shown()).toBe('b')
  void trades.expire()
  await nextTick()
  expect(shown()).toBeUndefined()
  expect(toast.error).not.toHaveBeenCalled()
})

test('an expired group stays closed while the backend lists it, unless the clock was wrong', async () => {
  const confirmExpiresAt = new Date(Date.now() - 1000).toISOString()
  read.mockResolvedValue({ code: 0, data: [{ tradeGroupId: 'a', confirmExpiresAt } as never] })
  await poll()
  trades.leave()
  await poll()
  expect(shown()).toBeUndefined()
  // Closed groups are remembered for the whole module, so a second instance hides a as well. The
  // memory also outlasts this test, but the groups of the others have no deadline and so never
  // count as expired.
  const nextPage = scope.run(() => useTradeGroups(onDecided))!
  await poll()
  expect(nextPage.current.value).toBeUndefined()

  // With the clock an hour back, the deadline lies in the future again, so the group is offered
  // although it was closed.
  vi.setSystemTime(Date.now() - 3600_000)
  await poll()
  expect(shown()).toBe('a')
})

test.each([
  ['after ten seconds', () => vi.advanceTimersByTimeAsync(10_000)],
  ['when the user leaves it', () => trades.leave()],
])('a decision that hangs gives the page free %s, and the other groups go on', async (_, passes) => {
  let settle = (_response: object) => {}
  confirm.mockImplementation(() => new Promise((resolve) => (settle = resolve as never)))
  void trades.decide('confirm')
  // Three seconds are too short to release the page: a stays on screen with its action shown.
  await poll()
  expect({ shown: shown(), submitAction: trades.submitAction.value }).toEqual({ shown: 'a', submitAction: 'confirm' })
  await passes()
  expect({ shown: shown(), submitAction: trades.submitAction.value }).toEqual({ shown: 'b', submitAction: '' })
  // The late refusal ends the decision, so a is offered again beside b.
  settle({ code: 1, message: '已过期' })
  await poll()
  expect(trades.groups.value).toHaveLength(2)
})
