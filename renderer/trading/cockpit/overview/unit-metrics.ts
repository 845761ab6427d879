/*
 * Turns a dashboard into labelled texts for the unit's metrics: four main cards and four groups of
 * three smaller figures. Both builders also accept a missing dashboard and then pass undefined
 * values to the formatters, so the layout stays the same before the first read. The help texts are
 * keyed by the same labels, which ties each metric to its explanation.
 */
import { hasFigures } from '@/renderer/trading/api/fields'
import type { AssetUnitDashboard } from '@/renderer/trading/api/live-trading/records'
import { drawdownFigure } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDecimal, formatMoney, formatPercent } from '@/renderer/ui/format'
import { profitFigure } from '../formats'

/**
 * The keys are also the type of a metric's label, so a label without a help text does not compile,
 * and renaming a key means renaming it where the metrics are built.
 */
export const UNIT_METRIC_HELP = {
  资金单元权益:
    '该单元分配资金 + 持仓浮动盈亏 + 累计平仓盈亏 - 累计手续费 + 累计出入金净额，是账户里真实的总金额，入金/出金会直接体现在这个数字上。',
  今日盈亏: '今日浮动盈亏与已实现平仓盈亏之和，交易日内按最新行情实时更新。',
  持仓盈亏: '当前交易日未平仓持仓的盈亏：昨仓以上一结算价为基准，今仓以开仓价为基准，按最新行情计算。',
  当前净值:
    '采用时间加权净值（TWR）计算，用于衡量不受入金、出金影响的真实交易表现。系统以资金实际变动日期为分段节点：每个区间独立计算本段收益率，本段收益率 = 本段盈利 ÷ 本段开始时的本金；再将各段收益连乘，累计净值 =（1 + 第 1 段收益率）×（1 + 第 2 段收益率）×…×（1 + 第 n 段收益率）。因此，入金或出金不会造成净值的机械跳变。',
  占用保证金: '当前持仓按合约保证金率折算的占用金额。',
  当前杠杆倍数: '持仓总市值 ÷ 账户总权益，反映本单元实际仓位杠杆水平。',
  手续费: '今日本单元成交产生的手续费累计。',
  平仓盈亏: '今日已平仓部分实现的盈亏，对成交记录做开平配对后核算。',
  日波动: '当日净值相对昨日收盘的波动幅度。',
  日夏普:
    '日夏普 =（年化收益率 − 年化无风险利率）÷ 年化波动率。系统基于每日最后一条有效净值计算日收益率，并按 252 个交易日年化。',
  历史最大回撤: '净值曲线从历史最高点回落的最大百分比，衡量最坏情况下的资金曲线损失。',
  胜率: '盈利交易笔数 ÷ 总交易笔数，按开平配对逐笔核算——历史累计口径（自成立以来），不是当日胜率。',
  历史波动率: '净值日收益率的年化标准差，反映策略稳定性，不含未来数据。',
  多头总市值: '所有多头持仓 × 现价 × 合约乘数之和，按最新行情实时计算。',
  空头总市值: '所有空头持仓 × 现价 × 合约乘数之和，按最新行情实时计算。',
  净敞口率: '|多头总市值 - 空头总市值| ÷ 账户总权益，反映方向性风险暴露程度，越接近 0 说明多空越对冲。',
}

export interface Metric {
  label: keyof typeof UNIT_METRIC_HELP
  text: string
  /**
   * Left out for plain amounts and ratios, which have no good or bad side.
   */
  tone?: 'rise' | 'fall'
  note?: string
}

/** Undefined until the figures have been read: a unit must not seem to hold nothing. */
export const holdingSymbolCount = (dashboard?: AssetUnitDashboard) =>
  dashboard?.accountMetrics.holdingSymbolCount ?? dashboard?.positionDistribution.items.length

/**
 * Falls back to 0 even without a dashboard, whereas the symbol count above stays undefined then.
 */
export const totalContractCount = (dashboard?: AssetUnitDashboard) =>
  dashboard?.accountMetrics.holdingContractCount ?? dashboard?.positionDistribution.totalQuantity ?? 0

export function metricCards(dashboard?: AssetUnitDashboard, isOutdated = false): Metric[] {
  const { accountMetrics: metrics = {}, performance = {} } = dashboard ?? ({} as Partial<AssetUnitDashboard>)
  // The dashboard's own value goes first and the plain net asset value last, so the latter shows
  // only when no performance value is known.
  const nav = dashboard?.performanceNetAssetValue ?? metrics.performanceNetAssetValue ?? metrics.netAssetValue
  const cumulative = profitFigure(performance.cumulativeProfit).text
  // A dash stands in for the number until the metrics hold figures; after that a missing count
  // reads as 0.
  const count = (value = 0) => (hasFigures(metrics) ? value : '—')
  // The spread brings in the text along with the tone, if there is one; the note is set after it.
  return [
    { label: '资金单元权益', text: formatMoney(metrics.equity), note: `累计盈亏 ${cumulative}` },
    { label: '今日盈亏', ...profitFigure(metrics.todayProfit), note: isOutdated ? '暂未更新' : '交易日内实时更新' },
    {
      label: '持仓盈亏',
      ...profitFigure(metrics.positionProfit),
      note: `${count(holdingSymbolCount(dashboard))} 个持仓合约`,
    },
    { label: '当前净值', text: formatDecimal(nav, 4), note: `${count(metrics.pendingMismatchCount)} 项仓差待处理` },
  ]
}

/**
 * Revaluation by quotes moves the leverage and the last group, unless a position has an unknown
 * direction. Margin, commission, closing profit and the volatility figures stay as they were read,
 * so figures side by side can differ in age. The drawdown can be deepened by the curves shown.
 */
export function metricGroups(dashboard?: AssetUnitDashboard): Metric[][] {
  const { accountMetrics: metrics = {}, performance = {} } = dashboard ?? ({} as Partial<AssetUnitDashboard>)
  return [
    [
      { label: '占用保证金', text: formatMoney(metrics.occupiedMargin) },
      { label: '当前杠杆倍数', text: formatDecimal(metrics.leverageRatio) },
      { label: '手续费', text: formatMoney(metrics.commissionToday) },
    ],
    [
      { label: '平仓盈亏', ...profitFigure(metrics.closeProfitToday) },
      { label: '日波动', text: formatPercent(performance.dailyVolatility) },
      { label: '日夏普', text: formatDecimal(performance.todaySharpeRatio) },
    ],
    [
      { label: '历史最大回撤', ...drawdownFigure(performance.maxDrawdown) },
      { label: '胜率', text: formatPercent(performance.winRate) },
      { label: '历史波动率', text: formatPercent(performance.historicalVolatility) },
    ],
    [
      { label: '多头总市值', text: formatMoney(metrics.longMarketValue) },
      { label: '空头总市值', text: formatMoney(metrics.shortMarketValue) },
      { label: '净敞口率', text: formatPercent(metrics.netExposureRatio) },
    ],
  ]
}
