/*
 * Picks one item of an account report and turns it into a fixed list of labelled, formatted
 * metrics. The placeholders come from the same function, run on an empty item, so their labels and
 * order match those of real figures. They are also the answer when no item fits, or when the
 * fitting one has neither a readable equity nor a readable margin.
 */
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import type { AccountReportItem, Figure } from '@/renderer/trading/api/live-strategy/account-report-api'
import {
  MISSING,
  formatAccountMoney,
  formatFixed,
  formatMetricPercent,
  formatSignedAccountMoney,
  toneOf,
  type ProfitTone,
} from '../formats'
import { isFiniteNumber } from '@/renderer/utils/values'

export interface Metric {
  label: string
  value: string
  tone?: ProfitTone
}

function signed(label: string, figure: Figure): Metric {
  const value = formatSignedAccountMoney(figure)
  // The tone is read from the formatted text, so it goes with what is shown.
  return { label, value, tone: toneOf(value) }
}

/** For what is always a fraction and may exceed 1, of which `formatMetricPercent` would show a hundredth. */
const formatFraction = (value: Figure) => (isFiniteNumber(value) ? `${formatFixed(value * 100)}%` : MISSING)

function metricsOf(item: AccountReportItem): Metric[] {
  const { totalValue } = item
  const long = numberOf(item.longMarketValue) ?? 0
  // The short side may come as a negative number; -200,000 counts as 200,000.
  const short = Math.abs(numberOf(item.shortMarketValue) ?? 0)
  // With `||` a total of 0 also gives way to the sum of both sides: 2,100,000 + 200,000 over a
  // margin of 250,000 is a leverage of 9.20.
  const marketValue = numberOf(item.marketValue) || long + short
  const margin = numberOf(item.margin) ?? 0
  // Sides of 2,100,000 and 200,000 on an equity of 1,000,000 give 1.9, shown as 190.00%. An equity
  // of 0 is kept out of the division.
  const exposure = isFiniteNumber(totalValue) && totalValue !== 0 ? Math.abs(long - short) / totalValue : undefined
  return [
    { label: '账户总权益', value: formatAccountMoney(totalValue) },
    { label: '占用保证金', value: formatAccountMoney(margin) },
    { label: '当前杠杆倍数', value: margin > 0 ? formatFixed(marketValue / margin) : MISSING },
    { label: '可用资金', value: formatAccountMoney(item.availableFunds) },
    { label: '当前净值', value: formatFixed(item.addNet, 4) },
    signed('浮动盈亏', item.positionProfit),
    signed('当日平仓盈亏', item.closeProfit),
    { label: '历史最大回撤', value: formatMetricPercent(item.maxDrawdown) },
    { label: '胜率', value: formatMetricPercent(item.winRate) },
    signed('累计盈亏', item.addProfit),
    { label: '历史波动率', value: formatFraction(item.historicalVolatility) },
    { label: '夏普比率', value: formatFixed(item.sharpeRatio) },
    { label: '多头总市值', value: formatAccountMoney(long) },
    { label: '空头总市值', value: formatAccountMoney(short) },
    { label: '净敞口率', value: formatFraction(exposure) },
  ]
}

export const NO_METRICS: Metric[] = metricsOf({}).map(({ label }) => ({ label, value: MISSING }))

/** The metrics of the strategy's product; without a product, those of the account's first item. */
export function accountMetrics(items: AccountReportItem[], productId: unknown): Metric[] {
  const product = textOf(productId)
  // Ids are compared as text, so 12 finds "12". A product that is not among the items gets no
  // other product's figures.
  const item = product ? items.find((each) => textOf(each.productId) === product) : items[0]
  // Absent margin and market values count as 0, but only beside an equity that was read.
  const isRead = item && [item.totalValue, item.margin].some((figure) => numberOf(figure) !== undefined)
  return isRead ? metricsOf(item) : NO_METRICS
}
