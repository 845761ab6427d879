/*
 * Runs the accounts page's composables in Node against a mocked HTTP layer and a fake clock. A
 * test sets `listed` to what the backend would return, moves the clock, and then checks the
 * toasts, the page's state and the requests sent. The page lives in an effect scope, so stopping
 * the scope stands for leaving the page. The commands under way are kept in a module outside that
 * scope, which is how a command can finish after the page is gone, and why they are cleared after
 * each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { httpGet, httpPost, httpPut } from '@/renderer/shell/http'
import { commandsUnderWay, isBusy } from '@/renderer/trading/shared/commands/under-way'
import { toast } from '@/renderer/ui/overlays/toast'
import { hasCommand, runs } from './account-state'
import { useAccessMode } from './use-access-mode'
import { useAccountsPage } from './use-accounts-page'
import { useConnectionActions } from './use-connection-actions'

vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
vi.mock('@/renderer/shell/http', () => ({
  httpGet: vi.fn(),
  httpPost: vi.fn(),
  httpPut: vi.fn(),
  // Here an error counts as a request error as soon as it has an `outcome`; a test makes one by
  // adding that property to a plain error.
  isHttpRequestError: (error: object) => 'outcome' in error,
}))
const get = vi.mocked(httpGet)
/**
 * Grouped by kind and not by time: errors, then warnings, then successes. Info toasts are left out
 * and checked on their own.
 */
const toasts = () => [toast.error, toast.warning, toast.success].flatMap((show) => vi.mocked(show).mock.calls.flat())
/**
 * Moves the fake clock and lets pending promises continue; with 0 it only settles what is already
 * due.
 */
const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** The overview that the backend returns; an Error makes the request fail. */
let listed: object[] | Error
/**
 * The slash and the small letter matter: `/partitionOverview` does not end with `/overview`, so
 * ledger reads are not counted here.
 */
const reads = () => get.mock.calls.filter(([url]) => url.endsWith('/overview')).length
const ledgerReads = () => get.mock.calls.filter(([url]) => url.endsWith('/partitionOverview')).map(([url]) => url)

let scope: EffectScope
let page: ReturnType<typeof useAccountsPage>
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  // Node has no document. This one can take listeners, and its `hidden` flag lets a test pretend
  // that the window is minimised.
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  // `listed` is looked up at each request, so a new value shows in the next read. A ledger
  // response carries its own address as its summary, which tells a test whose figures are shown.
  get.mockImplementation(async (url) => {
    if (listed instanceof Error) throw listed
    return { code: 0, data: url.endsWith('/overview') ? { items: listed } : { summary: { url } } }
  })
  listed = [{ id: 1 }, { id: 2 }]
  scope = effectScope()
  // Run inside the scope, so that the page's watchers and clean-up belong to it and end with
  // `scope.stop()`.
  page = scope.run(() => useAccountsPage(() => undefined))!
})
afterEach(() => {
  scope.stop()
  commandsUnderWay.clear()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('the accounts', () => {
  test('a failed first load is reported, and the page fills as soon as the backend responds', async () => {
    listed = new Error('没有响应')
    page.startPolling()
    await page.refresh()
    // Several polls fail in these five seconds, yet only the first load may show a toast; the
    // page's warning covers the rest.
    await later(5000)
    const shown = () => ({ failure: page.accountReads.failure, warning: page.warning.value })
    expect({ toasts: toasts(), ...shown() }).toEqual({
      toasts: ['没有响应'],
      failure: '没有响应',
      warning: '数据未能加载，正在重试',
    })
    listed = [{ id: 1 }]
    await later(1000)
    expect({ ...shown(), selectedAccountId: page.selectedAccountId.value }).toEqual({
      failure: '',
      warning: '',
      selectedAccountId: 1,
    })
    // The ledger has to load as well, once the recovered list gives it a selected account.
    expect(page.ledger.data.value).toBeDefined()
  })

  test('when the selected account is gone, the first one takes its place with its own figures', async () => {
    page.startPolling()
    await page.refresh()
    page.chooseAccount(2)
    await later()
    // Account 2 disappears while it is selected.
    listed = [{ id: 1 }]
    await later(1000)
    expect(page.selectedAccountId.value).toBe(1)
    // The first ledger read was for account 1, so its address proves that the figures of account 2
    // are not left standing.
    expect(page.ledger.data.value?.summary).toMatchObject({ url: ledgerReads()[0] })
  })

  test('a first load has no timeout, and is shown although polls time out meanwhile', async () => {
    // A request with a timeout fails when that time is over; one without answers after 20 seconds.
    // Only the first load can therefore succeed, and the polls that fail before it must not show a
    // toast or discard its result.
    get.mockImplementation(async (_url, _params, options) => {
      await new Promise((resolve) => setTimeout(resolve, options?.timeout ?? 20_000))
      if (options?.timeout) throw new Error('timeout')
      return { code: 0, data: [{ id: 1 }] }
    })
    page.startPolling()
    void page.refresh()
    await later(20_000)
    expect({ toasts: toasts(), selectedAccountId: page.selectedAccountId.value }).toEqual({
      toasts: [],
      selectedAccountId: 1,
    })
  })

  test('a stale response never replaces a newer one', async () => {
    let respondLate = (_response: object) => {}
    // Holds back the first response until the test releases it, so the second load finishes first.
    get.mockImplementationOnce(() => new Promise((resolve) => (respondLate = resolve as never)))
    const late = page.loadAccounts()
    await page.loadAccounts()
    // Account 9 arrives last but was asked for first, so it has to be dropped.
    respondLate({ code: 0, data: [{ id: 9 }] })
    await late
    expect(page.accounts.value.map(({ realAccountId }) => realAccountId)).toEqual([1, 2])
  })
})

describe('connecting', () => {
  beforeEach(() => vi.mocked(httpPost).mockResolvedValue({ code: 0, data: { accepted: true } }))

  async function connect() {
    await page.refresh()
    const actions = scope.run(() => useConnectionActions(page))!
    actions.question.value = { action: 'connect', account: page.accounts.value[0] }
    const done = actions.confirm()
    await later()
    // `done` is wrapped in an object because an async function would wait for a promise that it
    // returns directly, and the test could not act in between.
    return { actions, done }
  }

  test.each([
    ['CONNECTED', undefined, '账号连接已恢复'],
    ['FAILED', 'CTP：不合法的登录', '恢复连接失败，CTP：不合法的登录'],
    ['FAILED', undefined, '恢复连接：账号连接失败'],
  ])('it waits through other states until %s (%s)', async (connectionStatus, connectionError, text) => {
    // An intermediate state: for three seconds of reads there must be neither a toast nor an end
    // to the command.
    listed = [{ id: 1, connectionStatus: 'SYNCING' }]
    const { done } = await connect()
    await later(3000)
    expect({ toasts: toasts(), isBusy: isBusy('connect account 1') }).toEqual({ toasts: [], isBusy: true })
    listed = [{ id: 1, connectionStatus, connectionError }]
    await later(1000)
    await done
    expect({ toasts: toasts(), isBusy: isBusy('connect account 1') }).toEqual({ toasts: [text], isBusy: false })
  })

  test('it gives up after 90 reads', async () => {
    const { done } = await connect()
    // Polling is not started in this test, so the reads counted from here on belong to the wait
    // for the connection.
    const before = reads()
    // Just short of the limit, there is still no toast; two seconds more bring the time-out, after
    // 90 reads at one a second.
    await later(88_000)
    expect(toasts()).toEqual([])
    await later(2000)
    await done
    expect(toasts()).toEqual(['账号连接超时，请稍后重试'])
    expect(reads() - before).toBe(90)
  })

  test('it tells how it ended although the page was left', async () => {
    listed = [{ id: 1, accountName: '主力账户' }]
    await connect()
    // The page is gone while the connection is still waited for, so the toast has to name the
    // account, which it does not do on the open page.
    scope.stop()
    listed = [{ id: 1, connectionStatus: 'CONNECTED' }]
    await later(1000)
    const before = reads()
    await later(10_000)
    expect(toasts()).toEqual(['主力账户：账号连接已恢复'])
    // Ten more seconds without a read show that the wait has ended too.
    expect(reads()).toBe(before)
  })

  test('a response that never comes does not keep the connected account from being disconnected', async () => {
    // The connect request stays open for ever, so its command never ends by itself.
    vi.mocked(httpPost).mockReturnValueOnce(new Promise(() => undefined))
    const { actions } = await connect()
    listed = [{ id: 1, connectionStatus: 'CONNECTED' }]
    await page.refresh()
    const [account] = page.accounts.value
    // Once a read shows the account connected, the open request no longer counts as a running
    // connect.
    expect(runs(account, 'connect')).toBe(false)
    actions.question.value = { action: 'disconnect', account }
    listed = [{ id: 1 }]
    await actions.confirm()
    // After the disconnection the account is not connected, and the old request must not make it
    // look as if it were connecting again.
    expect({ toasts: toasts(), runs: runs(page.accounts.value[0], 'connect') }).toEqual({
      toasts: ['账号已断开'],
      runs: false,
    })
  })

  test("an account that connects for ever is given free after the connection's time-out", async () => {
    listed = [{ id: 1, connectionStatus: 'CONNECTING' }]
    page.startPolling()
    await page.refresh()
    // 89 seconds are under the limit of 90 and the controls wait; at 91 seconds they are free,
    // although the status is unchanged.
    await later(89_000)
    expect(hasCommand(page.accounts.value[0])).toBe(true)
    await later(2000)
    expect(hasCommand(page.accounts.value[0])).toBe(false)
    // One read without a connection in progress forgets the old age, so the next `CONNECTING`
    // starts from zero and holds the controls again.
    listed = [{ id: 1 }]
    await later(1000)
    listed = [{ id: 1, connectionStatus: 'CONNECTING' }]
    await later(1000)
    expect(hasCommand(page.accounts.value[0])).toBe(true)

    // Nothing is read while the window is minimised: hours later, this is another connection.
    Object.assign(document, { hidden: true })
    // An hour without reads is beyond the 90-second limit, so the remembered age is not continued
    // and a new one begins.
    await later(3_600_000)
    Object.assign(document, { hidden: false })
    await later(1000)
    expect(hasCommand(page.accounts.value[0])).toBe(true)
  })

  test('a request that is not accepted is not waited for', async () => {
    // The request itself succeeds with code 0; only `accepted: false` says that there is nothing
    // to wait for.
    vi.mocked(httpPost).mockResolvedValue({ code: 0, data: { accepted: false } })
    await (
      await connect()
    ).done
    expect(toasts()).toEqual(['恢复连接请求未被受理'])
  })
})

test('a disconnection whose response was lost is not called done while the account connects again', async () => {
  // With an unknown outcome the command may or may not have been carried out, so the account's
  // reads have to settle it.
  vi.mocked(httpPost).mockRejectedValue(Object.assign(new Error(), { outcome: 'unknown' }))
  await page.refresh()
  const actions = scope.run(() => useConnectionActions(page))!
  actions.question.value = { action: 'disconnect', account: page.accounts.value[0] }
  // Not connected, but on the way to it, so it does not prove a disconnection; only `DISCONNECTED`
  // below does.
  listed = [{ id: 1, connectionStatus: 'SYNCING' }]
  void actions.confirm()
  await later(3000)
  expect(toast.info).not.toHaveBeenCalled()
  listed = [{ id: 1, connectionStatus: 'DISCONNECTED' }]
  await later(1000)
  expect(toast.info).toHaveBeenCalledWith('账号已断开')
})

describe('switching to the CLI', () => {
  // An account that may switch: its runtime state is known and no unit runs.
  const flat = { id: 1, accountCode: '8001', cliRuntimeStateKnown: true }
  let isSameLogin = true
  // The guard looks at `isSameLogin` when it is called and not when it is captured, so a test can
  // change the login between question and confirmation.
  const gate = { canUseCliEntry: () => true, captureSessionGuard: () => () => isSameLogin } as never

  async function ask(account: object = flat) {
    listed = [account]
    isSameLogin = true
    await page.refresh()
    const mode = scope.run(() => useAccessMode(page, gate))!
    // Only puts the question; the request waits for `confirm()`.
    mode.switchAccountMode()
    return mode
  }

  test('it is sent after confirmation and reported in a toast', async () => {
    vi.mocked(httpPut).mockResolvedValue({ code: 0 })
    await (await ask()).confirm()
    expect(vi.mocked(httpPut).mock.calls[0][1]).toEqual({ accountMode: 'DIRECT_CLI', modifyUser: '7' })
    expect(toasts()).toEqual(['账号 8001 已切换为实盘客户端 CLI模式'])
  })

  test.each([
    ['units that were started meanwhile', { ...flat, runningAssetUnitCount: 1 }, true],
    ['another mode', { ...flat, accountMode: 'DIRECT_CLI' }, true],
    ['another login', flat, false],
  ])('%s stop it before anything is sent', async (_case, account, sameLogin) => {
    const mode = await ask()
    // The account changes after the question was put and before it is confirmed, so the
    // confirmation has to judge the newly read account. In the second case it is already on the
    // CLI, and the answer no longer fits the question.
    listed = [account]
    isSameLogin = sameLogin
    await page.loadAccounts()
    await mode.confirm()
    expect({ toasts: toasts(), calls: vi.mocked(httpPut).mock.calls }).toEqual({ toasts: [], calls: [] })
  })

  // Each row gives the account, the way the page is left and the expected toasts. When leaving the
  // CLI is refused, the CLI stays on, so that toast also warns that trading may go on.
  test.each([
    ['told after the page was left', flat, () => scope.stop(), ['切换交易接入模式失败，有运行中的资金单元']],
    [
      'told with what goes on when it keeps the CLI',
      { ...flat, accountMode: 'DIRECT_CLI' },
      () => scope.stop(),
      ['切换交易接入模式失败，有运行中的资金单元。AI 可能仍在交易。请在“账户管理”核对后再次切换'],
    ],
    ['no longer told after a sign-out', flat, endLogin, []],
  ])('a refusal is %s', async (_case, account, leave, texts) => {
    vi.mocked(httpPut).mockImplementation(async () => {
      // The guard reports another login in all three cases, so it is `endLogin` that silences the
      // toast and not the guard's answer. The page is left while the request is under way.
      isSameLogin = false
      leave()
      return { code: 1, message: '有运行中的资金单元' }
    })
    await (await ask(account)).confirm()
    expect(toasts()).toEqual(texts)
  })
})
