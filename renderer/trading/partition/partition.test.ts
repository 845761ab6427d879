/*
 * Checks the partition texts against fixed records, then drives the whole page against a fake
 * backend. The text tests flatten figures and cells into one string, so a wrong label, order or
 * format shows up in a single comparison. The page test is one long sequence: each step builds on
 * the account, view and failure left by the step before, and its waits are matched to the 15
 * second poll.
 */
import { expect, test } from 'vitest'
import {
  after,
  cellsOf,
  figuresOf,
  later,
  ok,
  onPage,
  refused,
  respond,
  takeRequests,
  toasts,
} from '@/renderer/trading/testing/fake-backend'
import {
  accountFigures,
  LEDGER_COLUMNS,
  METRIC_COLUMNS,
  POSITION_COLUMNS,
  productFigures,
  profitRanking,
  reconciliationBanner,
} from './partition-texts'
import { usePartitionPage } from './use-partition-page'

test('each figure shows its own field', () => {
  // The values within a record differ from each other, so a figure that reads its neighbour's
  // field changes the expected string.
  const summary = {
    assetUnitCount: 1,
    internalEquity: 1234.6,
    availableCash: 3,
    occupiedMargin: 4,
    netExposureRatio: 0.05,
    reserveBalance: -6,
  }
  const unit = {
    assetUnitId: 1,
    equity: 1,
    availableCash: 2,
    occupiedMargin: 3,
    positionProfit: 4,
    closeProfit: -5,
    netAssetValue: 6,
  }
  const product = {
    equity: 1,
    productNav: 2,
    dailyReturn: -0.03,
    cumulativeReturn: 0.04,
    assetUnitCount: 5,
    strategyCount: 6,
  }
  // This metric has no verdict, hence the dash in its last cell.
  const metric = { metric: 'm', systemValue: 0.1, brokerValue: 0.2, difference: 0.0123, unit: 'RATIO' }
  const position = {
    symbol: 'AU',
    systemLongQty: 1,
    systemShortQty: 2,
    brokerLongQty: 3,
    brokerShortQty: 4,
    longDifference: 5,
    shortDifference: -6,
  }
  expect(figuresOf(accountFigures(summary))).toBe(
    '资产单元数 1 | 内部分仓总权益 ¥1,235 | 可用资金 ¥3 | 占用保证金 ¥4 | 净敞口率 +5.00% | 准备金余额 ¥-6',
  )
  expect(cellsOf(LEDGER_COLUMNS, unit)).toBe(
    '资产单元 — | 权益 ¥1.00 | 可用 ¥2.00 | 占用保证金 ¥3.00 | 持仓盈亏 +4.00 | 平仓盈亏 -5.00 | 净值 6.0000',
  )
  expect(figuresOf(productFigures(product))).toBe(
    '产品权益 ¥1 | 产品净值 2.0000 | 当日收益 -3.00% | 累计收益 +4.00% | 资产单元数 5 | 策略数 6',
  )
  expect(cellsOf(METRIC_COLUMNS, metric)).toBe('项目 m | 系统内部分仓 10.00% | 柜台快照 20.00% | 差异 +1.23% | 一致 —')
  // The broker value is left out on purpose: it must show a dash while the other cells are still
  // formatted.
  expect(
    cellsOf(METRIC_COLUMNS, { metric: 'm', systemValue: -1234.5, difference: 2, unit: 'CNY', matched: false }),
  ).toBe('项目 m | 系统内部分仓 ¥-1,234.50 | 柜台快照 — | 差异 +¥2.00 | 一致 !')
  // The slice picks the difference column alone, to check that an amount rounded to zero loses its
  // plus.
  expect(cellsOf(METRIC_COLUMNS.slice(3, 4), { metric: 'm', difference: 0.001, unit: 'CNY' })).toBe('差异 ¥0.00')
  expect(cellsOf(POSITION_COLUMNS, position)).toBe(
    '合约 AU | 系统多/空 1 / 2 | 柜台多/空 3 / 4 | 多头差异 +5.00 | 空头差异 -6.00',
  )
})

test('the ranking is sized by the largest absolute profit', () => {
  const sizes = (...profits: number[]) =>
    profitRanking({ productId: 1, assetUnits: profits.map((profit) => ({ assetUnitId: 1, profit })) }).map(
      ({ size }) => size,
    )
  // Results come in ranking order, not input order: 100, 1, then -200.
  expect(sizes(-200, 1, 100)).toEqual([50, 2, 100])
  expect(sizes(0, 0)).toEqual([0, 0])
})

test.each([
  [undefined, 'i 请选择账号并执行对账'],
  [{}, 'i 暂无柜台快照'],
  [{ context: { brokerSnapshotAvailable: true }, summary: { matched: true } }, '✓ 系统内部分仓'],
  [
    { context: { brokerSnapshotAvailable: true }, summary: { mismatchedMetricCount: 2, openIssueCount: 3 } },
    '! 发现 2 项指标差异，当前 3 项',
  ],
])('the banner of %j', (record, start) => {
  const { mark, text } = reconciliationBanner(record)
  expect([mark, text].join(' ')).toContain(start)
})

// The steps must stay in this order, as later ones reuse the account that the retry brings in.
test('failures show in the banner until a read succeeds; the reconciliation is never polled', async () => {
  respond('/overview', () => refused())
  const page = onPage(usePartitionPage)
  await page.start()
  await page.refresh()
  // The empty toast list covers both sides: the failed refresh reports no success, and the failure
  // itself is left to the banner.
  expect({ failure: page.reads.failure, toasts }).toEqual({ failure: '加载期货账号失败', toasts: [] })

  respond('/overview', () => ok([{ id: 1 }, { id: 2 }]))
  respond('/1/partitionOverview', () => refused())
  await page.reads.retry()
  await later(15_000)
  expect(page.reads.failure).toBe('查询失败')
  // The answer takes 500 ms, so the wait below spans one poll interval and that delay.
  respond('/1/partitionOverview', () => after(500, ok({ summary: { internalEquity: 1 } })))
  await later(15_500)
  expect(page.reads.failure).toBe('')

  respond('/2/partitionOverview', () => ok({ summary: { internalEquity: 2 } }))
  // Account 1 is still being read, with its 500 ms delay, when account 2 is chosen. The late
  // answer must not replace the figures of account 2.
  await Promise.all([page.loadView(), page.chooseAccount(2), later(500)])
  expect(page.partition.value?.summary?.internalEquity).toBe(2)

  await page.switchView('reconciliation')
  // Takes out the requests made so far, so the check below sees just those of the next minute,
  // which is four poll intervals long.
  takeRequests()
  await later(60_000)
  expect(takeRequests()).toEqual([])
})
