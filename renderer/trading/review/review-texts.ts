/*
 * Turns performance records into the figures, table columns and bars of the review page. It is
 * stateless: each function or column takes a record and returns text, a tone or a size, with a
 * dash for most missing values. Small predicates such as the one for an open trade are shared
 * between columns, so the cells of one row agree. Bar sizes come from barScale, which first sees
 * all values of a chart and then sizes each one.
 */
import type {
  AssetUnitPerformance,
  DailyProfit,
  PerformanceMetrics,
  StagePeriod,
  SymbolContribution,
  TradeReview,
} from '@/renderer/trading/api/performance/records'
import { barScale, type Bar } from '@/renderer/trading/shared/bar-charts/bars'
import { formatQuantity, upper } from '@/renderer/trading/shared/sheets/formats'
import {
  decimalColumn,
  drawdownColumn,
  drawdownFigure,
  moneyColumn,
  percentColumn,
  profitColumn,
  returnColumn,
  type Figure,
  type TextColumn,
} from '@/renderer/trading/shared/sheets/text-columns'
import { formatDecimal, formatPercent, formatSignedAmount, withProfitTone } from '@/renderer/ui/format'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'

/**
 * Apart from overview, each name is also a key of the views in useReviewPage, where it selects the
 * record to load.
 */
export const REVIEW_VIEWS = [
  { name: 'overview', label: '概要' },
  { name: 'charts', label: '图表分析' },
  { name: 'stages', label: '阶段总结' },
  { name: 'trades', label: '交易复盘' },
] as const

export type ReviewView = (typeof REVIEW_VIEWS)[number]['name']

export const reviewFigures = (metrics: PerformanceMetrics = {}): Figure[] => [
  { label: '账户累计收益', ...withProfitTone(formatPercent(metrics.cumulativeReturn)) },
  { label: '最大回撤', ...drawdownFigure(metrics.maxDrawdown) },
  { label: '日夏普', text: formatDecimal(metrics.todaySharpeRatio) },
  { label: '整体胜率', text: formatPercent(metrics.winRate) },
]

/** Unlike on the account page, a running unit reads as running whatever its trade mode. */
function unitState(unit: AssetUnitPerformance) {
  // An empty or missing runtimeStatus falls back to status. The match is on a part of the
  // upper-cased text, so both "running" and "RUN" count.
  if (upper(unit.runtimeStatus || unit.status).includes('RUN')) return { text: '运行中', tone: 'ok' } as const
  if (upper(unit.tradeMode) === 'SIGNAL_ONLY') return { text: '仅看信号', tone: 'info' } as const
  return { text: '已停止', tone: 'idle' } as const
}

/**
 * The first column names a slot and has no text of its own, so whoever renders the table has to
 * fill that cell.
 */
export const UNIT_COLUMNS: TextColumn<AssetUnitPerformance>[] = [
  { head: '资产单元', width: '16%', slot: 'name' },
  { head: '工作流', width: '16%', text: (unit) => unit.workflowName || '—' },
  { head: '来源', width: '7%', text: (unit) => (unit.source === 'AGENT' ? '智能体' : '工作流') },
  profitColumn('今日', (unit) => unit.todayProfit, { width: '13%' }),
  returnColumn('累计收益', (unit) => unit.cumulativeReturn),
  drawdownColumn('最大回撤', (unit) => unit.maxDrawdown),
  decimalColumn('日夏普', (unit) => unit.todaySharpeRatio),
  percentColumn('胜率', (unit) => unit.winRate),
  {
    head: '状态',
    align: 'right',
    width: '11%',
    text: (unit) => unitState(unit).text,
    tag: (unit) => unitState(unit).tone,
  },
]

/**
 * Keeps the order of the input, unlike profitRanking on the partition page, which sorts. A
 * contribution without a label is shown under its key.
 */
export function contributionBars(contributions: readonly SymbolContribution[] = []): Bar[] {
  const sizeOf = barScale(
    contributions.map((entry) => entry.netContribution),
    100,
    1,
  )
  return contributions.map(({ label, key, netContribution: value }) => ({
    label: label || key || '—',
    value,
    text: formatSignedAmount(value),
    size: sizeOf(value),
  }))
}

/** +1.5k or -250. */
const compactAmount = (value = 0) =>
  withoutZeroSign(
    (value > 0 ? '+' : '') + (Math.abs(value) >= 1000 ? `${(value / 1000).toFixed(1)}k` : value.toFixed(0)),
  )

export function dailyBars(days: readonly DailyProfit[] = []): Bar[] {
  // The largest absolute profit gets size 92 and a small one at least 3. With 1500, -750 and a day
  // without a profit, the sizes are 92, 46 and 3.
  const sizeOf = barScale(
    days.map((day) => day.dailyProfit),
    92,
    3,
  )
  // Characters 5 to 10 of an ISO date are month and day: 2026-01-05 gives 01-05. The text is
  // shortened from 1000 upwards, so 1500 reads +1.5k while -750 stays whole; a missing profit
  // reads 0.
  return days.map(({ tradeDate, dailyProfit: value }) => ({
    label: tradeDate?.slice(5, 10) || '—',
    value,
    text: compactAmount(value),
    size: sizeOf(value),
  }))
}

export const STAGE_COLUMNS: TextColumn<StagePeriod>[] = [
  { head: '区间', text: (stage) => stage.label || '—' },
  profitColumn('盈亏', (stage) => stage.profit),
  returnColumn('收益率', (stage) => stage.returnRate),
  { head: '交易笔数', align: 'right', text: (stage) => String(stage.tradeCount ?? '—') },
  percentColumn('胜率', (stage) => stage.winRate),
  drawdownColumn('最大回撤', (stage) => stage.maxDrawdown),
  moneyColumn('手续费', (stage) => stage.commission),
]

/**
 * The closing cell, the floating mark and the status all ask this one question, so an open trade
 * looks open in each of them.
 */
const isHolding = (trade: TradeReview) => trade.status === 'HOLDING'
/**
 * Whatever is not SHORT, in upper or lower case, is shown as long, a missing direction included.
 */
const isShort = (trade: TradeReview) => upper(trade.direction) === 'SHORT'
/**
 * Cuts hours and minutes out of the text without parsing a date, so no time zone is applied. It
 * works with a T or a space between date and time: 2026-01-05T09:30:00 gives 09:30. The price is
 * compared with undefined so that a price of 0 still shows.
 */
const timeAtPrice = (time?: string, price?: number) =>
  time && price !== undefined ? `${time.slice(11, 16)} @${formatQuantity(price)}` : '—'

export const TRADE_COLUMNS: TextColumn<TradeReview>[] = [
  { head: '资产单元', text: (trade) => trade.assetUnitName || trade.assetUnitCode || '—' },
  { head: '标的', width: '12%', text: (trade) => trade.symbol || '—', beside: (trade) => trade.exchange },
  {
    head: '方向',
    width: '44px',
    text: (trade) => (isShort(trade) ? '空' : '多'),
    tone: (trade) => (isShort(trade) ? 'fall' : 'rise'),
  },
  { head: '手数', align: 'right', width: '52px', text: (trade) => formatQuantity(trade.quantity ?? 0) },
  { head: '开仓', width: '13.5%', text: (trade) => timeAtPrice(trade.openTime, trade.openPrice) },
  {
    head: '平仓',
    width: '13.5%',
    // The holding check comes first, so a closing time or price on an open trade is ignored.
    text: (trade) => (isHolding(trade) ? '持仓中' : timeAtPrice(trade.closeTime, trade.closePrice)),
  },
  profitColumn('单笔盈亏', (trade) => trade.netPnl, {
    width: '13.5%',
    // Replaces the column's own text to mark an open trade's profit as floating, for example
    // -4.00（浮）.
    text: (trade) => formatSignedAmount(trade.netPnl) + (isHolding(trade) ? '（浮）' : ''),
  }),
  { head: '持仓时长', align: 'right', width: '11%', text: (trade) => trade.holdingDuration || '—' },
  {
    head: '滑点',
    align: 'right',
    width: '64px',
    // A slippage of 0 is a real result and reads 0.0 跳; a plain truth test would turn it into a
    // dash.
    text: ({ slippageTicks }) => (slippageTicks === undefined ? '—' : `${formatDecimal(slippageTicks, 1)} 跳`),
  },
  {
    head: '状态',
    align: 'right',
    width: '68px',
    text: (trade) => (isHolding(trade) ? '持仓' : '已平'),
    tag: (trade) => (isHolding(trade) ? 'ok' : 'idle'),
  },
]
