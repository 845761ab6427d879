/*
 * Checks the review texts with fixed records and then the page's handling of units against a fake
 * backend. The text tests join cells or figures into one string, and the axis test feeds the
 * output of dailyBars to columnAxis, so both must agree on the scale. The last test follows one
 * unit through a refused read and its later disappearance.
 */
import { expect, test } from 'vitest'
import {
  cellsOf,
  figuresOf,
  ok,
  onPage,
  refused,
  requests,
  respond,
  toasts,
} from '@/renderer/trading/testing/fake-backend'
import { columnAxis } from '@/renderer/trading/shared/bar-charts/bars'
import { dailyBars, reviewFigures, STAGE_COLUMNS, TRADE_COLUMNS, UNIT_COLUMNS } from './review-texts'
import { useReviewPage } from './use-review-page'

test('each figure shows its own field', () => {
  // todayProfit is not among the review figures; it is there for the unit table, which reuses this
  // object.
  const metrics = { cumulativeReturn: 0.01, maxDrawdown: -0.02, todaySharpeRatio: 3, winRate: 0.04, todayProfit: 5 }
  const stage = {
    label: '今日',
    profit: 1,
    returnRate: 0.02,
    tradeCount: 3,
    winRate: 0.04,
    maxDrawdown: -0.05,
    commission: 6,
  }
  const trade = { assetUnitCode: 'AU-1', symbol: 'CU', direction: 'short', quantity: 2, netPnl: -4, slippageTicks: 0 }
  // One time uses a T and the other a space, as the cut must give hours and minutes for both.
  const times = { openTime: '2026-01-05T09:30:00', openPrice: 3000, closeTime: '2026-01-05 10:15:00', closePrice: 3002 }
  expect(figuresOf(reviewFigures(metrics))).toBe(
    '账户累计收益 +1.00% | 最大回撤 -2.00% | 日夏普 3.00 | 整体胜率 +4.00%',
  )
  expect(cellsOf(UNIT_COLUMNS, { ...metrics, source: 'AGENT', tradeMode: 'SIGNAL_ONLY' })).toBe(
    '工作流 — | 来源 智能体 | 今日 +5.00 | 累计收益 +1.00% | 最大回撤 -2.00% | 日夏普 3.00 | 胜率 +4.00% | 状态 仅看信号',
  )
  expect(cellsOf(STAGE_COLUMNS, stage)).toBe(
    '区间 今日 | 盈亏 +1.00 | 收益率 +2.00% | 交易笔数 3 | 胜率 +4.00% | 最大回撤 -5.00% | 手续费 ¥6.00',
  )
  expect(cellsOf(TRADE_COLUMNS, { ...trade, ...times })).toBe(
    '资产单元 AU-1 | 标的 CU | 方向 空 | 手数 2 | 开仓 09:30 @3,000 | 平仓 10:15 @3,002 | 单笔盈亏 -4.00 | 持仓时长 — | 滑点 0.0 跳 | 状态 已平',
  )
  // The slice takes the closing and profit columns, two of those that change while a trade is
  // open.
  expect(cellsOf(TRADE_COLUMNS.slice(5, 7), { ...trade, ...times, status: 'HOLDING' })).toBe(
    '平仓 持仓中 | 单笔盈亏 -4.00（浮）',
  )
  // The last day has neither date nor profit and must still yield a bar.
  const days = dailyBars([{ dailyProfit: 1500 }, { dailyProfit: -750 }, {}])
  expect(days.map(({ text, size }) => [text, size])).toEqual([
    ['+1.5k', 92],
    ['-750', 46],
    ['0', 3],
  ])
})

// In the first case the largest value is a loss, yet it sets the scale: 900 stands at 92, so 300
// stands at 30.7, rounded to 31.
test.each([
  [[300, -900], '900@92 600@61 300@31 0@0'],
  [[0, 0], '0@0'],
])('the axis of the daily profits %j measures the upward columns', (profits, labels) => {
  const axis = columnAxis(dailyBars(profits.map((dailyProfit) => ({ dailyProfit }))))
  expect(axis.map(({ text, height }) => `${text}@${Math.round(height)}`).join(' ')).toBe(labels)
})

test("a unit never shows another's figures, and one that is gone gives way to the whole account", async () => {
  respond('/realAccounts/overview', () => ok([{ id: 1 }]))
  respond('/1/overview', () => ok({ assetUnits: [{ assetUnitId: '7' }] }))
  // The answer depends on the unit: the whole account succeeds and a single unit is refused, so
  // the result tells which one was asked for.
  respond('/stageSummary', ({ assetUnitId }) => (assetUnitId ? refused() : ok({ periods: [{ profit: 1 }] })))
  const page = onPage(useReviewPage)
  await page.load()
  await page.show('stages')
  await page.show('stages', 7)
  // The second error toast shows that the refresh kept unit 7, although the backend sends its id
  // as text. A fall back to the whole account would have succeeded.
  await page.refresh()
  expect({ stages: page.stages.value, toasts }).toEqual({
    stages: undefined,
    toasts: ['error: 加载阶段总结失败', 'error: 加载阶段总结失败'],
  })

  // A null list is read as no units, so unit 7 is gone and the page must return to the whole
  // account.
  respond('/1/overview', () => ok({ assetUnits: null }))
  await page.refresh()
  expect(page.unitId.value).toBe(0)
  // The last request carries no unit id, which means the reset happened before the view was read.
  expect(requests.at(-1)?.sent).toEqual({})
  expect(toasts.at(-1)).toBe('success: 绩效复盘数据已刷新')
})
