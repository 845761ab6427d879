import { effectScope, nextTick, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast } from '@/renderer/ui/overlays/toast'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import { useTradeGroups } from './use-trade-groups'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))

const read = vi.spyOn(firmofferApi, 'listAwaitingTradeGroups')
const confirm = vi.spyOn(firmofferApi, 'confirmTradeGroup')
const waiting = (...ids: string[]) =>
  read.mockResolvedValue({ code: 0, data: ids.map((tradeGroupId) => ({ tradeGroupId })) as never })

const onAnswered = vi.fn()
let scope: EffectScope
let trades: ReturnType<typeof useTradeGroups>
const poll = () => vi.advanceTimersByTimeAsync(3000)
const shown = () => trades.current.value?.tradeGroupId

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  waiting('a', 'b')
  scope = effectScope()
  trades = scope.run(() => useTradeGroups(onAnswered))!
  await poll()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('the shown group stays across polls while it waits', async () => {
  trades.next()
  const before = trades.highlightToken.value
  waiting('b', 'a')
  await poll()
  expect([shown(), trades.highlightToken.value]).toEqual(['b', before + 1])
  await poll()
  expect(trades.highlightToken.value).toBe(before + 1)
  waiting('c', 'a')
  await poll()
  expect(shown()).toBe('c')
})

test('a group is answered once; refused, it stays and says why', async () => {
  let settle = (_answer: object) => {}
  confirm.mockImplementation(() => new Promise((resolve) => (settle = resolve as never)))
  void trades.answer('confirm')
  void trades.answer('confirm')
  const reads = read.mock.calls.length
  await poll()
  expect(read).toHaveBeenCalledTimes(reads)
  settle({ code: 1, message: '柜台繁忙' })
  await poll()
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('柜台繁忙')
  expect([shown(), trades.submitAction.value]).toEqual(['a', ''])

  void trades.answer('confirm')
  waiting('b')
  settle({ code: 0 })
  await poll()
  expect(confirm.mock.calls).toEqual(Array(2).fill(['a', { userId: '7', deviceInfo: { source: 'desktop_client' } }]))
  expect([shown(), onAnswered.mock.calls.length]).toEqual(['b', 1])
})

test('an expired group makes room at once, also when the backend does not answer', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  read.mockRejectedValue(new Error('Network Error'))
  void trades.expire()
  expect(shown()).toBe('b')
  void trades.expire()
  await nextTick()
  expect(shown()).toBeUndefined()
  expect(toast.error).not.toHaveBeenCalled()
})
