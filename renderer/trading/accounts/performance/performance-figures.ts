/*
 * Turns performance metrics into figures for cards and rows, and lists of profits into bars. A
 * figure joins a formatted text with its help, while a bar carries the raw value, its text and a
 * size from barScale. Sizes are worked out over the whole list before anything is sorted or
 * dropped, so the bars of a chart stay comparable.
 */
import type { DailyProfit, PerformanceMetrics, SymbolContribution } from '@/renderer/trading/api/performance/records'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import { barScale, type Bar } from '@/renderer/trading/shared/bar-charts/bars'
import { drawdownFigure, type Figure } from '@/renderer/trading/shared/sheets/text-columns'
import {
  formatCliNumber,
  formatDecimal,
  formatMoney,
  formatPercent,
  formatSignedMoney,
  formatWholeAmount,
  withProfitTone,
} from '@/renderer/ui/format'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'

export const DRAWDOWN_HELP = '指账户净值从历史峰值下跌的最大幅度，用来衡量账户历史上出现的最严重资金亏损幅度。'
export const SHARPE_HELP =
  '日夏普 =（年化收益率 − 年化无风险利率）÷ 年化波动率。系统基于每日最后一条有效净值计算日收益率，并按 252 个交易日年化。'

/**
 * Total equity and available cash fall back to the account's own amounts when the metrics lack
 * them. With empty metrics and an account equity of 8, the first card shows ¥8.00, while the
 * profit and the drawdown show a dash.
 */
export const metricCards = (metrics: PerformanceMetrics, account: RealAccount): Figure[] => [
  {
    label: '账户总权益',
    text: formatMoney(metrics.accountTotalEquity ?? account.dynamicEquity),
    note: '动态权益',
    help: '当前账号下发生真实成交的资金单元权益合计，仅看信号单元不计入。',
  },
  {
    label: '今日盈亏',
    ...withProfitTone(formatSignedMoney(metrics.todayProfit)),
    note: '当日结算',
    help: '当前交易日浮动盈亏与已实现平仓盈亏之和，按最新行情实时更新。',
  },
  {
    label: '历史最大回撤',
    ...drawdownFigure(metrics.maxDrawdown),
    note: '净值曲线回撤',
    help: DRAWDOWN_HELP,
  },
  {
    label: '可用资金',
    text: formatMoney(metrics.availableCash ?? account.availableCash),
    note: '内部账可用资金',
    help: '以内部分仓开始记账时的可用资金为基础，计入后续平仓盈亏、手续费、保证金及冻结资金变化。',
  },
]

export const riskReturnRows = (metrics: PerformanceMetrics): Figure[] => [
  {
    label: '累计收益',
    ...withProfitTone(formatPercent(metrics.cumulativeReturn)),
    help: '账户净值相对初始基准的累计变化，已剔除入金和出金对净值的机械影响。',
  },
  { label: '日夏普', text: formatDecimal(metrics.todaySharpeRatio), help: SHARPE_HELP },
  {
    label: '历史胜率',
    text: formatPercent(metrics.winRate),
    help: '盈利交易笔数 ÷ 总交易笔数，按开平配对逐笔核算，为账户历史累计口径。',
  },
]

/**
 * The largest amount, whatever its sign, gets the size full, and no bar here gets less than least.
 * With 80 and 6, the values -200, 100 and 1 get 80, 40 and 6, and the sorting then puts 100 first
 * and -200 last.
 */
function rankedBars(contributions: readonly SymbolContribution[], full: number, least: number) {
  const sizeOf = barScale(
    contributions.map((entry) => entry.netContribution),
    full,
    least,
  )
  // The sorting works on the array that map has made, so the caller's list keeps its order.
  return contributions
    .map(({ label, symbol, netContribution: value = 0 }) => ({
      label: label || symbol || '—',
      value,
      text: formatWholeAmount(value),
      size: sizeOf(value),
    }))
    .sort((a, b) => b.value - a.value)
}

export const contributionBars = (contributions: readonly SymbolContribution[] = []) => rankedBars(contributions, 80, 6)

/** Gains only, but sized against the losses too. */
export const gainBars = (contributions: readonly SymbolContribution[] = []) =>
  rankedBars(contributions, 100, 1).filter(({ value }) => value > 0)

/**
 * Keeps the days in the order given. The plus sign is chosen before rounding, so 0.001 would read
 * +0; withoutZeroSign turns that into 0. Without a label, 2026-01-05 is shortened to 01-05.
 */
export function dailyBars(days: readonly DailyProfit[] = []): Bar[] {
  const sizeOf = barScale(
    days.map((day) => day.dailyProfit),
    85,
    3,
  )
  return days.map(({ tradeDate, tradeDateLabel, dailyProfit: value }) => ({
    label: tradeDateLabel || tradeDate?.slice(5) || '—',
    value,
    text: withoutZeroSign(`${Number(value) > 0 ? '+' : ''}${formatCliNumber(value, 2)}`),
    size: sizeOf(value),
  }))
}
