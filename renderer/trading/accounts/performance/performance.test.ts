/*
 * Checks the figures, columns and bars first, and then how usePerformance polls, refreshes and
 * recovers from failures. Most of the later tests begin with open, which sets the clock, loads one
 * sub-tab, starts the polling and then changes the answers, so a new value on the screen must come
 * from a later read. later moves the time on. takeRequests gives the reads since its last call and
 * empties the list, so a call whose result is unused just drops earlier reads.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import {
  after,
  cellsOf,
  figuresOf,
  later,
  ok,
  onPage,
  refused,
  requests,
  respond,
  takeRequests,
  toasts,
} from '@/renderer/trading/testing/fake-backend'
import { readRealAccount } from '@/renderer/trading/api/real-account'
import { STAGE_COLUMNS, summaryRow, TRADE_COLUMNS, UNIT_COLUMNS } from './performance-columns'
import { contributionBars, dailyBars, gainBars, metricCards, riskReturnRows } from './performance-figures'
import { usePerformance, type PerformanceView } from './use-performance'

test('each figure shows its own field', () => {
  // The values differ from one another, so a swapped field shows up in the text. The account's 8
  // and 9 also differ from the 1 and 4 of the metrics, which tells the two sources apart.
  const returns = { todayProfit: -2, maxDrawdown: -0.03, cumulativeReturn: 0.05, todaySharpeRatio: 6, winRate: 0.07 }
  const metrics = { ...returns, accountTotalEquity: 1, availableCash: 4 }
  const account = readRealAccount({ dynamicEquity: 8, availableCash: 9 })
  const stage = {
    period: 'WEEK',
    profit: 1,
    returnRate: 0.02,
    tradeCount: 3,
    winRate: 0.04,
    maxDrawdown: -0.05,
    commission: 6,
  }
  const trade = { quantity: 1, floatingPnl: 2, realizedPnl: 3, netPnl: 4, commission: 5, slippageTicks: 0 }
  expect(figuresOf([...metricCards(metrics, account), ...riskReturnRows(metrics)])).toBe(
    '账户总权益 ¥1.00 | 今日盈亏 -¥2.00 | 历史最大回撤 -3.00% | 可用资金 ¥4.00 | 累计收益 +5.00% | 日夏普 6.00 | 历史胜率 +7.00%',
  )
  expect(figuresOf(metricCards({}, account))).toBe('账户总权益 ¥8.00 | 今日盈亏 — | 历史最大回撤 — | 可用资金 ¥9.00')
  expect(cellsOf(UNIT_COLUMNS, { ...returns, workflowType: 'agent_flow' })).toBe(
    '来源 智能体 | 今日收益 -2.00 | 累计收益 +5.00% | 历史最大回撤 -3.00% | 日夏普 6.00 | 历史胜率 +7.00%',
  )
  // The modes stand in different fields and in lower case, and both still count as signal-only,
  // which leaves one unit of three.
  expect(summaryRow([{ mode: 'paper' }, { tradeMode: 'signal_only' }, {}], metrics).workflowName).toBe(
    '3 单元 · 剔除仅信号后 1 单元计入',
  )
  expect(cellsOf(STAGE_COLUMNS, stage)).toBe(
    '区间 本周 | 盈亏 +1.00 | 收益率 +2.00% | 交易笔数 3 | 胜率 +4.00% | 最大回撤 -5.00% | 手续费 ¥6.00',
  )
  expect(cellsOf(TRADE_COLUMNS.slice(3), { ...trade, status: 'HOLDING' })).toBe(
    '手数 1 | 开仓 — | 平仓 持仓中 | 单笔盈亏 +2.00（浮） | 持仓时长 — | 手续费 ¥5.00 | 滑点 0跳 | 状态 持仓',
  )
  // There is no closing time, so just the opening column has a second line, with the price rounded
  // to four decimals.
  const opened = { openTime: '2026-01-05 09:31:00', openPrice: 101_316.666_666_67 }
  expect(TRADE_COLUMNS.map(({ below }) => below?.(opened)).filter(Boolean)).toEqual(['@101,316.6667'])
  // Column 6 is the result. Without a status the trade counts as closed and shows its realized 3,
  // until a result of its own, 7, takes precedence.
  expect([trade, { ...trade, singleTradePnl: 7 }].map((row) => cellsOf(TRADE_COLUMNS.slice(6, 7), row)).join()).toBe(
    '单笔盈亏 +3.00,单笔盈亏 +7.00',
  )
  expect(dailyBars([1.5, 0.001].map((dailyProfit) => ({ dailyProfit }))).map(({ text }) => text)).toEqual(['+1.5', '0'])
  const contributions = [-200, 100, 1].map((netContribution) => ({ netContribution }))
  const sizes = [gainBars, contributionBars].map((bars) => bars(contributions).map(({ size }) => size))
  // Sizes are measured against the loss of 200. Among the gains, 100 gets 50 of 100, and 1 would
  // get 0.5 but is raised to the least size of 1. Among all contributions, 100 gets 40 of 80, 1 is
  // raised to 6, and the loss itself gets 80 and comes last.
  expect(sizes).toEqual([
    [50, 1],
    [40, 6, 80],
  ])
})

/** Opens a sub-tab on a Monday in Beijing; from then on the backend has fresh figures. */
async function open(view: PerformanceView, time = '10:00') {
  vi.setSystemTime(new Date(`2026-01-05T${time}+08:00`))
  const assetUnits = [
    { assetUnitId: 7, todayProfit: 1, winRate: 0.5 },
    { assetUnitId: 8, todayProfit: 2 },
  ]
  respond('/overview', () =>
    ok({ metrics: { todayProfit: 1, winRate: 0.6 }, equityCurve: { points: [{ equity: 1 }] }, assetUnits }),
  )
  const performance = onPage(() => usePerformance(ref(1), () => true))
  performance.subTab.value = view
  await performance.load()
  performance.startPolling()
  takeRequests()
  // The id '7' is a string and still has to find unit 7. Unit 99 is not in the overview and must
  // not be added, and unit 8 is left out here, so it has to keep its profit of 2.
  const freshUnits = [{ assetUnitId: '7', todayProfit: 9 }, { assetUnitId: 99 }]
  respond('/realtimeMetrics', () => ok({ metrics: { todayProfit: 5 }, equityCurve: null, assetUnits: freshUnits }))
  respond('/chartAnalysis', () => ok({ contributionPriceTime: 'fresh' }))
  return performance
}

// Each row gives the sub-tab, the reads of one poll, the account's profit, the profits of the
// units, and the contribution time. Of the two tabs that read fresh metrics, just "stages" passes
// them on to the unit rows.
test.each([
  ['overview', ['realtimeMetrics', 'chartAnalysis'], 5, [1, 2], 'fresh'],
  ['stages', ['realtimeMetrics'], 5, [9, 2], undefined],
  ['charts', ['chartAnalysis', 'stageSummary'], 1, [1, 2], 'fresh'],
  ['trades', ['tradeReviews'], 1, [1, 2], undefined],
] as const)(
  'a poll on "%s" reads %j and merges only its share',
  async (view, reads, todayProfit, unitProfits, charted) => {
    const { overview, charts } = await open(view)
    const curve = overview.value!.equityCurve
    await later(1000)
    const { metrics, assetUnits, equityCurve } = overview.value!
    expect({
      takeRequests: takeRequests(),
      metrics,
      contributionPriceTime: charts.value?.contributionPriceTime,
    }).toEqual({ takeRequests: reads, metrics: { todayProfit, winRate: 0.6 }, contributionPriceTime: charted })
    expect(assetUnits.map((unit) => unit.todayProfit)).toEqual(unitProfits)
    // The fresh unit has no win rate, so the one that was loaded has to survive the merge.
    expect(assetUnits[0]?.winRate).toBe(0.5)
    // Asks for the very same object: a poll of the figures must not replace the curve, even though
    // its answer holds null there.
    expect(equityCurve).toBe(curve)
  },
)

test.each([
  ['overview', ['overview', 'chartAnalysis']],
  ['stages', ['overview']],
  ['charts', ['overview', 'chartAnalysis', 'stageSummary']],
  ['trades', ['overview', 'tradeReviews']],
] as const)('a refresh on "%s" reads %j, also after the close', async (view, reads) => {
  // At 16:00 the market is closed, but a refresh that is asked for still reads everything the tab
  // needs.
  const { load, loadView } = await open(view, '16:00')
  await load()
  expect(takeRequests()).toEqual(reads)
  await loadView()
  // loadView reads what belongs to the tab alone, without the overview, so on "stages" it reads
  // nothing.
  expect(takeRequests()).toEqual(reads.slice(1))
})

test('in trading hours the curve is read once a minute, unless another period is loading', async () => {
  const { overview, changePerformancePeriod } = await open('overview')
  const curveReads = () => takeRequests().filter((read) => read === 'overview').length
  respond('/overview', () => ok({ equityCurve: { points: [{ equity: 1 }, { equity: 2 }] } }))
  // The two waits fall on either side of the full minute: nothing after 59 seconds, one read after
  // 61.
  await later(59_000)
  expect({ reads: curveReads(), points: overview.value?.equityCurve.points.length }).toEqual({ reads: 0, points: 1 })
  await later(2000)
  expect({ reads: curveReads(), points: overview.value?.equityCurve.points.length }).toEqual({ reads: 1, points: 2 })
  await later(120_000)
  expect(curveReads()).toBe(2)

  // The change of period takes longer than the wait that follows. The single read counted below is
  // its own, so the reads that were due each minute have been held back.
  respond('/overview', () => after(200_000, refused()))
  void changePerformancePeriod('1W')
  await later(190_000)
  expect(curveReads()).toBe(1)
})

/**
 * The flag is set before the event goes out, so a listener already finds the new state.
 */
const showPage = (isShown: boolean) =>
  Object.assign(document, { hidden: !isShown }).dispatchEvent(new Event('visibilitychange'))

test('after the close the figures are read once more, when the page is shown again, and now and then', async () => {
  const { overview, subTab } = await open('overview', '15:14')
  showPage(false)
  // The hour takes the clock from 15:14 past the close to 16:14, and a hidden page reads nothing
  // in that time.
  await later(3_600_000)
  respond('/overview', () => ok({ metrics: { todayProfit: 7 } }))
  expect(takeRequests()).toEqual([])
  showPage(true)
  await later()
  expect({ requests: takeRequests(), todayProfit: overview.value?.metrics.todayProfit }).toEqual({
    requests: ['overview', 'chartAnalysis'],
    todayProfit: 7,
  })

  // After the close the figures rest for ten minutes: nothing for 599 seconds, and a round of
  // reads in the next one.
  await later(599_000)
  expect(takeRequests()).toEqual([])
  respond('/overview', () => refused())
  await later(1000)
  expect(takeRequests()).toEqual(['overview', 'chartAnalysis'])
  respond('/overview', () => ok({}))
  // Only the overview was refused, so it alone is read again, within seconds and not after another
  // ten minutes.
  await later(3000)
  expect(takeRequests()).toEqual(['overview'])
  // The computer sleeps until the next morning. Timers and the steady clock stand still.
  vi.setSystemTime(Date.now() + 14 * 3_600_000)
  // One second of timers is enough, since the date has moved on by 14 hours. Counting timer ticks
  // alone would take the figures for recent ones.
  await later(1000)
  expect(takeRequests()).toEqual(['overview', 'chartAnalysis'])

  subTab.value = 'trades'
  // Trades are still read every second here, while the other figures rest.
  await later(2000)
  expect(takeRequests()).toEqual(['tradeReviews', 'tradeReviews'])
})

test('figures that were read shortly before the close are not taken for the last ones', async () => {
  const { subTab } = await open('trades', '15:14')
  // The close passes while the trades tab is open, and that tab does not read the overview.
  await later(120_000)
  takeRequests()
  subTab.value = 'stages'
  // The overview dates from 15:14, before the close. It is only minutes old, but has to be read
  // once more, and then just once in two seconds.
  await later(2000)
  expect(takeRequests()).toEqual(['overview'])
})

test('after the close, a change of period that fails keeps the curve of the last one', async () => {
  const { overview, period, changePerformancePeriod } = await open('overview', '16:00')
  respond('/overview', () => refused())
  // The read that is due after ten minutes is refused, which leaves the overview waiting for a
  // retry when the period is changed.
  await later(600_000)
  respond('/overview', () => after(2500, refused()))
  void changePerformancePeriod('1W')
  // Set after the change has been sent, so just later reads get this answer. The change fails
  // after 2.5 seconds, and a second later the chosen period and that of the curve have to agree on
  // 1D.
  respond('/overview', () => after(2000, ok({ equityCurve: { points: [{ equity: 2 }] } })))
  await later(3500)
  expect({ chosen: period.value, shown: overview.value?.equityCurve.period }).toEqual({ chosen: '1D', shown: '1D' })
})

test('a poll that fails or hangs holds up no other, and its failure shows until it succeeds', async () => {
  const { overview, charts, reads, clear } = await open('overview')
  respond('/chartAnalysis', () => refused('忙'))
  await later(1000)
  // The fresh metrics arrive although the other read of the same poll was refused. A failed poll
  // shows in reads and raises no toast.
  expect({ todayProfit: overview.value?.metrics.todayProfit, failure: reads.failure, toasts }).toEqual({
    todayProfit: 5,
    failure: '忙',
    toasts: [],
  })
  // This read hangs for five seconds, while the metrics have to move on to 6 and then to 7.
  respond('/chartAnalysis', () => after(5000, ok({ contributionPriceTime: 'late' })))
  respond('/realtimeMetrics', () => ok({ metrics: { todayProfit: 6 } }))
  await later(1000)
  respond('/realtimeMetrics', () => ok({ metrics: { todayProfit: 7 } }))
  await later(1000)
  // The failure is still shown, because the contributions have not been read successfully since.
  expect({ todayProfit: overview.value?.metrics.todayProfit, failure: reads.failure }).toEqual({
    todayProfit: 7,
    failure: '忙',
  })
  await later(4000)
  expect({ priceTime: charts.value?.contributionPriceTime, failure: reads.failure }).toEqual({
    priceTime: 'late',
    failure: '',
  })
  respond('/chartAnalysis', () => after(500, ok({})))
  await later(1000)
  // Comes while a read is under way. Its answer arrives half a second later and must not bring the
  // cleared figures back.
  clear()
  await later(500)
  expect({ overview: overview.value, charts: charts.value }).toEqual({ overview: undefined, charts: undefined })
})

test('an overview that could not be read is read again by itself', async () => {
  const { load, reads } = await open('stages')
  respond('/overview', () => refused())
  // The caller of load is told of the failure by a rejection, and the polling takes the reading up
  // again.
  await expect(load()).rejects.toThrow()
  await later(2000)
  expect(reads.failure).toBe('加载绩效失败')
  respond('/overview', () => ok({}))
  await later(1000)
  expect(reads.failure).toBe('')
})

test('trades show as loading from a change of their search text until the next poll, which begins at page 1', async () => {
  const { trades, tradeKeyword } = await open('trades')
  trades.page.value = 5
  tradeKeyword.value = 'cu'
  // The old rows no longer fit the new text, so loading has to show at once, before a request has
  // gone out.
  expect(trades.reads.loading).toBe(true)
  await later(1000)
  // The page was 5 before the text changed, and the request has to ask for page 1.
  const { keyword, page } = requests.at(-1)!.sent
  expect({ isLoading: trades.reads.loading, keyword, page }).toEqual({ isLoading: false, keyword: 'cu', page: 1 })
})

test('a change of period during the first load leaves no contributions out', async () => {
  respond('/overview', () => after(100, ok({})))
  respond('/chartAnalysis', () => ok({ contributionPriceTime: 'fresh' }))
  const { charts, load, changePerformancePeriod } = onPage(() => usePerformance(ref(1), () => true))
  // The change takes over while the first overview is still being read. The contributions of that
  // first load are needed all the same.
  await Promise.all([load(), changePerformancePeriod('1W'), later(100)])
  expect(charts.value?.contributionPriceTime).toBe('fresh')
})

test('of several periods the last one chosen counts; after a failure it is again that of the curve on the screen', async () => {
  const { period, overview, load, changePerformancePeriod } = await open('stages')
  const periods = () => ({ curve: overview.value?.equityCurve.period, chosen: period.value })
  // The period chosen first answers first, after 100 ms, and the one chosen last after 200 ms.
  respond('/overview', (sent) => after(sent.period === '1W' ? 100 : 200, ok({})))
  void changePerformancePeriod('1W')
  void changePerformancePeriod('1M')
  await later(100)
  // The answer for 1W has arrived but is dropped, because 1M has been chosen since; the curve
  // stays at 1D until the answer for 1M.
  expect(periods()).toEqual({ curve: '1D', chosen: '1M' })
  await later(100)
  expect(periods()).toEqual({ curve: '1M', chosen: '1M' })

  respond('/overview', () => after(100, refused()))
  // Both changes fail, yet there is one toast, and the choice returns to 1M, the period of the
  // curve that is still shown.
  await Promise.all([changePerformancePeriod('3M'), changePerformancePeriod('1Y'), later(100)])
  expect({ ...periods(), toasts }).toEqual({ curve: '1M', chosen: '1M', toasts: ['error: 切换绩效周期失败'] })

  // A refresh takes the place of the change that is under way.
  void changePerformancePeriod('3M')
  // The refresh fails too, so the choice of 3M must not linger beside a curve of 1M.
  await Promise.all([expect(load()).rejects.toThrow(), later(100)])
  expect(periods()).toEqual({ curve: '1M', chosen: '1M' })
})
