import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { LOCK_MS } from '@/renderer/ui/overlays/use-global-loading'
import { toast } from '@/renderer/ui/overlays/toast'
import { commandsUnderWay, isBusy, isLocked, isUnderWay, runCommand, type Command } from './run-command'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))

const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const ok = { code: 0, message: '已受理' }
const lost = () => Promise.reject(Object.assign(new Error(), { isAxiosError: true, outcome: 'unknown' }))
const HANGS = 'info: 请求仍在处理，收到结果后会通知您'
const said: string[] = []

beforeEach(() => {
  vi.useFakeTimers()
  said.length = 0
  for (const [kind, show] of Object.entries(toast)) {
    vi.mocked(show).mockImplementation((text) => void said.push(`${kind}: ${text}`))
  }
})
afterEach(() => {
  vi.useRealTimers()
  commandsUnderWay.clear()
})

function stop(options: Partial<Command<unknown>>) {
  const ended = vi.fn()
  const send = vi.fn(async () => ok)
  void runCommand({ key: 'stop 7', send, failed: '策略停止失败', ...options }).then(ended)
  return ended
}

test('a command that hangs unlocks its dialog after ten seconds, stays busy for its record, and ends once', async () => {
  let respond = (_response: object) => {}
  const send = vi.fn(() => new Promise<never>((resolve) => (respond = resolve as never)))
  const ended = stop({ send })
  await later(LOCK_MS - 1)
  expect({ isLocked: isLocked('stop 7'), said }).toEqual({ isLocked: true, said: [] })
  await later(1)
  stop({ send })
  expect(isLocked('stop 7')).toBe(false)
  expect(isBusy('stop 7')).toBe(true)
  expect(isBusy('stop 8')).toBe(false)
  expect({ said, callCount: send.mock.calls.length }).toEqual({
    said: [HANGS],
    callCount: 1,
  })
  respond(ok)
  await later()
  expect({ isBusy: isBusy('stop 7'), calls: ended.mock.calls }).toEqual({ isBusy: false, calls: [[ok]] })
})

const UNKNOWN = 'warning: 策略停止结果未知，正在核对实际状态'
test.each([
  ['is confirmed by the state', lost, 3, [UNKNOWN], [{ code: 0 }]],
  ['is never confirmed', lost, 99, [UNKNOWN, 'warning: 策略停止结果仍未确认，请核对实际状态后再操作'], [undefined]],
])('a command whose response is lost and %s is not called failed', async (_case, send, reads, texts, result) => {
  let read = 0
  const ended = stop({
    send: send as never,
    check: async () => {
      // A failed read is no news.
      if (++read === 1 && reads > 1) throw new Error('读取失败')
      return read >= reads
    },
  })
  await later(1)
  expect({ isBusy: isBusy('stop 7'), isLocked: isLocked('stop 7') }).toEqual({ isBusy: reads > 1, isLocked: false })
  await later(31_000)
  expect({ said, calls: ended.mock.calls }).toEqual({ said: texts, calls: [result] })
})

describe('a stop that can be repeated', () => {
  const hanging = () => {
    let settle = (_response: Promise<unknown> | object) => {}
    const response = new Promise((resolve) => (settle = resolve))
    return {
      send: vi.fn(() => response as Promise<never>),
      settle: (value: Promise<unknown> | object) => settle(value),
    }
  }

  test.each([
    ['the first', 0],
    ['the second', 1],
  ])('is sent again after ten seconds; when %s attempt succeeds, the latest tells it, once', async (_which, which) => {
    const attempts = [hanging(), hanging()]
    const ended = [stop({ ...attempts[0], isRepeatable: true })]
    await later(LOCK_MS - 1)
    stop({ ...attempts[1], isRepeatable: true })
    expect(attempts[1].send).not.toHaveBeenCalled()
    await later(1)
    expect(isBusy('stop 7')).toBe(false)
    ended.push(stop({ ...attempts[1], isRepeatable: true }))
    expect({ calls: attempts[1].send.mock.calls.length, isBusy: isBusy('stop 7') }).toEqual({ calls: 1, isBusy: true })

    attempts[which].settle(ok)
    await later()
    expect(ended.map(({ mock }) => mock.calls)).toEqual([[[undefined]], [[ok]]])
    attempts[1 - which].settle({ code: 1, message: '未在运行' })
    await later(60_000)
    expect({ said, isUnderWay: isUnderWay('stop 7') }).toEqual({ said: [HANGS], isUnderWay: false })
  })

  test('can be sent again as soon as its response is lost', async () => {
    stop({ send: lost, check: async () => false, isRepeatable: true })
    await later()
    expect({ isBusy: isBusy('stop 7'), isUnderWay: isUnderWay('stop 7') }).toEqual({ isBusy: false, isUnderWay: true })
  })

  test('tells its late success when a later attempt was refused', async () => {
    const first = hanging()
    const ended = stop({ ...first, isRepeatable: true })
    await later(LOCK_MS)
    stop({
      send: async () => ({ code: 1, message: '柜台繁忙' }),
      isRepeatable: true,
      refresh: () => new Promise((resolve) => setTimeout(resolve, 500)),
    })
    await later()
    first.settle(ok)
    await later()
    expect(ended.mock.calls).toEqual([[ok]])
  })
})

const late = { accepted: '已受理', text: '' }
test.each([
  ['a stop', { isRepeatable: true }, true, [HANGS], { code: 0 }],
  ['a start', { isSeen: true, late }, true, [HANGS], { code: 0 }],
  ['a start that failed', { isSeen: true, late }, '运行出错', [HANGS, 'error: 运行出错'], undefined],
])(
  '%s is over once the state shows it, though its response never comes',
  async (_case, options, shown, texts, result) => {
    let state: boolean | string = false
    const ended = stop({ ...options, send: () => new Promise<never>(() => undefined), check: async () => state })
    await later(LOCK_MS + 5000)
    expect(isUnderWay('stop 7')).toBe(true)
    state = shown
    await later(1000)
    expect({ said, calls: ended.mock.calls, isUnderWay: isUnderWay('stop 7') }).toEqual({
      said: texts,
      calls: [[result]],
      isUnderWay: false,
    })
  },
)

test("a system clock that is set back doesn't prolong the follow-up", async () => {
  stop({ send: lost, check: async () => false })
  await later(5000)
  vi.setSystemTime(Date.now() - 3600_000)
  await later(26_000)
  expect(isBusy('stop 7')).toBe(false)
})

test.each([
  ['follow-up', { send: lost, check: () => new Promise<never>(() => undefined) }],
  ['refresh', { refresh: () => new Promise<never>(() => undefined) }],
])('a read that hangs in the %s does not keep the record busy for good', async (_case, options) => {
  const ended = stop(options)
  await later(31_000)
  expect({ isBusy: isBusy('stop 7'), callCount: ended.mock.calls.length }).toEqual({ isBusy: false, callCount: 1 })
})

test('a refusal, and a command that never left, have failed; no state is read', async () => {
  const check = vi.fn()
  stop({ send: async () => ({ code: 1, message: '有在途委托' }), check })
  await later()
  const unsent = Object.assign(new Error(), { isAxiosError: true, outcome: 'not sent' })
  stop({ send: () => Promise.reject(unsent), check })
  await later()
  expect({ said, calls: check.mock.calls }).toEqual({
    said: ['error: 有在途委托', 'error: 策略停止失败：本地服务没有响应'],
    calls: [],
  })
})

test.each([
  ['运行出错', 'error: 运行出错'],
  [false, 'warning: 启动状态确认超时'],
])('an accepted command whose state says %s has not succeeded', async (state, text) => {
  const ended = stop({ check: async () => state, late: { text: '启动状态确认超时' } })
  await later(32_000)
  expect(said.at(-1)).toBe(text)
  expect(ended.mock.calls).toEqual([[undefined]])
})
