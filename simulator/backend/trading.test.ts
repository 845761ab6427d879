/*
 * Checks that trading, money and risk stay consistent across the endpoints that show them. The
 * first group repeats on several start dates, since the demo world is built relative to its clock,
 * and the second follows single workflows from request to visible result. Helpers return response
 * data, and pass moves the market between two readings. The tests rely on ids and quantities of
 * the demo world, so changing that data can break them.
 */
import { describe, expect, test } from 'vitest'
import { useBackend } from './testing/backend'

/**
 * These paths have no leading slash, so the helper puts them under /api/v1/.
 */
const UNIT = 'liveTrading/assetUnits/3001'
const VIEWS = 'accountingViews/realAccounts/1'
const REVIEW = 'performanceReview/realAccounts/1'

const total = <T>(rows: T[], amount: (row: T) => number) => rows.reduce((sum, row) => sum + amount(row), 0)

// The times cover a Monday just after midnight, a Wednesday afternoon and a Sunday night that is
// also the first of a month, where day and period boundaries matter most.
describe.each(['2026-01-05T00:03:00', '2026-01-07T14:32:00', '2026-03-01T22:10:00'])('a first start at %s', (time) => {
  const { call, read, pass } = useBackend(time)

  test('shows the same figures in cockpit, ledger, review and strategy detail', async () => {
    pass(400)
    // The deposit comes before the readings, so the figures must also agree after cash has moved.
    await call('POST', `${UNIT}/cashTransfer`, { adjustmentType: 'DEPOSIT', amount: 250_000 })
    const { accountMetrics: unit, performance, performanceNetAssetValue: nav } = await read(`${UNIT}/dashboard`)
    const [ledger] = (await read(`${VIEWS}/partitionOverview`)).assetUnits
    expect(ledger).toMatchObject({ equity: unit.equity, positionProfit: unit.positionProfit, netAssetValue: nav })
    // Whatever the period, the curve must end at the unit's current equity. One decimal digit
    // means a tolerance of 0.05.
    for (const period of ['1D', '1W', '1M', '1Y']) {
      const { points } = await read(`${UNIT}/equityCurve?period=${period}`)
      expect(points.length).toBeGreaterThan(15)
      expect(points.at(-1).equity).toBeCloseTo(unit.equity, 1)
    }
    // Today's profit is reached in three ways: the last daily bar, the sum over symbols and the
    // first stage period. All must match the dashboard.
    const charts = await read(`${REVIEW}/chartAnalysis?assetUnitId=3001`)
    expect(charts.dailyProfits.at(-1).dailyProfit).toBeCloseTo(unit.todayProfit, 1)
    const contributions: { netContribution: number }[] = charts.symbolContributions
    expect(total(contributions, ({ netContribution }) => netContribution)).toBeCloseTo(unit.todayProfit, 1)
    expect((await read(`${REVIEW}/stageSummary?assetUnitId=3001`)).periods[0].profit).toBeCloseTo(unit.todayProfit, 1)
    // The large page size puts the round trips on one page, because the sum has to cover them all
    // to equal the cumulative profit.
    const trips: { netPnl: number }[] = (await read(`${REVIEW}/tradeReviews?assetUnitId=3001&pageSize=999`)).items
    expect(total(trips, ({ netPnl }) => netPnl)).toBeCloseTo(performance.cumulativeProfit, 1)

    const { metrics, equityCurve } = await read(`${REVIEW}/overview?period=1D`)
    const [report] = (await read('accounts/accountReport/getVelkoProductAccountListByAccount?account=88120037')).items
    expect(report).toMatchObject({ totalValue: metrics.accountTotalEquity, winRate: metrics.winRate })
    expect(equityCurve.points.at(-1).equity).toBeCloseTo(metrics.accountTotalEquity, 1)
    const held: { holdingPnl: number }[] = await read('accounts/getAccountPositionData?account=88120037')
    // The account's position profit must equal the sum over its individual holdings, which come
    // from another endpoint.
    expect(report.positionProfit).toBeCloseTo(
      total(held, ({ holdingPnl }) => holdingPnl),
      1,
    )
  })

  test('has signals to confirm, a difference to repair and another to ignore', async () => {
    const pending: { signalId: number }[] = (await read('signalMonitor/pending?assetUnitId=3005')).items
    // The first signal is confirmed alone and the others in one batch, so both ways are covered.
    const [first, ...others] = pending.map(({ signalId }) => signalId)
    const trades = (await read('liveTrading/assetUnits/3005/trades')).total
    expect(await call('POST', `tradeSignals/${first}/confirm`, {})).toMatchObject({ code: 0 })
    expect((await call('POST', `tradeSignals/${first}/confirm`, {})).code).toBe(1)
    expect(await call('POST', 'signalMonitor/batchConfirm', { signalIds: others })).toMatchObject({ code: 0 })
    // The total rises by exactly 4 for the single and the batch confirmation together, so the
    // refused repeat added nothing.
    expect((await read('liveTrading/assetUnits/3005/trades')).total).toBe(trades + 4)

    const [repaired, ignored] = (await read(`${VIEWS}/nettingSummary`)).pending.items
    // The request id makes a decision repeatable: sending a again succeeds without a new decision,
    // while b on the same difference is refused because it is already decided.
    const decide = (id: number, decision: string, requestId: string) =>
      call('POST', `${VIEWS}/nettingSummary/history/${id}/${decision}`, { requestId })
    expect(await decide(repaired.historyId, 'repair', 'a')).toMatchObject({ code: 0 })
    expect((await decide(repaired.historyId, 'repair', 'a')).code).toBe(0)
    expect((await decide(repaired.historyId, 'repair', 'b')).code).toBe(1)
    await decide(ignored.historyId, 'ignore', 'c')
    const summary = await read(`${VIEWS}/nettingSummary`)
    expect(summary.pending.total).toBe(0)
    // A repair brings the broker's net quantity to the target, whereas ignoring accepts the
    // quantity the broker already had. The order of the two entries is checked as well.
    expect(summary.history.items.slice(0, 2)).toMatchObject([
      { resultStatus: 'ALIGNED', brokerNetQuantity: repaired.targetNetQuantity },
      { resultStatus: 'MANUALLY_ACCEPTED', brokerNetQuantity: ignored.brokerNetQuantity },
    ])
  })
})

describe('trading', () => {
  const { call, read, pass } = useBackend()
  const positions = async (unit = UNIT) => (await read(`${unit}/positions`)).directionItems

  // Recomputes the unit's profit from quotes alone and compares it with the dashboard, so
  // valuation and reporting cannot drift apart.
  test('revaluing the positions with later quotes gives the later dashboard', async () => {
    const before = await read(`${UNIT}/dashboard`)
    const held = await positions()
    pass(40)
    let change = 0
    // The positions were read before the clock moved and the quotes after it. A short of 2 lots
    // with multiplier 5 that falls from 100 to 90 adds -1 * -10 * 2 * 5 = 100. No tick runs
    // between these quotes and the later dashboard, so both see the same prices.
    for (const { symbol, direction, currentPrice, quantity, contractMultiplier } of held) {
      const [{ last }] = await read(`liveTrading/quotes?symbols=${symbol}`)
      change += (direction === 'SHORT' ? -1 : 1) * (last - currentPrice) * quantity * contractMultiplier
    }
    const after = await read(`${UNIT}/dashboard`)
    // Without a price move the checks below would pass trivially.
    expect(change).not.toBe(0)
    expect(after.accountMetrics.equity).toBeCloseTo(before.accountMetrics.equity + change, 2)
    expect(after.accountMetrics.todayProfit).toBeCloseTo(before.accountMetrics.todayProfit + change, 2)
    // The NAV moves by the profit divided by the performance base, so 5,000 on a base of 1,000,000
    // adds 0.005.
    expect(after.performanceNetAssetValue).toBeCloseTo(
      before.performanceNetAssetValue + change / before.assetUnit.performanceBaseEquity,
      8,
    )
  })

  test('a new unit fails to start, starts, trades, closes with a pause, resumes and is deleted', async () => {
    const form = { realAccountId: 1, assetUnitName: '新单元', allocatedCapital: 500_000, workflowId: 'wf-2101' }
    const created = await call('POST', 'accountHierarchy/assetUnits/withStrategy', {
      ...form,
      tradeMode: 'REAL_TRADING',
      riskAcknowledged: true,
    })
    const { assetUnitId: id, strategyUnitId } = created.data.assetUnit
    const unit = `liveTrading/assetUnits/${id}`
    const listed = async () => (await read('liveTrading/assetUnits')).items.at(-1)
    // The request is not awaited at once, because only pass moves the clock and waiting for the
    // response first could hang. Polling makes sure the start has begun before the 8 seconds run,
    // and the response is collected afterwards.
    const start = async () => {
      const response = call('POST', 'strategies/startTrade', { productStrategyId: strategyUnitId })
      await expect.poll(async () => (await listed()).runtimeStatus).toBe('STARTING')
      pass(8)
      await response
    }
    // Injects a failure for the next start. The second start succeeds without clearing it, so it
    // applies only once.
    await call('POST', '/simulator/world', { units: [{ id, startFailure: { stage: 'start', reason: '脚本错误' } }] })
    await start()
    expect(await listed()).toMatchObject({ runtimeStatus: 'STOPPED', runtimeError: '脚本错误' })
    await start()
    expect(await positions(unit)).toMatchObject([{ symbol: 'CU2603', quantity: 1 }])

    const close = { requestId: 'a', symbol: 'CU2603', positionSide: 'LONG', quantity: 1, afterClose: 'PAUSE' }
    await call('POST', `${unit}/positions/close`, close)
    // The same request id is accepted again, while a different id during the running close gets a
    // failed check back. Neither may add a second close.
    expect((await call('POST', `${unit}/positions/close`, close)).code).toBe(0)
    expect((await call('POST', `${unit}/positions/close`, { ...close, requestId: 'b' })).data.checks).toHaveLength(1)
    // The position remains listed until its closing order has filled, which the 400 seconds below
    // allow for.
    expect(await positions(unit)).toMatchObject([{ manualCloseInProgress: true }])
    pass(400)
    expect(await positions(unit)).toEqual([])
    // The pause kept the contract flat after the close. Resuming lets the strategy take its
    // position again.
    await call('POST', `${unit}/positions/execution/resume`, { symbol: 'CU2603' })
    expect(await positions(unit)).toHaveLength(1)
    expect(await call('GET', `${unit}/logs/download?category=ORDER`)).toContain('已恢复自动执行')

    // Deletion is refused while the unit is still running and accepted after everything is
    // stopped.
    expect((await call('DELETE', `accountHierarchy/assetUnits/${id}`)).code).toBe(1)
    await call('POST', 'liveTrading/stopAll', { requestId: 'c' })
    expect((await read('riskAlerts/overview')).runningStrategyCount).toBe(0)
    const equity = async () => (await read(`${REVIEW}/realtimeMetrics`)).metrics.accountTotalEquity
    const before = await equity()
    expect((await call('DELETE', `accountHierarchy/assetUnits/${id}`)).code).toBe(0)
    // Compared exactly, not approximately: no tick runs in between, and deleting the unit must not
    // change the account's total equity.
    expect(await equity()).toBe(before)
  })

  test('an edit without a trade mode keeps the one that the cockpit has set', async () => {
    // Finds the first stopped workflow strategy. Using the same search after the edit shows that
    // the strategy is still stopped, and the id confirms it is the same one.
    const stopped = async () =>
      (await read('strategies/list')).find(
        ({ workflowType, status }: Record<string, unknown>) => workflowType === '工作流' && status === 0,
      )
    const { id, strategyId, accountId } = await stopped()
    await call('POST', `strategies/${id}/trade-mode`, { tradeMode: 'signal_only' })
    // The update leaves out tradeMode on purpose, so a default written in its place would show up
    // below.
    expect(await call('PUT', 'strategies/update', { id, accountId, strategyId, name: '新名称' })).toMatchObject({
      code: 0,
    })
    expect(await stopped()).toMatchObject({ id, name: '新名称', tradeMode: 'signal_only' })
  })

  test('a transfer moves cash but not the NAV, and cannot overdraw', async () => {
    const transfer = (adjustmentType: string, amount: number) =>
      call('POST', `${UNIT}/cashTransfer`, { adjustmentType, amount })
    const before = await read(`${UNIT}/dashboard`)
    await transfer('WITHDRAW', 100_000)
    // Both directions have a limit, so 9,000,000 is refused as a withdrawal and as a deposit.
    expect((await transfer('WITHDRAW', 9e6)).code).toBe(1)
    expect((await transfer('DEPOSIT', 9e6)).code).toBe(1)
    const after = await read(`${UNIT}/dashboard`)
    // Equity falls by the first 100,000 only, which shows that the two refused transfers left no
    // trace.
    expect(after.accountMetrics.equity).toBeCloseTo(before.accountMetrics.equity - 100_000, 2)
    expect(after.performanceNetAssetValue).toBeCloseTo(before.performanceNetAssetValue, 8)
  })

  test('comparison lines carry actions that work', async () => {
    const lines = async () => (await read(`${UNIT}/positions?includeComparisonHistory=true`)).comparisonItems
    // The open differences are listed first. The first line is ignored through its signal and leg,
    // the second is repaired.
    const [ofLeg, { supplementAction }] = await lines()
    // The action serves as its own request body, and its endpoint starts with a slash, so the
    // helper uses it unchanged.
    await call('POST', supplementAction.endpoint, supplementAction)
    await call('POST', `${UNIT}/positionComparisons/acknowledgeMismatch`, ofLeg.ignoreAction)
    // Once neither line can be supplemented, both lose their place at the top and return to
    // newest-first order, behind a line that already matches.
    expect((await lines()).slice(0, 3)).toMatchObject([
      { matched: true },
      { acknowledged: true },
      { matched: true, canSupplement: false },
    ])
  })

  test.each([
    ['globalRules/MAX_ORDER_QUANTITY', { ruleValue: 1 }, '单笔委托手数上限 1 手'],
    ['assetUnits/3001/rules/ACCOUNT_MARGIN_RATIO_LIMIT', { ruleValue: 0.05 }, '保证金占比上限 5%'],
    [
      'realAccounts/1/thresholds',
      { dailyLossLimit: 0.03, marginRatioLimit: 0.05, nearThresholdRatio: 0.8 },
      '账号保证金上限 5%',
    ],
  ])('tightening %s intercepts the next order', async (path, limit, reason) => {
    // Asks for 2 lots, which is above the limit of 1 in the first case. The other two cases
    // tighten margin ratios to 5% instead.
    const signal = async () =>
      (await call('POST', '/simulator/signals', { assetUnitId: 3001, quantity: 2 })).data.status
    // The same signal must fill before the limit changes, so the later rejection can only come
    // from the new limit.
    expect(await signal()).toBe('FILLED')
    await call('PUT', `riskAlerts/${path}`, { ...limit, enabled: true })
    expect(await signal()).toBe('REJECTED')
    // The newest event comes first, and its text must name the limit that stopped the order.
    expect((await read('riskAlerts/events')).items[0]).toMatchObject({
      decision: 'REJECT',
      content: expect.stringContaining(reason),
    })
  })

  test('the ledger matches the broker once its issue is resolved', async () => {
    expect((await read(`${VIEWS}/brokerReconciliation`)).summary).toMatchObject({ matched: false, openIssueCount: 2 })
    await call('POST', `${VIEWS}/reconciliationIssues/71/resolve`, {})
    // One issue is still open here, so a match with the broker does not require every issue to be
    // resolved.
    expect((await read(`${VIEWS}/brokerReconciliation`)).summary).toMatchObject({ matched: true, openIssueCount: 1 })
  })

  test('the report escapes names', async () => {
    await call('PUT', 'accountHierarchy/assetUnits/3001', { assetUnitName: '<i>铜' })
    // The name must appear with its angle brackets as numeric entities, so a browser shows it as
    // text. The pattern between the doctype and the name also spans line breaks.
    expect(await call('GET', `${REVIEW}/report/download?period=1M`)).toMatch(/^<!doctype html>[^]*&#60;i&#62;铜/)
  })
})
