/*
 * Runs the cockpit's commands (start, stop, trade mode, cash transfer, deletion, strategy switch)
 * against a fake backend, and checks the requests sent and the toasts shown. A test sets the
 * answers in backend.routes or the state in backend.units, opens a cockpit, issues a command and
 * lets time pass with later. Many answers are delayed, lost or refused, because the commands must
 * then tell the result from the unit's state. Routes set before openCockpit also shape its first
 * reads; those set afterwards affect only what is read later, so the order of these lines matters.
 */
import { describe, expect, test, vi } from 'vitest'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isHeldBack } from '@/renderer/trading/shared/commands/under-way'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { notePress } from '@/renderer/utils/note-press'
import { after, backend, later, noResponse, ok, openCockpit } from '../testing/fake-cockpit'
import { canToggleRun, unitRunStateLabel } from '../units/run-state'
import { cashTransferLimit, checkCashTransfer } from './cash-transfer'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
// Without an answer queued by a test, confirmDialog returns undefined, which is not a yes.
vi.mock('@/renderer/ui/overlays/confirm', () => ({ confirmDialog: vi.fn() }))
// This id comes back as modifyUser and operator in the expected request bodies.
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
// By default the function that notePress returns says false: the user has not moved on since the
// press.
vi.mock('@/renderer/utils/note-press', () => ({ notePress: vi.fn(() => () => false) }))
vi.mock('@/renderer/shell/http', () => ({
  httpClient: vi.fn(),
  httpGet: vi.fn(),
  httpPost: vi.fn(),
  httpPut: vi.fn(),
  httpDelete: vi.fn(),
  isHttpRequestError: vi.fn(),
}))

/** One list for all tests: the client keeps it for a minute. */
const WORKFLOWS = [
  { id: 'w1', strategyVersionId: 'v9', name: '趋势' },
  { id: 'w2', workflowType: 'Agent' },
]

describe('a start', () => {
  test.each([
    [{ runtimeStatus: 'running' }, '策略已启动'],
    [{ runtimeError: '缺少行情' }, '策略启动失败，缺少行情'],
    [{}, '启动状态确认超时，请稍后刷新查看'],
  ])("is decided by the unit's state %o, and is sent once", async (state, text) => {
    const { run, unit } = await openCockpit()
    run.toggleUnitRun(unit())
    // The second press comes while the first start is under way; the single body expected at the
    // end shows that it sent nothing.
    run.toggleUnitRun(unit())
    await later(3000)
    // After three seconds the unit has reported nothing, so there is no toast yet and the unit
    // stays busy, although the request itself was answered.
    expect({ toasts: backend.toasts, isBusy: run.isBusy(unit()) }).toEqual({ toasts: [], isBusy: true })
    Object.assign(backend.units[0], state)
    // With the first 3 seconds this makes 31, long enough for the case without any state to end in
    // its timeout message.
    await later(28_000)
    expect({ toasts: backend.toasts, isBusy: run.isBusy(unit()) }).toEqual({ toasts: [text], isBusy: false })
    expect(backend.sent('/startTrade')).toEqual([
      { modifyUser: '7', productStrategyId: 11, confirmWorkflowDrift: false },
    ])
  })

  // Three different obstacles: a strategy list that is read but empty, a list that cannot be read,
  // and an account in direct_cli mode. The first two need different texts, since an unread list
  // does not prove that the strategy is missing.
  test.each([
    ['/strategies/list', ok([]), '未匹配到实盘策略 ID'],
    ['/strategies/list', { code: 1 }, '实盘策略列表读取失败，策略未启动'],
    ['/overview', ok([{ id: 1, accountCode: 'A', accountMode: 'direct_cli' }]), '关闭 CLI'],
  ])('is not sent when %s forbids it', async (path, body, text) => {
    backend.routes[path] = () => body
    const { run, unit } = await openCockpit()
    run.toggleUnitRun(unit())
    await later()
    expect({ sent: backend.sent('/startTrade'), last: backend.toasts.at(-1) }).toEqual({
      sent: [],
      last: expect.stringContaining(text),
    })
  })

  // The change may succeed or be refused, and may come from this cockpit or from the list of live
  // strategies; each must hold the start back while it is pending.
  test.each([
    ['mode', '/11/trade-mode', ok()],
    ['mode', '/11/trade-mode', { code: 1 }],
    ['strategy', '/assetUnits/1', ok()],
    ['strategy in its list', '', ok()],
  ])('does not overtake a pending change of the %s', async (kind, path, response) => {
    backend.routes['/workflows/list'] = () => ok(WORKFLOWS)
    backend.routes[path] = () => after(4000, response)
    const { run, mode, strategySwitch, unit } = await openCockpit()
    const startKey = listCommandKey('start', 11)
    if (kind === 'mode') void mode.changeTradeMode(unit(), 'signal_only')
    else if (path === '') {
      const send = () => after(4000, response) as Promise<typeof response>
      // Sends the change as another page would, with a key of its own. Only holdsBack ties it to
      // the start of strategy 11.
      void runCommand({ key: 'change', holdsBack: startKey, send, done: () => '', failed: '' })
    } else {
      await strategySwitch.openStrategySwitch(unit())
      strategySwitch.pickStrategy('v9')
      void strategySwitch.submitStrategySwitch()
      // The change goes on after its dialog is closed, and must still hold back the start.
      strategySwitch.close()
    }
    run.toggleUnitRun(unit())
    // Just before the answer at 4000 ms, so the change still has to count as pending; the 200 ms
    // further down pass that point.
    await later(3900)
    expect({
      label: unitRunStateLabel(unit()).action,
      canToggle: canToggleRun(unit()),
      isHeldBackInList: isHeldBack(startKey),
    }).toEqual({ label: '切换中…', canToggle: false, isHeldBackInList: true })
    await later(200)
    // The press made during the change was dropped, not queued: nothing is sent when the change
    // ends, and the start needs a new press.
    expect(backend.sent('/startTrade')).toEqual([])
    run.toggleUnitRun(unit())
    await later()
    expect(backend.sent('/startTrade')).toHaveLength(1)
  })

  test('tells that it was held back when its strategy, found only after the press, is being changed', async () => {
    backend.routes['/strategies/list'] = noResponse
    const { run, unit } = await openCockpit()
    // The cockpit opened without a strategy list, so the press has to read it first. Only then is
    // strategy 11 found, and the pending change with it, which is why the hold must be checked
    // again after that read.
    backend.routes['/strategies/list'] = () => ok([{ id: 11 }])
    const send = () => after(4000, ok()) as Promise<ReturnType<typeof ok>>
    void runCommand({ key: 'change', holdsBack: listCommandKey('start', 11), send, done: () => '', failed: '' })
    run.toggleUnitRun(unit())
    await later()
    expect({ sent: backend.sent('/startTrade'), last: backend.toasts.at(-1) }).toEqual({
      sent: [],
      last: '实盘修改正在保存，请在保存后启动',
    })
  })

  test('does not wait for a change of another unit while the strategies of neither are known', async () => {
    backend.routes['/strategies/list'] = () => ok([])
    backend.routes['/workflows/list'] = () => ok(WORKFLOWS)
    backend.routes['/assetUnits/1'] = () => after(4000, ok())
    const { units, strategySwitch, unit } = await openCockpit()
    await strategySwitch.openStrategySwitch(unit())
    strategySwitch.pickStrategy('v9')
    void strategySwitch.submitStrategySwitch()
    // Both units lack a known strategy. If that missing id were compared as a value, the change of
    // unit 1 would block unit 2 as well.
    expect([1, 2].map((id) => canToggleRun(units.findUnit(id)!))).toEqual([false, true])
  })

  test.each([false, true])(
    'asks about a workflow that was edited since, and is sent again only on: %s',
    async (isSure) => {
      // The backend answers 4102 until the body confirms the drift. A yes therefore sends false
      // and then true, a no sends false alone, and neither shows a toast, because the question has
      // already told the user.
      backend.routes['/startTrade'] = ({ confirmWorkflowDrift }) => (confirmWorkflowDrift ? ok() : { code: 4102 })
      vi.mocked(confirmDialog).mockResolvedValueOnce(isSure)
      const { run, unit } = await openCockpit()
      run.toggleUnitRun(unit())
      await later()
      const answers = backend.sent('/startTrade').map(({ confirmWorkflowDrift }) => confirmWorkflowDrift)
      expect({ answers, toasts: backend.toasts }).toEqual({ answers: isSure ? [false, true] : [false], toasts: [] })
    },
  )

  // The first id is 2^53 + 1, which a JavaScript number cannot hold: it would become
  // 9007199254740992. The second is no number at all. Both must stay strings on their way to the
  // request.
  test.each(['9007199254740993', 'st-01'])('names the strategy %s as it was received', async (id) => {
    backend.routes['/strategies/list'] = () => ok([{ id }])
    backend.units[0].strategyUnitId = id
    const { run, unit } = await openCockpit()
    run.toggleUnitRun(unit())
    await later()
    expect(backend.sent('/startTrade')).toMatchObject([{ productStrategyId: id }])
  })

  test('tells how it ended although the page was left, with its name, then reads nothing more', async () => {
    backend.units[0].assetUnitName = '沪铜'
    const { run, unit, leave } = await openCockpit()
    run.toggleUnitRun(unit())
    await later(1500)
    // The page is left before the unit reports RUNNING, so the confirmation has to go on without
    // it. The toast then carries the unit's name, as its page is no longer there to show which one
    // is meant.
    leave()
    backend.units[0].runtimeStatus = 'RUNNING'
    await later(1500)
    // Emptied after the result is known, so the 40 seconds that follow count only reads that
    // should no longer happen.
    backend.requests = []
    await later(40_000)
    expect({ requests: backend.requests, toasts: backend.toasts }).toEqual({
      requests: [],
      toasts: ['沪铜：策略已启动'],
    })
  })

  test.each([
    ['never comes', new Promise(() => undefined), []],
    // It may have started the unit again.
    ['says yes', ok(), ['较早的策略启动请求刚刚完成，正在再次叫停', '已提交停止请求，请等待策略停止']],
    ['says no', { code: 1 }, []],
  ])(
    'whose response %s does not keep the running unit from being stopped, and is over then',
    async (_case, response, texts) => {
      // Keeps the resolver of the start request, so the test can answer the start after the stop
      // is finished.
      let respond = (_response: unknown) => {}
      backend.routes['/startTrade'] = () => new Promise((resolve) => (respond = resolve))
      const { run, unit } = await openCockpit()
      run.toggleUnitRun(unit())
      backend.units[0].runtimeStatus = 'RUNNING'
      await later(2000)
      // The unit is running by now, so this press asks for a stop instead of being swallowed as a
      // repeated start.
      run.toggleUnitRun(unit())
      backend.units[0].runtimeStatus = 'STOPPED'
      await run.confirmStop()
      await later()
      expect({ sent: backend.sent('/stopTrade').length, isBusy: run.isBusy(unit()) }).toEqual({
        sent: 1,
        isBusy: false,
      })
      // A late yes may mean that the unit was started after the stop, so it is stopped once more
      // and both steps are told. A late refusal adds nothing. Resolving with a promise that never
      // settles leaves the request open, which is how the first case passes through the same line.
      respond(response)
      await later(60_000)
      expect(backend.toasts).toEqual(['已提交停止请求，请等待策略停止', ...texts])
    },
  )

  test('is over when the list of live strategies has stopped the strategy', async () => {
    const { run, unit } = await openCockpit()
    run.toggleUnitRun(unit())
    await later(2000)
    // Naming the start key under ends lets a stop sent from elsewhere finish the start that this
    // cockpit is still waiting for.
    const [key, ends] = [listCommandKey('stop', 11), listCommandKey('start', 11)]
    await runCommand({ key, ends, send: async () => ({ code: 0 }), done: () => '', failed: '结束实盘失败!' })
    await later()
    expect(run.isBusy(unit())).toBe(false)
  })

  test('is not called failed by what the page knew before, when it is left during a read', async () => {
    backend.units[0].runtimeError = '昨天的错误'
    const { run, unit, leave } = await openCockpit()
    // The backend drops yesterday's error when it accepts the start, so only the page's older copy
    // still holds it.
    backend.routes['/startTrade'] = () => {
      delete backend.units[0].runtimeError
      return ok()
    }
    // The clone fixes the units as they are when the read is sent. Without it the answer, 100 ms
    // later, would already contain changes made in between.
    backend.routes['/assetUnits'] = () => after(100, ok(structuredClone(backend.units)))
    run.toggleUnitRun(unit())
    // Halfway through the 100 ms read, so the page goes while its answer is still on the way.
    await later(50)
    leave()
    backend.units[0].runtimeStatus = 'RUNNING'
    await later(2000)
    expect(backend.toasts).toEqual(['策略已启动'])
  })

  test('whose response was lost is confirmed by its state, not by the error of an earlier run', async () => {
    backend.units[0].runtimeError = '昨天的错误'
    backend.routes['/startTrade'] = noResponse
    const { run, unit } = await openCockpit()
    run.toggleUnitRun(unit())
    await later(2000)
    // The old runtimeError is still on the unit, but without a response it cannot be told from a
    // new one. So the result is called unknown, and RUNNING decides it a second later.
    expect(backend.toasts).toEqual(['策略启动结果未知，正在核对实际状态'])
    backend.units[0].runtimeStatus = 'RUNNING'
    await later(1000)
    expect(backend.toasts.slice(1)).toEqual(['策略已启动'])
  })
})

test('a stop whose response was lost is not called done while the backend starts the unit again', async () => {
  backend.units[0].runtimeStatus = 'RUNNING'
  backend.routes['/stopTrade'] = noResponse
  const { run, unit } = await openCockpit()
  run.toggleUnitRun(unit())
  void run.confirmStop()
  // STARTING is not a stopped state. Taking any departure from RUNNING as proof would report a
  // stop that did not last.
  backend.units[0].runtimeStatus = 'STARTING'
  await later(3000)
  expect(backend.toasts).toEqual([expect.stringMatching(/^策略停止尚未确认，/)])
})

describe('while the strategies cannot be read', () => {
  // A promise that never settles: unlike a refusal, it gives the code no error to react to.
  const hangs = () => new Promise(() => undefined)

  test('the units are shown without their modes, and what ran before can be stopped', async () => {
    // This first cockpit reads the strategies normally. The second one cannot, and finds id 11 for
    // its stop only because that knowledge outlives the cockpit that gained it.
    await openCockpit()
    backend.units[0].runtimeStatus = 'RUNNING'
    backend.routes['/strategies/list'] = hangs
    const { run, unit } = await openCockpit()
    expect(unit()).toMatchObject({ assetUnitId: 1, tradeMode: undefined })
    run.toggleUnitRun(unit())
    await run.confirmStop()
    expect(backend.sent('/stopTrade')).toMatchObject([{ productStrategyId: 11 }])
  })

  // A start is given up if the user has moved on during the read, as it would come unexpectedly. A
  // stop is sent all the same.
  test.each([
    ['start', false, 1],
    ['start', true, 0],
    ['stop', true, 1],
  ] as const)(
    'a %s reads them again; when the user has moved on (%s), it is sent %i times',
    async (action, hasMovedOn, times) => {
      // No other test here uses 21, so an id remembered from an earlier cockpit cannot take its
      // place and the list really has to be read.
      backend.units[0].strategyUnitId = 21
      backend.routes['/strategies/list'] = hangs
      const { run, unit } = await openCockpit()
      backend.routes['/strategies/list'] = () => after(100, ok([{ id: 21 }]))
      vi.mocked(notePress).mockReturnValueOnce(() => hasMovedOn)
      if (action === 'stop') void run.stop(unit())
      else run.toggleUnitRun(unit())
      // Exactly the delay of the strategy list, after which the command has its id.
      await later(100)
      expect(backend.sent(`/${action}Trade`)).toHaveLength(times)
    },
  )

  test('signals-only reads them again', async () => {
    backend.routes['/strategies/list'] = hangs
    const { mode, unit } = await openCockpit()
    // The first read still hangs, so sending the mode depends on a new read that gets this answer.
    backend.routes['/strategies/list'] = () => ok([{ id: 11 }])
    await mode.changeTradeMode(unit(), 'signal_only')
    expect(backend.sent('/11/trade-mode')).toHaveLength(1)
  })
})

test('what was started, switched or stopped is confirmed also while the accounts hang', async () => {
  const strategy = { id: 11, tradeMode: 'auto_approved' }
  // Each read gets its own copy. Otherwise changing strategy.tradeMode below would also change
  // what the page had received earlier.
  backend.routes['/strategies/list'] = () => ok([{ ...strategy }])
  const { run, mode, unit } = await openCockpit()
  backend.routes['/overview'] = () => new Promise(() => undefined)
  run.toggleUnitRun(unit())
  backend.units[0].runtimeStatus = 'RUNNING'
  await later(1000)
  // Neither command gets a response from here on, so only the state read afterwards can confirm
  // them, and that read must not wait for the accounts.
  Object.assign(backend.routes, { '/trade-mode': noResponse, '/stopTrade': noResponse })
  void mode.changeTradeMode(unit(), 'signal_only')
  strategy.tradeMode = 'signal_only'
  await later(1000)
  void run.stop(unit())
  backend.units[0].runtimeStatus = 'STOPPED'
  await later(1000)
  // Each lost response is first reported as unconfirmed and then settled, in this order; the start
  // was answered and needs one toast.
  expect(backend.toasts).toEqual([
    '策略已启动',
    expect.stringMatching(/^下单模式切换尚未确认/),
    '下单模式已切换',
    expect.stringMatching(/^策略停止尚未确认/),
    '已提交停止请求，请等待策略停止',
  ])
})

test('signals-only without a response is not confirmed by a mode that was read before', async () => {
  backend.routes['/strategies/list'] = () => ok([{ id: 11, tradeMode: 'signal_only' }])
  const { mode, unit } = await openCockpit()
  // The strategy list stops answering as well. The signal_only read at opening is older than the
  // command and proves nothing about it, so the result has to end as unknown.
  Object.assign(backend.routes, { '/trade-mode': noResponse, '/strategies/list': noResponse })
  void mode.changeTradeMode(unit(), 'signal_only')
  await later(40_000)
  expect(backend.toasts.at(-1)).toMatch(/^下单模式切换结果未知/)
})

test('signals-only applies at once, even when the reload fails; automatic orders ask first', async () => {
  const { mode, unit } = await openCockpit()
  backend.routes['/overview'] = () => ({ code: 1 })
  await mode.changeTradeMode(unit(), 'signal_only')
  // The reload through /overview was refused, so the new mode can only come from the accepted
  // command itself.
  expect(unit().tradeMode).toBe('signal_only')
  await mode.changeTradeMode(unit(), 'auto_approved')
  // Still one request: asking for automatic orders only opens the question, and confirmAutoMode
  // sends them.
  expect(backend.sent('/11/trade-mode')).toHaveLength(1)
  await mode.confirmAutoMode()
  expect(backend.sent('/11/trade-mode')).toMatchObject([
    { tradeMode: 'signal_only', riskAcknowledged: false, performanceResetPolicy: undefined },
    { tradeMode: 'auto_approved', riskAcknowledged: true, performanceResetPolicy: 'START_NEW_CYCLE' },
  ])
})

test('signals-only can be sent again after ten seconds', async () => {
  backend.units[0].runtimeStatus = 'RUNNING'
  backend.routes['/11/trade-mode'] = () => new Promise(() => undefined)
  const { mode, unit } = await openCockpit()
  // The presses fall at 0, 9900 and 10000 ms. The second is still held back by the unanswered
  // first, the third is let through, which makes two requests.
  for (const wait of [9900, 100, 0]) {
    void mode.changeTradeMode(unit(), 'signal_only')
    await later(wait)
  }
  expect({ sent: backend.sent('/11/trade-mode').length, last: backend.toasts.at(-1) }).toEqual({
    sent: 2,
    last: expect.stringMatching(/^下单模式切换尚未确认，/),
  })
})

test('signals-only outlasts automatic orders that were asked for before, but take effect later', async () => {
  const present = { id: 11, tradeMode: 'signal_only' }
  backend.routes['/strategies/list'] = () => ok([{ ...present }])
  backend.routes['/11/trade-mode'] = async ({ tradeMode }) => {
    // The automatic mode takes effect at 5 seconds, after signals-only was sent at 1 second, and
    // would overwrite it.
    if (tradeMode === 'auto_approved') await after(5000, undefined)
    present.tradeMode = String(tradeMode)
    return ok()
  }
  const { mode, unit } = await openCockpit()
  await mode.changeTradeMode(unit(), 'auto_approved')
  void mode.confirmAutoMode()
  await later(1000)
  void mode.changeTradeMode(unit(), 'signal_only')
  await later(60_000)
  const sent = backend.sent('/11/trade-mode').map(({ tradeMode }) => tradeMode)
  // The second signal_only is the repair: it is sent again after the late automatic mode has
  // arrived, so that backend and page both end on the mode asked for last.
  expect({ sent, present: present.tradeMode, shown: unit().tradeMode }).toEqual({
    sent: ['auto_approved', 'signal_only', 'signal_only'],
    present: 'signal_only',
    shown: 'signal_only',
  })
})

describe('a cash transfer', () => {
  // The refused texts cover a third decimal, zero, a minus sign, an exponent, a comma before two
  // digits, and full-width digits and comma. The last two cases are well formed but lie above the
  // limit of their own direction.
  test.each([
    ...['100.555', '0', '-5', '1e2', '1,50', '１００', '1，00'].map(
      (text) => ['DEPOSIT', text, '请输入正确的正数金额，最多保留两位小数'] as const,
    ),
    ['DEPOSIT', '900.01', '入金金额不能超过当前可用上限 ¥900.00'] as const,
    ['WITHDRAW', '401', '出金金额不能超过当前可用上限 ¥400.00'] as const,
  ])('%s of %s is refused', async (direction, text, warning) => {
    // The cash is given as a string here, yet the limit has to be compared and shown as an amount,
    // ¥400.00.
    backend.units[0].availableCash = '400'
    const { cash, unit } = await openCockpit()
    cash.openCashTransfer(unit())
    await cash.submitCashTransfer(direction, text)
    expect({ toasts: backend.toasts, sent: backend.sent('/cashTransfer') }).toEqual({ toasts: [warning], sent: [] })
  })

  // 1.15 guards against binary fractions: 1.15 * 100 is 114.99999999999999, so plainly cutting
  // that product would offer 1.14.
  test.each([
    [12345.6789, 12345.67],
    [1.15, 1.15],
    [-3, 0],
    [undefined, undefined],
  ])('of %d in cash offers %d, which is accepted', async (availableCash, limit) => {
    const { unit } = await openCockpit()
    const transfer = { direction: 'WITHDRAW' as const, unit: { ...unit(), availableCash } }
    expect(cashTransferLimit(transfer)).toBe(limit)
    // Whatever is offered as the limit must itself pass the check. Limits of 0 and undefined are
    // left out, as neither is an amount to send.
    if (limit) expect(checkCashTransfer(transfer, String(limit))).toEqual({ amount: limit })
  })

  test('goes once, to the unit of its dialog although a poll has selected another', async () => {
    const { cash, unit } = await openCockpit()
    cash.openCashTransfer(unit())
    // With unit 1 gone from the backend, a poll during the next 10 seconds selects unit 2 while
    // the dialog still belongs to unit 1.
    backend.units.shift()
    await later(10_000)
    expect(unit().assetUnitId).toBe(2)
    backend.routes['/cashTransfer'] = () => after(100, ok())
    // The second press comes before the first is answered and must not move the money twice. The
    // typed ' 1,000.5 ' is sent as 1000.5.
    for (const _press of [1, 2]) void cash.submitCashTransfer('WITHDRAW', ' 1,000.5 ')
    await later(100)
    expect(backend.sent('/1/cashTransfer')).toEqual([
      { adjustmentType: 'WITHDRAW', amount: 1000.5, operator: '7', reason: '实盘列表页面出金' },
    ])
    expect({ unit: cash.unit.value, toasts: backend.toasts }).toEqual({ unit: undefined, toasts: ['出金完成'] })
  })

  test('whose response is lost is in doubt until the next one, which asks first if it goes the same way', async () => {
    const DOUBT = '上一笔入金 800 元结果未知，可能已经到账。请先核对资金单元权益'
    // The reset drops calls and answers left by earlier tests, since the calls are counted below.
    // The first question gets a no, the second a yes.
    vi.mocked(confirmDialog).mockReset().mockResolvedValueOnce(false).mockResolvedValueOnce(true)
    const { cash, unit } = await openCockpit()
    const press = async (direction: 'DEPOSIT' | 'WITHDRAW', amount: string) => {
      cash.openCashTransfer(unit())
      await cash.submitCashTransfer(direction, amount)
      await later()
    }
    backend.routes['/cashTransfer'] = () => {
      // The money arrives although the response is lost, which is why the doubt asks the user to
      // check the balance.
      backend.units[0].availableCash = 800
      return noResponse()
    }
    await press('DEPOSIT', '800')
    expect(backend.toasts).toEqual([DOUBT])
    // The same amount again is another transfer, too.
    await press('DEPOSIT', '800')
    // The question was answered with no, so the doubt stays and no second deposit is sent; the new
    // cash of 800 is shown all the same.
    expect({ doubt: cash.doubtOf(unit()), cash: unit().availableCash }).toEqual({ doubt: DOUBT, cash: 800 })
    expect(backend.sent('/cashTransfer')).toHaveLength(1)

    backend.routes['/cashTransfer'] = () => ok()
    // The opposite direction cannot repeat the doubtful deposit, so it goes without a question and
    // leaves the doubt standing.
    await press('WITHDRAW', '100')
    expect(confirmDialog).toHaveBeenCalledTimes(1)
    // The first of these deposits asks, gets the yes and ends the doubt; the second goes without
    // asking. With the lost deposit and the withdrawal that makes four requests and two questions.
    for (const _press of [1, 2]) await press('DEPOSIT', '100')
    expect(backend.sent('/cashTransfer')).toHaveLength(4)
    expect({ doubt: cash.doubtOf(unit()), asked: vi.mocked(confirmDialog).mock.calls.length }).toEqual({
      doubt: undefined,
      asked: 2,
    })
  })

  test('that is answered late is no longer in doubt', async () => {
    vi.mocked(confirmDialog).mockReset()
    const { cash, unit } = await openCockpit()
    cash.openCashTransfer(unit())
    backend.routes['/cashTransfer'] = () => after(50_000, ok())
    void cash.submitCashTransfer('DEPOSIT', '800')
    // At 45 seconds the transfer already counts as unknown, but its request is still open. The
    // answer at 50 seconds must clear the doubt, or the next deposit would ask for no reason.
    await later(45_000)
    expect(cash.doubtOf(unit())).toMatch(/^上一笔入金 800 元结果未知/)
    await later(5000)
    expect(cash.doubtOf(unit())).toBeUndefined()
    backend.routes['/cashTransfer'] = () => ok()
    await cash.submitCashTransfer('DEPOSIT', '800')
    expect(confirmDialog).not.toHaveBeenCalled()
  })

  test('that ends beside the dialog of another unit names its own, and leaves the amount typed there', async () => {
    backend.units[0].assetUnitName = '沪铜'
    const { cash, unit, selectUnit } = await openCockpit()
    // Once with success and once with a lost response, as both kinds of message must name the unit
    // they belong to.
    for (const outcome of [() => ok(), noResponse]) {
      selectUnit(1)
      backend.routes['/cashTransfer'] = () => after(100, undefined).then(outcome)
      cash.openCashTransfer(unit())
      void cash.submitCashTransfer('DEPOSIT', '800')
      // Unit 2 and its dialog are opened within the 100 ms before the answer for unit 1 comes.
      selectUnit(2)
      cash.openCashTransfer(unit())
      await later(100)
    }
    expect(backend.toasts).toEqual(['沪铜：入金完成', expect.stringMatching(/^沪铜：上一笔入金 800 元结果未知/)])
  })
})

test('a refused deletion shows its checks and keeps the question open', async () => {
  backend.routes['/assetUnits/1'] = () => ({
    code: 1,
    data: { checks: [{ message: '有持仓' }, { message: '有委托' }] },
  })
  const { deletion, unit } = await openCockpit()
  deletion.requestDelete(unit())
  await deletion.confirmDelete()
  // The messages of all failed checks are joined into one toast.
  expect(backend.toasts).toEqual(['删除资产单元失败，有持仓；有委托'])
  expect(deletion.unit.value).toBeDefined()
})

test('a running unit switches only after a successful stop, and to a workflow by its own id', async () => {
  backend.units[0].runtimeStatus = 'RUNNING'
  backend.routes['/workflows/list'] = () => ok(WORKFLOWS)
  backend.routes['/stopTrade'] = () => ({ code: 1 })
  const { strategySwitch: dialog, unit } = await openCockpit()
  await dialog.openStrategySwitch(unit())
  await dialog.confirmStopFirst()
  // After a refused stop the question stays open for another try, and the switch dialog must not
  // open, since the unit is still running.
  expect(dialog.stopFirst.value).toBeDefined()
  expect(dialog.unit.value).toBeUndefined()

  backend.routes['/stopTrade'] = () => ok()
  await dialog.confirmStopFirst()
  // Of the two workflows only w1 is offered, under the key v9 from its strategyVersionId. The
  // request below must still name it by its own id, w1.
  expect(dialog.options.value.map(({ key }) => key)).toEqual(['v9'])
  dialog.pickStrategy('v9')
  await dialog.submitStrategySwitch()
  expect(backend.sent('/assetUnits/1')).toMatchObject([
    { strategySource: 'WORKFLOW', workflowId: 'w1', strategyName: '趋势' },
  ])
})

test('workflows are offered although the research versions cannot be read, which is told in their own list', async () => {
  backend.routes['/workflows/list'] = () => ok([{ id: 'w1', name: '趋势' }])
  // Only the research versions fail. Their message must wait until the user turns to that kind of
  // strategy and must not hide the workflows, which were read without trouble.
  backend.routes['/researchStrategyVersions'] = () => ({ code: 1, message: '投研服务拒绝访问' })
  const { strategySwitch: dialog, unit } = await openCockpit()
  await dialog.openStrategySwitch(unit())
  expect(dialog.options.value).toMatchObject([{ name: '趋势' }])
  dialog.chooseStrategyKind('dialogue')
  await later()
  expect(dialog.strategies.value.failure).toBe('投研服务拒绝访问')
  expect(dialog.placeholder.value).toBe('策略加载失败')
})

test('a start or stop without an id, which would act on every strategy, is never sent', async () => {
  // NaN and 0 must be rejected before anything is sent; the empty request list proves that the
  // backend was not the one to refuse.
  await expect(liveTradingApi.startStrategy(NaN, '7')).rejects.toThrow()
  await expect(liveTradingApi.stopStrategy(0, '7')).rejects.toThrow()
  expect(backend.requests).toEqual([])
})
