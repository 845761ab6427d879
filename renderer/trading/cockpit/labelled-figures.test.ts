/*
 * Checks that the cockpit's metrics and table columns each show the right field, and pins the
 * order states and the pager. Most fields get distinct running numbers, pass through the real
 * readers and are compared as displayed text, so two swapped fields change the result. Because the
 * numbers follow the order of the names in each string, moving or inserting a name shifts the
 * expected values.
 */
import { expect, test } from 'vitest'
import { ACTIVITY_READERS, readDashboard, readPositionsView } from '@/renderer/trading/api/live-trading/readers'
import type { ListColumn } from './activity/list-columns'
import { pageNumbers } from './activity/page-numbers'
import { ORDER_COLUMNS, SIGNAL_COLUMNS, TRADE_COLUMNS } from './activity/record-columns'
import { metricCards, metricGroups } from './overview/unit-metrics'
import { POSITION_COLUMNS } from './positions/position-columns'

/** Gives the fields the values 1, 2, 3 and so on. */
const numbered = (fields: string, from = 1) =>
  Object.fromEntries(fields.split(' ').map((name, at) => [name, from + at]))

/**
 * Turns a row into an object from column head to displayed text. A cell that opens a dialog gets
 * the prefix 查看, so the tests can tell it from plain text. Two columns with the same head would
 * collapse into the last one.
 */
function cellsOf<Row>(columns: ListColumn<Row>[], row: Row) {
  const shown = (cell: ReturnType<NonNullable<ListColumn<Row>['cell']>>) => {
    if (typeof cell !== 'object') return cell
    return cell.dialogTitle ? `查看 ${cell.text}` : cell.text
  }
  return Object.fromEntries(columns.map(({ head, cell }) => [head, shown(cell?.(row))]))
}

test('each metric shows its own field', () => {
  // The account fields run from 1 to 13 and the performance fields from 21 to 26, so no number
  // occurs twice. Ratios come out as percentages: `dailyVolatility` is 22 and shows +2200.00%. The
  // net value comes from `performanceNetAssetValue`, 1.5, not from `netAssetValue`, which is 4.
  const dashboard = readDashboard({
    accountMetrics: numbered(
      'equity todayProfit positionProfit netAssetValue occupiedMargin leverageRatio commission closeProfit longMarketValue shortMarketValue netExposureRatio holdingSymbolCount pendingMismatchCount',
    ),
    performance: numbered(
      'cumulativeProfit dailyVolatility todaySharpeRatio maxDrawdown winRate annualizedVolatility',
      21,
    ),
    performanceNetAssetValue: '1.5',
  })
  const metrics = [...metricCards(dashboard), ...metricGroups(dashboard).flat()]
  // Compares the whole list, so a missing, added or reordered metric fails too.
  expect(metrics.map(({ label, text, note = '' }) => `${label} ${text} ${note}`.trim())).toEqual([
    '资金单元权益 ¥1.00 累计盈亏 +21.00',
    '今日盈亏 +2.00 交易日内实时更新',
    '持仓盈亏 +3.00 12 个持仓合约',
    '当前净值 1.5000 13 项仓差待处理',
    '占用保证金 ¥5.00',
    '当前杠杆倍数 6.00',
    '手续费 ¥7.00',
    '平仓盈亏 +8.00',
    '日波动 +2200.00%',
    '日夏普 23.00',
    '历史最大回撤 +2400.00%',
    '胜率 +2500.00%',
    '历史波动率 +2600.00%',
    '多头总市值 ¥9.00',
    '空头总市值 ¥10.00',
    '净敞口率 +1100.00%',
  ])
  // Without data, every metric in the groups shows a dash, never a zero. The set shrinks equal
  // texts to one.
  expect(
    new Set(
      metricGroups(readDashboard(null))
        .flat()
        .map(({ text }) => text),
    ),
  ).toEqual(new Set(['—']))
})

test('each column shows its own field', () => {
  const fields = numbered(
    'averageOpenPrice previousSettlementPrice quantity currentPrice priceChangeRate floatingPnl marketValue positionPnl',
  )
  const [position] = readPositionsView([{ ...fields, positionSide: 'SHORT' }]).directionItems
  // Columns not listed here are ignored. 浮动盈亏 must show `floatingPnl`, 6, and not `positionPnl`,
  // 8.
  expect(cellsOf(POSITION_COLUMNS, position)).toMatchObject({
    买卖: '卖',
    开仓均价: '1',
    上一结算价: '2',
    持仓数量: '3 手',
    当前价格: '4',
    涨跌幅: '+500.00%',
    浮动盈亏: '+6.00',
    市值: '¥7.00',
  })

  const order = ACTIVITY_READERS.orders(
    numbered('orderId limitPrice tradedQuantity orderQuantity canceledQuantity activeQuantity'),
  )
  // The detail joins three fields: traded 3, cancelled 5 and active 6.
  expect(cellsOf(ORDER_COLUMNS, order)).toMatchObject({
    报单编号: '1',
    价格: '2',
    成交手数: '3 手',
    报单手数: '4 手',
    详细状态: '查看 成交 3 手 · 撤单 5 手 · 活动中 6 手',
  })

  const trade = ACTIVITY_READERS.trades({
    ...numbered('tradeId displayOrderId price commission quantity'),
    isInternalMatch: true,
    offset: 'close_today',
  })
  expect(cellsOf(TRADE_COLUMNS, trade)).toMatchObject({
    成交编号: '1',
    报单编号: '2',
    成交价格: '3',
    手续费: '¥4.00',
    成交手数: '5',
    成交来源: '内部撮合',
    开平: '平',
  })

  // The change of -9 appears without its sign, as the side already says 卖, and it also supplies
  // the requested quantity. The status NEW has no wording of its own here.
  const signal = ACTIVITY_READERS.signals({
    ...numbered('completedQuantity internalMatchedQuantity externalFilledQuantity remainingQuantity'),
    targetPositionChange: -9,
    side: 'sell',
    offset: 'OPEN',
    status: 'NEW',
  })
  expect(cellsOf(SIGNAL_COLUMNS, signal)).toMatchObject({
    策略指令: '卖开 9 手',
    请求数量: '9 手',
    已完成: '1 手',
    内部撮合: '2 手',
    柜台成交: '3 手',
    剩余数量: '4 手',
    状态: '未知状态',
  })
})

// A full fill is stated only when the figures do not contradict it: 2 of 3 lots filled shows the
// numbers even under FILLED. A missing quantity shows a dash, but a zero shows 0 手. In the last
// case the status text wins over the code SUBMITTED.
test.each([
  [{ status: 'FILLED', quantity: 3, filledQuantity: 3 }, '已成交', '全部成交，无剩余'],
  [{ status: 'PARTIAL_FILLED', quantity: 3, filledQuantity: 2 }, '部分成交', '查看 成交 2 手 · 撤单 — · 活动中 —'],
  [
    { status: 'FILLED', quantity: 3, filledQuantity: 2, activeQuantity: 0, detailStatus: '全部成交' },
    '已成交',
    '成交 2 手 · 撤单 — · 活动中 0 手',
  ],
  [{ statusText: '全部成交', statusCode: 'SUBMITTED', detailStatusText: '全部成交' }, '已成交', '全部成交，无剩余'],
])('the order %o', (order, status, detail) => {
  expect(cellsOf(ORDER_COLUMNS, ACTIVITY_READERS.orders(order))).toMatchObject({ 挂单状态: status, 详细状态: detail })
})

// With five numbers, page 4 of 7 shows its neighbours and both ends; with three, page 7 shows only
// the last pages. No pages at all still gives page 1.
test.each([
  [4, 7, 5, [1, 3, 4, 5, 7]],
  [1, 7, 5, [1, 2, 7]],
  [7, 7, 3, [5, 6, 7]],
  [1, 0, 5, [1]],
] as const)('the pager at page %i of %i with %i numbers', (page, pageCount, width, numbers) => {
  expect(pageNumbers(page, pageCount, width)).toEqual(numbers)
})
