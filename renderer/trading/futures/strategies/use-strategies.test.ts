/*
 * Runs the strategy page's state and its start and stop commands on fake timers against a
 * simulated server. beforeEach creates the state in an effect scope and lets its first reads
 * finish. The tests then move the clock so that polls fire, and compare the shown log lines, the
 * requests and the toasts. Commands under way are kept in a registry outside the scope, which is
 * cleared after each test so that one left unanswered cannot hold back the next test's commands.
 */
import { effectScope, type EffectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { toast } from '@/renderer/ui/overlays/toast'
import { ALL, firmofferApi } from '@/renderer/trading/api/futures-api'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { commandsUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { useStrategies } from './use-strategies'
import { useStrategyRuns } from './use-strategy-runs'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { error: vi.fn(), success: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
vi.mock('@/renderer/ui/overlays/confirm', () => ({ confirmDialog: vi.fn() }))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
vi.mock('../disconnect-sound', () => ({ playDisconnectSound: vi.fn() }))

const readList = vi.spyOn(firmofferApi, 'getFirmofferList')
const readLog = vi.spyOn(firmofferApi, 'getFirmofferLogInfo')
const startFirmoffer = vi.spyOn(firmofferApi, 'startFirmoffer')
const stopFirmoffer = vi.spyOn(firmofferApi, 'stopFirmoffer')

const strategies = [{ id: 1 }, { id: 2 }] as never
/**
 * The id of the newest line in the simulated log. Raising it makes new lines appear at the next
 * poll.
 */
let newest: number
let scope: EffectScope
let page: ReturnType<typeof useStrategies>
/**
 * The async variant also runs promise callbacks, so even pass() without a time lets answers that
 * are ready arrive.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const shownIds = () => page.log.lines.value.map(({ id }) => id)
/**
 * Counts down and includes both ends: range(103, 101) gives 103, 102, 101.
 */
const range = (from: number, to: number) => Array.from({ length: from - to + 1 }, (_, at) => from - at)
const logOf = (ids: number[]) => ({
  code: 0,
  data: { logs: ids.map((id) => ({ id, message: '', createdAt: '', level: 1 })) },
})

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  newest = 100
  readList.mockResolvedValue({ code: 0, data: strategies })
  // Like a paged log, it gives up to `count` ids below lastId, or from the newest without one, and
  // stops at 1. With lastId 81 and count 20 it gives 80 to 61.
  readLog.mockImplementation(async ({ lastId, count }) => {
    const from = lastId ? Number(lastId) - 1 : newest
    const ids = range(from, Math.max(1, from - count + 1))
    return logOf(ids)
  })
  scope = effectScope()
  page = scope.run(useStrategies)!
  await pass()
})
afterEach(() => {
  scope.stop()
  commandsUnderWay.clear()
  vi.useRealTimers()
})

test('the log grows at both ends without gaps or duplicates', async () => {
  await page.log.loadMore()
  newest = 103
  await pass(5000)
  expect(shownIds()).toEqual(range(103, 61))
})

test('the oldest lines are pushed out only while nobody reads them, and leave no gap', async () => {
  const { lines, isReadingOlder, loadMore, reload } = page.log
  newest = 2000
  await reload()
  // The reload shows 2000 to 1981, and fifty pages of 20 lines reach down to 981, which makes 1020
  // lines.
  for (let count = 0; count < 50; count++) await loadMore()
  isReadingOlder.value = true
  newest = 2005
  await pass(5000)
  // While older lines are being read nothing is cut, so the five new lines bring the total to
  // 1025.
  expect(shownIds()).toEqual(range(2005, 981))

  isReadingOlder.value = false
  let respondLate = () => {}
  // This answer is consumed by the loadMore below and held back, while the poll after it gets the
  // usual one.
  readLog.mockImplementationOnce(() => new Promise((resolve) => (respondLate = () => resolve(logOf(range(980, 961))))))
  const late = loadMore()
  newest = 2006
  await pass(5000)
  respondLate()
  await late
  // The poll has cut the log to 1000 lines, down to 1007. The late page starts at 980, so adding
  // it would leave out 1006 to 981; it is dropped.
  expect(shownIds()).toEqual(range(2006, 1007))
  await loadMore()
  // The next page continues at 1006, and its 20 lines come on top of the 1000.
  expect(lines.value).toHaveLength(1020)
})

test('after more new lines than one read brings, the log starts anew rather than with a gap', async () => {
  newest = 300
  await pass(5000)
  // The poll brings 50 lines, which end at 251 and do not reach the old 100. The old lines are
  // dropped, and older ones are then loaded from 251 on.
  expect(shownIds()).toEqual(range(300, 251))
  await page.log.loadMore()
  expect(shownIds()).toEqual(range(300, 231))
})

test('a log that cannot be read is not shown as empty', async () => {
  const { log } = page
  readLog.mockRejectedValue(new Error('服务异常'))
  page.select(2)
  // Checked before any time passes: the selection itself must start the read, without waiting for
  // a poll.
  expect(log.reads.loading).toBe(true)
  await pass()
  expect(log.reads).toMatchObject({ loading: false, failure: '服务异常' })
  readLog.mockResolvedValue(logOf([]))
  await pass(5000)
  // An empty answer is a success and removes the failure, though there are still no lines.
  expect(log.reads).toMatchObject({ loading: false, failure: '' })
})

test('a log whose newest lines cannot be read says so until they come', async () => {
  const { log } = page
  readLog.mockRejectedValueOnce(new Error('服务异常'))
  await pass(5000)
  // The 20 lines from before stay on the screen beside the failure.
  expect({ failure: log.reads.failure, count: shownIds().length }).toEqual({ failure: '服务异常', count: 20 })
  await pass(5000)
  expect(log.reads.failure).toBe('')
})

test('a search shows only its results, even with a poll in flight', async () => {
  let respondTail = (_response: object) => {}
  // Holds back the answer to the next poll, so that it arrives only after the search has replaced
  // the log.
  readLog.mockImplementationOnce(() => new Promise((resolve) => (respondTail = resolve as never)))
  await pass(5000)
  await page.log.search({ keyword: '止损' })
  respondTail({ code: 0, data: { logs: [{ id: 500 }] } })
  await pass(20_000)
  expect(shownIds()).toEqual(range(100, 81))
  expect(readLog).toHaveBeenLastCalledWith(
    expect.objectContaining({ keyword: '止损', lastId: null }),
    expect.anything(),
  )
})

test('a strategy that has left the list stays selected; an empty list selects none', async () => {
  page.select(2)
  readList.mockResolvedValueOnce({ code: 0, data: [{ id: 1 }] as never })
  await page.load()
  // The id is kept although no entry of the list matches it any more.
  expect({ selectedId: page.selectedId.value, selected: page.selected.value }).toEqual({
    selectedId: 2,
    selected: undefined,
  })
  readList.mockResolvedValueOnce({ code: 0, data: [] })
  await page.load()
  expect(page.selectedId.value).toBeNull()
  // The list has its usual two entries again, and with nothing selected the first one is taken.
  await page.load()
  expect(page.selectedId.value).toBe(1)
})

test('a strategy does not start while a change of it is being saved', async () => {
  const { start } = useStrategyRuns(page)
  const saving = runCommand({
    key: 'change',
    holdsBack: listCommandKey('start', 2),
    // The save is never answered, so it holds back the start of strategy 2 until the command stops
    // waiting.
    send: () => new Promise(() => undefined),
    done: () => '',
    failed: '',
  })
  // Starting all would include strategy 2, so it is held back as well.
  for (const target of [2, ALL] as const) await start(target)
  expect(startFirmoffer).not.toHaveBeenCalled()
  // After this time the command has given up on its answer. Without it, the await below would
  // never end.
  await pass(40_000)
  await saving
  startFirmoffer.mockResolvedValueOnce({ code: 0 })
  await start(2)
  expect(startFirmoffer).toHaveBeenCalledOnce()
})

test('a changed workflow starts only after the user has agreed', async () => {
  const { start } = useStrategyRuns(page)
  startFirmoffer.mockResolvedValue({ code: 4102 })
  vi.mocked(confirmDialog).mockResolvedValueOnce(false)
  await start(ALL)
  // Declined, so the first request stays the only one, and it carries no consent.
  expect(startFirmoffer).toHaveBeenCalledExactlyOnceWith({ productStrategyId: ALL, modifyUser: '7' })

  // The first answer asks for consent, and the second belongs to the repeated request that carries
  // it.
  startFirmoffer.mockResolvedValueOnce({ code: 4102 }).mockResolvedValueOnce({ code: 0 })
  vi.mocked(confirmDialog).mockResolvedValueOnce(true)
  page.select(2)
  await start(2)
  const agreed = { productStrategyId: 2, modifyUser: '7', confirmWorkflowDrift: true }
  expect(startFirmoffer).toHaveBeenLastCalledWith(agreed)
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('启动实盘成功!')
  // The refusal that led to the question is not reported as an error.
  expect(toast.error).not.toHaveBeenCalled()
})

test('a changed workflow is not asked about once everything was stopped', async () => {
  const { start, stop } = useStrategyRuns(page)
  let refuse = () => {}
  // Keeps the refusal back until the stop has been issued. The stop itself is never answered, so
  // issuing it must be enough to suppress the question.
  startFirmoffer.mockReturnValueOnce(new Promise((resolve) => (refuse = () => resolve({ code: 4102 }))))
  stopFirmoffer.mockReturnValueOnce(new Promise(() => undefined))
  const starting = start(2)
  void stop(ALL)
  refuse()
  await starting
  expect(confirmDialog).not.toHaveBeenCalled()
})

test('a question about a strategy that is not on the screen names it', async () => {
  readList.mockResolvedValue({ code: 0, data: [{ id: 1 }, { id: 2, name: '对冲一号' }] as never })
  await page.load()
  startFirmoffer.mockResolvedValue({ code: 4102 })
  await useStrategyRuns(page).start(2)
  // Strategy 2 is not the selected one, so the message has to begin with its name.
  expect(vi.mocked(confirmDialog).mock.lastCall?.[0].message).toMatch(/^对冲一号：检测到该实盘/)
})

// State 0 is at rest, so the stop is taken to have worked. State 3 is an unreachable broker, where
// the strategy still runs, so no success may be told.
test.each([
  [0, 1],
  [3, 0],
])('after a lost response, a strategy in state %i counts as stopped %i times', async (status, times) => {
  readList.mockResolvedValue({ code: 0, data: [{ id: 1, status }] as never })
  // The error leaves open whether the server acted, so the outcome has to be found in the list's
  // status.
  stopFirmoffer.mockRejectedValue(Object.assign(new Error(), { isAxiosError: true, outcome: 'unknown' }))
  const stopping = useStrategyRuns(page).stop(1)
  await pass(40_000)
  await stopping
  expect(toast.info).toHaveBeenCalledTimes(times)
})

test('a start that is answered only after the stop is told, as it may have started the strategy again', async () => {
  readList.mockResolvedValue({ code: 0, data: [{ id: 1, name: '对冲一号', status: 0 }] as never })
  await page.load()
  let respond = (_response: { code: number }) => {}
  startFirmoffer.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
  stopFirmoffer.mockResolvedValue({ code: 0 })
  const { start, stop } = useStrategyRuns(page)
  void start(1)
  await stop(1)
  // The start was sent first but is answered last. It gets a warning and not a second success
  // message, because the strategy may be running against the user's latest wish.
  respond({ code: 0 })
  await pass()
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('结束实盘成功!')
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^对冲一号：较早的启动实盘请求刚刚完成/))
})

test.each([
  ['one strategy', 2],
  ['all strategies', ALL],
] as const)(
  'a start of %s is told at once; what runs only after the emergency stop is stopped again, without covering the page',
  async (_case, target) => {
    const [early, late] = [
      { id: 1, status: 2 },
      { id: 2, status: 2 },
    ]
    // Each read returns copies, so a changed status reaches the page only with the next poll and
    // not through a shared object.
    readList.mockImplementation(async () => ({ code: 0, data: [{ ...early }, { ...late }] as never }))
    await page.load()
    startFirmoffer.mockResolvedValue({ code: 0 })
    stopFirmoffer.mockResolvedValue({ code: 0 })
    await useStrategyRuns(page).start(target)
    // Both strategies still have status 2, pending start, so the success is told without waiting
    // for them to run.
    expect(toast.success).toHaveBeenCalledOnce()
    // This one runs before the emergency stop, so it must not be stopped a second time afterwards.
    early.status = 1
    await pass(5000)
    await runCommand({ key: 'emergency', ends: 'start', send: async () => ({ code: 0 }), done: () => '', failed: '' })
    await pass(15_000)
    // The other strategy is still pending, and as long as it does not run there is nothing to
    // stop.
    expect(stopFirmoffer).not.toHaveBeenCalled()
    // Only now does it run, after the emergency stop, and the next polls must notice that and stop
    // it exactly once.
    late.status = 1
    await pass(10_000)
    expect(stopFirmoffer).toHaveBeenCalledExactlyOnceWith({ productStrategyId: 2, modifyUser: '7' }, false)
  },
)
