/*
 * Builds an account's performance report as one HTML string with inline styles and an inline SVG
 * curve, so it needs no other resource. reportDocument collects the data from the review views and
 * the equity curve, formats amounts and ratios as text, and hands them to table and curveChart.
 * Those two return finished markup, which is joined in reading order. Values from the world state
 * pass through escapeHtml on their way into a table or the title.
 */
import { equityCurve, type Book } from '../../world/performance'
import type { Account } from '../../world/state'
import { timeText } from '../../world/time'
import type { World } from '../../world/world'
import { chartAnalysis, realtimeMetrics, stageSummary, tradeReviews, type ReviewQuery } from './views'

/**
 * Used for both the heading and the cut of the trade table, so the two agree.
 */
const LISTED_TRADES = 100

const STYLE = `
  body { max-width: 960px; margin: 32px auto; padding: 0 24px; font: 13px/1.6 sans-serif; color: #1b1b1f }
  h2 { margin-top: 28px; font-size: 15px }
  table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums }
  th, td { padding: 5px 8px; border-bottom: 1px solid #e2e2e6; text-align: right }
  th:first-child, td:first-child { text-align: left }
  th { background: #f4f4f6 }
  tr { break-inside: avoid }
  svg { width: 100%; border: 1px solid #e2e2e6 }`

/**
 * Replaces each special character by its numeric entity, for example "<" by "&#60;". Apply it once
 * only: a second pass would escape the "&" of the first.
 */
const escapeHtml = (text: unknown) => String(text).replace(/[&<>"']/g, (letter) => `&#${letter.charCodeAt(0)};`)
const money = (amount: number) => amount.toLocaleString('zh-CN', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
/**
 * Expects a fraction: 0.1234 becomes "12.34%".
 */
const percent = (fraction: number) => `${(fraction * 100).toFixed(2)}%`

/**
 * Headings and cells are escaped here, but the title is inserted as it stands, so pass only fixed
 * text as the title.
 */
function table(title: string, headings: string[], rows: unknown[][]): string {
  const row = (cells: unknown[], tag: string) =>
    `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join('')}</tr>`
  return `<h2>${title}</h2><table><thead>${row(headings, 'th')}</thead><tbody>${rows.map((cells) => row(cells, 'td')).join('')}</tbody></table>`
}

function curveChart(values: number[]): string {
  const low = Math.min(...values)
  // A flat curve has a range of 0; the 1 in its place avoids dividing by zero and draws the line
  // at the bottom.
  const range = Math.max(...values) - low || 1
  // Spreads the values over a width of 900 and flips the y axis, as SVG counts downwards. The
  // values 100, 150 and 200 give the points 0,210 then 450,110 then 900,10, which leaves a margin
  // of 10 above and below. The "|| 1" covers a single value, where the divisor would be 0.
  const points = values.map(
    (value, index) =>
      `${((index / (values.length - 1 || 1)) * 900).toFixed(1)},${(210 - ((value - low) / range) * 200).toFixed(1)}`,
  )
  return `<h2>权益曲线</h2><svg viewBox="0 0 900 220"><polyline fill="none" stroke="#d6383f" stroke-width="1.5" points="${points.join(' ')}"/></svg>`
}

/** The account's performance as a self-contained HTML document. */
export function reportDocument(world: World, account: Account, book: Book, query: ReviewQuery): string {
  // These metrics cover the whole account and all its units. The curve, stages, contributions and
  // trades below follow the book, which may be that of a single unit.
  const { metrics, assetUnits } = realtimeMetrics(world, account)
  const { symbolContributions, dailyProfits } = chartAnalysis(book, query)
  // The order of these cells must match resultHeadings, since both tables pair them by position.
  const results = (of: (typeof assetUnits)[number] | typeof metrics) => [
    money(of.todayProfit),
    percent(of.cumulativeReturn),
    percent(of.maxDrawdown),
    percent(of.winRate),
    of.todaySharpeRatio.toFixed(2),
  ]
  const resultHeadings = ['今日盈亏', '累计收益', '最大回撤', '胜率', '夏普比率']
  // Already escaped, because it goes straight into the heading and the title element.
  const title = escapeHtml(`${account.name} · 账户绩效报告`)
  const sections = [
    `<h1>${title}</h1><p>期货账号 ${escapeHtml(account.code)} · 生成时间 ${timeText(book.now)}</p>`,
    table('账户概要', ['总权益', ...resultHeadings], [[money(metrics.accountTotalEquity), ...results(metrics)]]),
    curveChart(equityCurve(book, query.period).map(({ equity }) => equity)),
    table(
      '资金单元绩效',
      ['资金单元', ...resultHeadings],
      assetUnits.map((unit) => [unit.assetUnitName, ...results(unit)]),
    ),
    table(
      '阶段总结',
      ['区间', '盈亏', '收益率', '交易笔数', '手续费'],
      stageSummary(book).periods.map((stage) => [
        stage.label,
        money(stage.profit),
        percent(stage.returnRate),
        stage.tradeCount,
        money(stage.commission),
      ]),
    ),
    table(
      '品种盈亏贡献（当日）',
      ['品种', '盈亏'],
      symbolContributions.map(({ label, netContribution }) => [label, money(netContribution)]),
    ),
    table(
      '逐日盈亏',
      ['交易日', '盈亏'],
      dailyProfits.map(({ tradeDate, dailyProfit }) => [tradeDate, money(dailyProfit)]),
    ),
    table(
      `逐笔交易（最近 ${LISTED_TRADES} 笔）`,
      ['资金单元', '合约', '方向', '手数', '开仓时间', '开仓价', '平仓价', '盈亏'],
      tradeReviews(book, query)
        .slice(0, LISTED_TRADES)
        .map((trade) => [
          trade.assetUnitName,
          trade.symbol,
          trade.direction === 'LONG' ? '多' : '空',
          trade.quantity,
          trade.openTime,
          trade.openPrice,
          trade.closePrice ?? '持仓中',
          money(trade.netPnl),
        ]),
    ),
  ]
  return `<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style></head><body>${sections.join('\n')}</body></html>`
}
