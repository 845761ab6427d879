/*
 * Tests the cockpit as a whole: a test changes what the fake backend answers, moves the clock and
 * compares what the page would show. Much depends on the pace of the polls. Quotes come about once
 * a second, the dashboard every ten seconds and the curve once a minute, so the waits are chosen
 * to fall just before or after such a tick. Handlers built with `after` answer late, which brings
 * responses into an order other than that of their requests.
 */
import { expect, test, vi } from 'vitest'
import type { ApiEnvelope } from '@/common/envelope'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { unitRunStateLabel } from './units/run-state'
import { after, backend, COPPER, later, NICKEL, noResponse, ok, openCockpit } from './testing/fake-cockpit'

// Vitest hoists these mocks above the imports, so the composables get them too. The functions do
// nothing until the `beforeEach` of the fake cockpit gives them their behaviour.
vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
vi.mock('@/renderer/shell/http', () => ({
  httpClient: vi.fn(),
  httpGet: vi.fn(),
  httpPost: vi.fn(),
  httpPut: vi.fn(),
  httpDelete: vi.fn(),
  isHttpRequestError: vi.fn(),
}))

// The unit's own record says `signal_only`, but `joinUnit` prefers the mode of strategy 11. Two
// seconds bring a refresh of the units, which must not bring the record's mode back. When the
// strategies then fail, `loadStrategies` keeps the last known ones, and the mode stays.
test("the strategy's mode still holds after the units were refreshed, and when the strategies fail to load", async () => {
  backend.units[0].tradeMode = 'signal_only'
  const { unit } = await openCockpit()
  await later(2000)
  expect(unit()).toMatchObject({ tradeMode: 'auto_approved', productStrategyId: 11 })
  backend.routes['/strategies/list'] = noResponse
  await later(10_000)
  expect(unit()).toMatchObject({ tradeMode: 'auto_approved', productStrategyId: 11 })
})

// The warning needs three things at once: a lost connection, a mode that sends orders, and an open
// trading session. The last three rows lack one each: `CONNECTING` is not yet lost, `signal_only`
// sends nothing, and 12:00 lies between two sessions.
test.each([
  ['DISCONNECTED', 'auto_approved', '10:00', '运行中 · 账号未连接', 'warn'],
  ['FAILED', 'confirm_required', '10:00', '运行中 · 账号未连接', 'warn'],
  ['CONNECTING', 'auto_approved', '10:00', '运行中', 'ok'],
  ['DISCONNECTED', 'signal_only', '10:00', '运行中', 'ok'],
  ['DISCONNECTED', 'auto_approved', '12:00', '运行中', 'ok'],
])('a running unit whose account is %s, in mode %s at %s, reads "%s"', async (status, tradeMode, time, label, tone) => {
  vi.setSystemTime(new Date(`2026-01-05T${time}+08:00`))
  backend.units[0].runtimeStatus = 'RUNNING'
  backend.routes['/overview'] = () => ok([{ id: 1, accountCode: 'A', connectionStatus: status }])
  backend.routes['/strategies/list'] = () => ok([{ id: 11, tradeMode }])
  const { unit } = await openCockpit()
  expect(unitRunStateLabel(unit())).toMatchObject({ label, tone })
})

// `ends` names the start that a stop revokes. The emergency stop names no single strategy, and its
// doubt must still reach the unit of strategy 11.
test.each([
  ['its own stop', 'stop listed 11', 'start listed 11'],
  ['the emergency stop', 'emergency stop', 'start'],
])('a unit does not look as if all were well while %s is unconfirmed', async (_, key, ends) => {
  backend.units[0].runtimeStatus = 'RUNNING'
  const { unit } = await openCockpit()
  const stop = (send: () => Promise<ApiEnvelope>) => runCommand({ key, ends, send, done: () => '', failed: '' })
  // With no response the stop may or may not have worked, and the unit is still listed as running,
  // so it may still trade.
  await stop(noResponse)
  expect(unitRunStateLabel(unit())).toMatchObject({ label: '运行中 · 停止未确认', tone: 'danger' })
  // A second stop under the same key gets an answer and ends the doubt. The backend still lists
  // the unit as `RUNNING`, so the label returns to that of a running unit.
  await stop(async () => ok())
  await later()
  expect(unitRunStateLabel(unit())).toMatchObject({ label: '运行中', tone: 'ok' })
})

test('quotes move the equity of dashboard, card and curve, also while the list is filtered', async () => {
  const { dashboard, cards, curve, view, activity, positions } = await openCockpit()
  const quote = (cu: number) => () =>
    ok([
      { symbol: 'CU', last: cu },
      { symbol: 'NI', last: 100 },
    ])
  const equities = () =>
    [dashboard.value?.accountMetrics, cards.value[0], curve.curve.value?.points.at(-1)].map((one) => one?.equity)

  // The long gains 2 × 5, and the short, known only by its positionSide, 1 × 5.
  backend.routes['/quotes'] = quote(103)
  await later(1000)
  // 500 + 10 + 5, counted from the 101 at which both positions were read.
  expect(equities()).toEqual([515, 515, 515])
  backend.routes['/quotes'] = quote(104)
  await later(1000)
  // Copper at 104 gains 15 and nickel keeps its 5, which makes 520. The live point of the curve is
  // renewed less often than the quotes come, so it still holds 515.
  expect(equities()).toEqual([520, 520, 515])

  view.searchFor('CU')
  await activity.loadActivity()
  backend.routes['/quotes'] = quote(110)
  await later(1000)
  expect(positions.rows.value[0]).toMatchObject({ currentPrice: 110 })
  // Copper gains 9 × 5 = 45. Nickel is filtered out of the list, but its 5 must still count:
  // without it the equity would be 545.
  expect(equities()).toEqual([550, 550, 515])
})

// Nickel is closed with its profit of 30. Positions and figures are separate reads, so for a while
// one knows of the close and the other doesn't. Equity and profit must not jump in between.
test('a close leaves equity and profit whole: until the figures count it, they keep to the positions before it', async () => {
  const { dashboard, cards, activity, positions, loadDashboard } = await openCockpit()
  const figures = () => {
    const { equity, todayProfit } = dashboard.value!.accountMetrics
    return { equity, todayProfit, card: cards.value[0].equity }
  }
  const after100 = (accountMetrics: object, totalQuantity = 1) =>
    after(100, ok({ accountMetrics, positionDistribution: { totalQuantity } }))
  const whole = { equity: 500, todayProfit: 80, card: 500 }
  await later(1000)
  expect(figures()).toEqual(whole)

  backend.routes['/positions'] = () => ok([COPPER])
  backend.routes['/dashboard'] = () =>
    after100({ equity: 500, positionProfit: 50, closeProfitToday: 30, todayProfit: 80 })
  await later(950)
  // The positions now lack nickel, while the figures on show still include its 30. Putting the two
  // together would give an equity of 500 − 80 + 50 = 470.
  await activity.loadActivity()
  expect(positions.rows.value).toHaveLength(1)
  await later(50)
  expect(figures()).toEqual(whole)
  await later(1000)
  // The new figures are in: 50 from the open position and 30 from the closed one make the same 80.
  expect({ figures: figures(), closeProfitToday: dashboard.value!.accountMetrics.closeProfitToday }).toEqual({
    figures: whole,
    closeProfitToday: 30,
  })

  // The close comes between the read of the figures and that of the positions.
  let isClosed = false
  // The first answer still counts two lots and a profit of 80, though the positions already hold
  // one lot. Later answers count the close. `totalQuantity` is what shows which positions the
  // figures belong to. None of these answers has a `todayProfit`, so the 80 must come from the
  // other two profits.
  backend.routes['/dashboard'] = () => {
    const figures = isClosed
      ? after100({ equity: 500, positionProfit: 50, closeProfitToday: 30 }, 1)
      : after100({ equity: 500, positionProfit: 80, closeProfitToday: 0 }, 2)
    isClosed = true
    return figures
  }
  void loadDashboard(true)
  await later(1000)
  expect(figures()).toEqual(whole)
})

test.each([
  ['/assetUnits', '资金单元'],
  ['/overview', '期货账号'],
  ['/strategies/list', '下单方式'],
  ['/dashboard', '单元指标'],
  ['/positions', '持仓'],
  ['/quotes', '行情'],
])('when only the read of %s fails, the page names what stands still, and all else goes on', async (path, name) => {
  const { warning, units, unit } = await openCockpit()
  await later(1000)
  // Set before the handler is kept in `working`, so that the strategies too recover with the new
  // mode. The new mode shows up wherever the strategies can still be read, which proves that the
  // other reads go on.
  backend.routes['/strategies/list'] = () => ok([{ id: 11, tradeMode: 'signal_only' }])
  const working = backend.routes[path]
  backend.routes[path] = noResponse
  await later(25_000)
  // The time is that of the last good read, shortly after 10:00, so its minute is 00 although the
  // failures last longer.
  expect(warning.value).toMatch(new RegExp(`^${name}未能更新，当前显示 \\d\\d:00:\\d\\d 的数据，正在重试$`))
  expect({ mode: unit().tradeMode, isOutdated: units.isOutdated.value }).toEqual({
    mode: name === '下单方式' ? 'auto_approved' : 'signal_only',
    isOutdated: name === '资金单元',
  })
  // Once the data are from another day, the time alone would mislead, so the warning must give the
  // date as well.
  vi.setSystemTime(new Date('2026-01-06T10:00:00+08:00'))
  await later(1000)
  expect(warning.value).toContain('当前显示 2026-01-05 ')
  backend.routes[path] = working
  await later(10_000)
  expect(warning.value).toBe('')
})

test('reads that hang hold up no other', async () => {
  const { dashboard } = await openCockpit()
  for (const path of ['/assetUnits', '/positions', '/equityCurve']) {
    // Each answer takes longer than the ten seconds between two dashboard polls, and then fails. A
    // poller that waited for all reads together would hold up the dashboard.
    backend.routes[path] = () => after(15_000, { code: 1 })
  }
  await later(61_000)
  backend.routes['/dashboard'] = () => ok({ accountMetrics: { equity: 700 } })
  await later(20_000)
  expect(dashboard.value?.accountMetrics.equity).toBe(700)
})

// Eight seconds fit into the ten between two reads of dashboard and positions, so these never
// count as late. Units and quotes are expected more often and stay behind for good, so their
// warning must stand still.
test.each([
  [['/dashboard', '/positions'], ''],
  [['/assetUnits', '/quotes'], '资金单元、行情未能更新，当前显示 … 的数据，正在重试'],
])('responses of %j that always take eight seconds do not switch a warning on and off', async (paths, expected) => {
  const { warning } = await openCockpit()
  for (const path of paths) {
    // The old handler is kept in a variable, as the new one would otherwise call itself.
    const respond = backend.routes[path]
    backend.routes[path] = (fields) => after(8000, respond(fields))
  }
  await later(10_000)
  const warnings = new Set<string>()
  for (let second = 0; second < 60; second++) {
    await later(1000)
    // The time in the warning moves on with each response. With it replaced, the set holds one
    // text if the warning is steady, and gets a second one if it flickers.
    warnings.add(warning.value.replace(/[\d:]{8}/, '…'))
  }
  expect([...warnings]).toEqual([expected])
})

test('each answer of a slow backend moves the positions, but none that is older than those shown', async () => {
  const { positions } = await openCockpit()
  const symbols = () => positions.rows.value.map(({ symbol }) => symbol).join()
  // Three reads overlap. The first starts at 0 ms and answers at 300, the second starts at 100 and
  // answers at 200, the third starts at 100 and answers at 600. The second shows an empty list,
  // the first is then older than what is shown and is dropped, and the third replaces the list.
  backend.routes['/positions'] = () => after(300, ok([COPPER]))
  void positions.loadPositions()
  await later(100)
  backend.routes['/positions'] = () => after(100, ok([]))
  void positions.loadPositions()
  backend.routes['/positions'] = () => after(500, ok([COPPER, COPPER]))
  void positions.loadPositions()
  await later(100)
  expect(symbols()).toBe('')
  await later(100)
  expect(symbols()).toBe('')
  await later(300)
  expect(symbols()).toBe('CU,CU')
})

// An equity moved by quotes needs both an equity and a position profit to start from. The first
// row has neither, the second has no position profit. The card therefore keeps the listed 7 and 8,
// which no dashboard answer contains.
test.each([
  [null, undefined],
  [{ accountMetrics: { equity: 500 } }, 500],
])(
  'quotes make no equity out of figures that were not read, and the card shows the list: %j',
  async (figures, equity) => {
    const listed = { equity: 7, todayProfit: 8 }
    Object.assign(backend.units[0], listed)
    backend.routes['/dashboard'] = () => ok(figures)
    const { dashboard, cards } = await openCockpit()
    await later(1000)
    expect(dashboard.value?.accountMetrics.equity).toBe(equity)
    expect(cards.value[0]).toMatchObject(listed)
  },
)

test('quotes older than the curve put no live point before its last one', async () => {
  backend.routes['/equityCurve'] = () => ok([{ equity: 490, snapshotTime: '2026-01-05T09:59:00' }])
  backend.routes['/quotes'] = () => ok([{ symbol: 'CU', last: 101, receivedAt: '2026-01-05 09:20:00' }])
  const { curve } = await openCockpit()
  await later(1000)
  // The quote was received at 09:20, before the last point at 09:59. The live point takes the
  // later time, as the curve would otherwise run backwards.
  expect(curve.curve.value?.points[1]).toMatchObject({ realtime: true, snapshotTime: '2026-01-05T09:59:00' })
})

test('a curve that cannot be read says so rather than to be empty, and comes with the next poll', async () => {
  const working = backend.routes['/equityCurve']
  backend.routes['/equityCurve'] = () => ({ code: 1, message: '忙' })
  const { curve, warning } = await openCockpit()
  const shown = () => ({ period: curve.curve.value?.period, failure: curve.reads.value?.failure })
  expect(shown()).toEqual({ period: undefined, failure: '忙' })
  backend.routes['/equityCurve'] = working
  // A failed curve is tried again within ten seconds and does not wait for the minute of the
  // regular poll.
  await later(10_000)
  expect(shown()).toEqual({ period: '1D', failure: undefined })

  backend.routes['/equityCurve'] = noResponse
  // A curve of another period must not stay under the new choice, so nothing is shown until the
  // month has been read.
  await curve.changeCurvePeriod('1M')
  await later(25_000)
  expect(shown()).toEqual({ period: undefined, failure: expect.stringContaining('加载周期曲线失败') })
  // No time of a curve that is not shown.
  expect(warning.value).toBe('')
  backend.routes['/equityCurve'] = working
  await later(10_000)
  expect(shown()).toEqual({ period: '1M', failure: undefined })

  backend.routes['/equityCurve'] = () => new Promise(() => undefined)
  // Not awaited, as this read never ends. A later one has to take its place.
  void curve.changeCurvePeriod('1Y')
  backend.routes['/equityCurve'] = working
  await later(20_000)
  expect(shown()).toEqual({ period: '1Y', failure: undefined })
})

test("a newly selected unit shows none of the last one's figures, not even late ones", async () => {
  const { dashboard, positions, curve, selectUnit, loadDashboard } = await openCockpit()
  // The longer key wins over the default "/dashboard", so each unit gets its own answer. That of
  // unit 1 comes 200 ms after that of unit 2.
  backend.routes['/1/dashboard'] = () => after(300, ok({ accountMetrics: { equity: 111 } }))
  backend.routes['/2/dashboard'] = () => after(100, ok({ accountMetrics: { equity: 222 } }))
  void loadDashboard()
  selectUnit(2)
  // Checked without waiting: the old figures must be gone with the selection itself, not with the
  // next response.
  expect({ dashboard: dashboard.value, curve: curve.curve.value, rows: positions.rows.value }).toEqual({
    dashboard: undefined,
    curve: undefined,
    rows: [],
  })
  await later(500)
  expect(dashboard.value?.accountMetrics.equity).toBe(222)
})

test('the size of a comparison is not known before it has been read, and only a turned page keeps it', async () => {
  const { positions, activity, chooseKind } = await openCockpit()
  backend.routes['/positions'] = () => after(100, ok({ comparisonPagination: { total: 25 } }))
  const searchAgain = () => activity.runSearch()
  // Choosing the comparison, searching again and choosing it once more each start a new list, so
  // the old total is forgotten at once. Until the answer comes there is one page, and then 25
  // lines make three.
  for (const open of [() => chooseKind('comparison'), searchAgain, () => chooseKind('comparison')]) {
    open()
    expect(positions.comparisonSize.value).toEqual({ pageCount: 1 })
    await later(100)
    expect(positions.comparisonSize.value).toEqual({ total: 25, pageCount: 3 })
  }
  activity.turnTo('comparison', 2)
  // Turning a page stays within the same list, so its total holds while the page is still being
  // read.
  expect(positions.comparisonSize.value.total).toBe(25)
})

test('a poll for the positions does not drop a comparison in flight, whose older positions are ignored', async () => {
  const { positions, chooseKind, loadDashboard } = await openCockpit()
  // Both reads start together. The poll answers at once with `NEW`, the comparison after 300 ms
  // with lines and with positions that are older by then. Its lines must be taken and its
  // positions left out.
  backend.routes['/positions'] = ({ includeComparisonHistory }) =>
    includeComparisonHistory
      ? after(300, ok({ directionItems: [{ symbol: 'OLD' }], comparisonItems: [{ recordId: 5 }] }))
      : ok({ directionItems: [{ symbol: 'NEW' }], comparisonHistoryLoaded: false })
  chooseKind('comparison')
  void loadDashboard(true)
  await later(300)
  expect(positions.rows.value).toMatchObject([{ symbol: 'NEW' }])
  expect(positions.lines.value).toMatchObject([{ recordId: '5' }])
})

test('a netting link turns to the page of its line; a link to an unknown unit only warns', async () => {
  // The backend finds the line of netting 9 on page 3, whatever page was asked for. The view has
  // to take over that page, or its page number would not fit the lines.
  backend.routes['/positions'] = ({ nettingHistoryId, page }) =>
    ok({
      comparisonLocation: { found: nettingHistoryId === 9, recordId: 44 },
      comparisonPagination: { page: nettingHistoryId ? 3 : page, total: 25 },
    })
  const link = { assetUnitId: '2', activity: 'comparison', source: 'netting-summary', nettingHistoryId: '9' }
  const { view, unit } = await openCockpit(link)
  expect({
    assetUnitId: unit().assetUnitId,
    kind: view.kind.value,
    comparison: view.pages.comparison,
    recordId: view.location.recordId,
  }).toEqual({ assetUnitId: 2, kind: 'comparison', comparison: 3, recordId: '44' })

  // Unit 99 is not among the listed units, so nothing of the link is applied: the tab stays as it
  // was, and the warning is the only toast.
  const other = await openCockpit({ ...link, assetUnitId: '99' })
  expect({ tab: other.view.tab.value, toasts: backend.toasts }).toEqual({
    tab: 'overview',
    toasts: ['未找到要处理的资产单元，请刷新后重试'],
  })
})

test('a link survives a failed first load', async () => {
  const working = backend.routes['/assetUnits']
  backend.routes['/assetUnits'] = noResponse
  // With no units read, the link cannot be applied yet. It has to be kept until a poll has brought
  // unit 2.
  const { units, view } = await openCockpit({ assetUnitId: '2', activity: 'comparison', symbol: 'CU' })
  backend.routes['/assetUnits'] = working
  await later(10_000)
  expect({ selectedUnitId: units.selectedUnitId.value, kind: view.kind.value, symbol: view.search.symbol }).toEqual({
    selectedUnitId: 2,
    kind: 'comparison',
    symbol: 'CU',
  })
})

test.each<Record<string, string>>([{ nettingHistoryId: '9' }, { signalIds: '5', directions: 'LONG' }])(
  'a link to %o filters nothing but the comparison, and ends with another list',
  async (location) => {
    // Even a failed read uses up the location: the first request carries it, and the polls of the
    // next ten seconds must not.
    backend.routes['/positions'] = noResponse
    const link = { assetUnitId: '2', activity: 'comparison', source: 'netting-summary' }
    const { activity, chooseKind, chooseTab, view } = await openCockpit({ ...link, ...location })
    await later(10_000)
    const [located, ...polls] = backend
      .sent('/positions')
      .map((query) => Object.keys(location).some((key) => query[key]))
    expect(located).toBe(true)
    expect(new Set(polls)).toEqual(new Set([false]))

    chooseKind('orders')
    chooseTab('logs')
    await activity.exportUnitLogs()
    const sent = ['/orders', '/logs', '/download'].flatMap(backend.sent)
    // One request each for orders, log and download. None may carry the location, which belongs to
    // the comparison.
    expect(sent).toHaveLength(3)
    expect(sent).not.toContainEqual(expect.objectContaining({ [Object.keys(location)[0]]: expect.anything() }))
    expect(view.locateNotice.value).toBe('')
  },
)

test('a link to the first unit loads its comparison even when the dashboard fails', async () => {
  backend.routes['/dashboard'] = noResponse
  backend.routes['/positions'] = () => ok({ comparisonItems: [{ recordId: 5 }] })
  // Unit 1 is selected by default, so the link changes no selection that could set off the loading
  // of its comparison.
  const { positions } = await openCockpit({ assetUnitId: '1', activity: 'comparison' })
  expect(positions.lines.value).toHaveLength(1)
})

test('the curve is polled once a minute, the quick pollers rest while hidden, and all stop with the page', async () => {
  const { leave } = await openCockpit()
  Object.assign(document, { hidden: true })
  await later(60_000)
  // The first load reads dashboard and curve once. A minute adds six reads of the dashboard and
  // one of the curve, while quotes are not requested at all.
  expect(['/quotes', '/dashboard', '/equityCurve'].map((path) => backend.sent(path).length)).toEqual([0, 7, 2])
  leave()
  backend.requests = []
  await later(60_000)
  expect(backend.requests).toEqual([])
})

// In the first row the new figures meet the old curve: from 2 down to 1 would be a drawdown of
// 50%. In the second the new curve meets the old figures: from 1 down to 0.8 would be 20%. Both
// mix two cycles and must not appear.
test.each([
  ['curve', 2, 3000, 0],
  ['figures', 0.8, 0, 3000],
])(
  'a new performance cycle has no drawdown from the net asset value before it, also when its %s come late',
  async (_late, navBefore, curveMs, figuresMs) => {
    const curveAt = (nav: number) => ok([{ equity: 500, nav }])
    const figuresAt = (netAssetValue: number) =>
      ok({ accountMetrics: { equity: 500, positionProfit: 80, netAssetValue } })
    backend.routes['/dashboard'] = () => figuresAt(navBefore)
    backend.routes['/equityCurve'] = () => curveAt(navBefore)
    const { mode, unit, dashboard, curve } = await openCockpit()
    await later(55_000)
    backend.routes['/dashboard'] = () => after(figuresMs, figuresAt(1))
    backend.routes['/equityCurve'] = () => after(curveMs, curveAt(1))
    backend.routes['/strategies/list'] = () => ok([{ id: 11, tradeMode: 'signal_only' }])
    // Not awaited, because the delayed answers come only when the clock is moved on below.
    void mode.changeTradeMode(unit(), 'signal_only')
    // The next live point is due.
    await later(7000)
    expect(dashboard.value!.performance.maxDrawdown ?? 0).toBe(0)
    expect(curve.curve.value?.points).toMatchObject([{ nav: 1 }, { nav: 1, realtime: true }])
  },
)

test('the historical drawdown of a unit never shrinks, whatever is read again', async () => {
  backend.routes['/dashboard'] = () =>
    ok({
      accountMetrics: { equity: 500, positionProfit: 80, netAssetValue: 0.98 },
      performance: { maxDrawdown: -0.01 },
    })
  const { dashboard, curve, selectUnit, units } = await openCockpit()
  const shown = () => dashboard.value?.performance.maxDrawdown?.toFixed(2)
  await later(1000)
  // The backend reports 1%, but a net asset value of 0.98 after a curve at 1 is a fall of 2%, and
  // the deeper one counts.
  expect(shown()).toBe('-0.02')
  backend.routes['/quotes'] = noResponse
  // The curve has been read anew and, without quotes, has no live point. The 2% seen before must
  // outlast it.
  await later(70_000)
  expect(curve.curve.value?.points).toHaveLength(1)
  expect(shown()).toBe('-0.02')
  backend.routes['/equityCurve'] = ({ period }) =>
    ok([1, period === '1M' ? 0.95 : 1].map((nav) => ({ equity: 500, nav })))
  // The month falls from 1 to 0.95. Back on the day, whose curve shows no fall, the 5% must
  // remain.
  await curve.changeCurvePeriod('1M')
  await curve.changeCurvePeriod('1D')
  expect(shown()).toBe('-0.05')

  selectUnit(2)
  await later()
  // What was seen of unit 1 must not pass to unit 2, which starts with the backend's own figure.
  expect(shown()).toBe('-0.01')
  // A switch to automatic orders that is seen in the list only.
  await curve.changeCurvePeriod('1M')
  expect(shown()).toBe('-0.05')
  // A changed mode starts a new cycle, and the 5% of the old one goes with it.
  units.showTradeMode(12, 'signal_only')
  expect(shown()).toBe('-0.01')
})

test('before the opening the curve is read now and then, as a new trading day has another one', async () => {
  vi.setSystemTime(new Date('2026-12-28T06:00:00+08:00'))
  await openCockpit()
  // Nine minutes pass without a second read of the curve, and it comes once ten are over.
  await later(540_000)
  expect(backend.sent('/equityCurve')).toHaveLength(1)
  await later(70_000)
  expect(backend.sent('/equityCurve')).toHaveLength(2)
  // The computer sleeps for a day. Timers and the steady clock stand still.
  vi.setSystemTime(new Date('2026-12-29T06:00:00+08:00'))
  // The timers have moved by seconds since the last read, but the date is a new one. The wall
  // clock must therefore decide that the curve is due.
  await later(10_000)
  expect(backend.sent('/equityCurve')).toHaveLength(3)
})

test('a failed first load is reported once and heals by itself; a failed refresh claims no success', async () => {
  const working = backend.routes['/overview']
  backend.routes['/overview'] = () => ({ code: 1 })
  const { dashboard, curve, refreshPage } = await openCockpit()
  // The first retry still fails in this time, and must do so without a second toast.
  await later(10_000)
  backend.routes['/overview'] = working
  await later(10_000)
  expect(backend.toasts).toEqual(['加载期货账号失败'])
  expect(dashboard.value).toBeDefined()
  expect(curve.curve.value).toBeDefined()

  backend.routes['/dashboard'] = () => ({ code: 1, message: '忙' })
  await refreshPage()
  // A message of success would have come after this one and be the last.
  expect(backend.toasts.at(-1)).toBe('忙')
})

test("the first page of orders follows the strategy's trading; a later page and a search stay", async () => {
  const { activity, view, chooseTab, chooseKind } = await openCockpit()
  let total = 20
  backend.routes['/orders'] = () => ok({ items: [{ id: 1 }], total })
  chooseTab('trading')
  chooseKind('orders')
  await later()
  total = 21
  await later(10_000)
  expect(activity.pageOf('orders').total).toBe(21)
  backend.requests = []
  view.searchFor('CU')
  // A poll during the search would put another list in place of its result. Page 2 is later
  // requested by the turning alone and not by the ten seconds after it, so one request is expected
  // in all.
  await later(10_000)
  view.searchFor('')
  activity.turnTo('records', 2)
  await later(10_000)
  expect(backend.sent('/orders')).toMatchObject([{ page: 2 }])
})

test('a search in another list leaves out no position, nor does one in the comparison', async () => {
  const { activity, positions, view, chooseTab, chooseKind } = await openCockpit()
  // The handler leaves nickel out as soon as a request is narrowed by date or keyword, so a filter
  // that leaks into the poll for the positions shows up as a missing row.
  const narrow = ({ startTime, keyword }: Record<string, unknown>) => startTime || keyword
  backend.routes['/positions'] = (query) => ok({ directionItems: narrow(query) ? [COPPER] : [COPPER, NICKEL] })
  chooseTab('logs')
  view.filterLogs({ startDate: '2026-01-01' })
  activity.runSearch()
  await later(10_000)
  expect(positions.rows.value).toHaveLength(2)
  chooseTab('trading')
  chooseKind('comparison')
  view.searchFor('CU')
  activity.runSearch()
  await later()
  // This request does carry the keyword, and its answer holds copper alone. The rows still come
  // from the unfiltered poll.
  expect(backend.sent('/positions').at(-1)).toMatchObject({ keyword: 'CU' })
  expect(positions.rows.value).toHaveLength(2)
})

test('the log is read with its filters, and the last page asked for wins', async () => {
  const { activity, view, chooseTab } = await openCockpit()
  // Page 3 answers after 100 ms and page 2 after 300, so the page that was given up comes last and
  // must be dropped. 41 records at 20 a page make three pages.
  backend.routes['/logs'] = ({ page }) =>
    after(page === 2 ? 300 : 100, ok({ records: [{ eventType: page }], total: 41 }))
  chooseTab('logs')
  view.filterLogs({ category: 'SIGNAL', startDate: '2026-01-05', endDate: '2026-01-06' })
  activity.turnTo('records', 2)
  activity.turnTo('records', 3)
  await later(400)
  expect(activity.pageOf('logs')).toMatchObject({ rows: [{ message: '3' }], pageCount: 3 })
  // The dates are sent as whole days, from the first second of one to the last second of the
  // other.
  expect(backend.sent('/logs').at(-1)).toEqual({
    page: 3,
    pageSize: 20,
    category: 'SIGNAL',
    startTime: '2026-01-05 00:00:00',
    endTime: '2026-01-06 23:59:59',
  })
})

test('a page of the log that could not be read leaves the number of the one that is shown, and can be read again', async () => {
  const { activity, view, chooseTab } = await openCockpit()
  const readLog = ({ page }: { page?: unknown }) => ok({ records: [{ eventType: page }], total: 41 })
  backend.routes['/logs'] = readLog
  chooseTab('logs')
  await later()
  backend.routes['/logs'] = noResponse
  activity.turnTo('records', 3)
  await later()
  // The rows on show are still those of page 1, so the number goes back to 1.
  expect(view.pages.records).toBe(1)
  backend.routes['/logs'] = readLog
  // The retry asks for page 3, the one that failed, and not for the page on show.
  void activity.reads.retry()
  await later()
  expect({ page: view.pages.records, row: activity.pageOf('logs').rows[0].message }).toEqual({ page: 3, row: '3' })
})

test.each([
  ['an empty log', () => '', '暂无可下载日志'],
  ['a refusal', () => ({ code: 1, message: '日志服务不可用' }), '日志服务不可用'],
  ['no response', noResponse, '下载日志失败：本地服务没有响应'],
])('the export of %s says so', async (_case, handler, text) => {
  backend.routes['/download'] = handler
  await (await openCockpit()).activity.exportUnitLogs()
  // Exactly one toast, so no success is claimed besides.
  expect(backend.toasts).toEqual([text])
})
