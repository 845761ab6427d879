/*
 * Writes the HTML of the equity chart's tooltip and decides where the contained one goes.
 * equityTooltipFormatter indexes the trade days once and returns the function that ECharts calls
 * on hover. That function turns the hovered item into an instant, looks up each drawn curve at
 * exactly that time, and adds the trades of the market day it falls on.
 */
import { isOverseasEdition } from '@/renderer/research/foundation/edition'
import { plural } from '@/renderer/research/foundation/formats'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { DomainPoint } from '../charts/visible-domains'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'
import { signTone } from '../metrics/metric-entry'
import { formatMoney, formatNumber, formatPrice } from '../records/formatters'
import { BUY_LABEL, SELL_LABEL, tradeSideText } from '../records/labels'
import { formatMarketDateTime, marketDayKey } from '../records/market-time'
import { asRecord, asRecordList, firstPresent, toFiniteNumber } from '../records/readers'
import { displayText, textForLocale, translatorFor, type TextTriple } from '../records/text'
import { escapeHtml } from '@/common/html'
import { parseChartInstant, tradeCount, type ChartRecord } from './chart-record'
import { EQUITY_LABEL, formatPercentValue } from './equity-axes'

export const BOTH_SIDES_LABEL: TextTriple = ['买卖双向', '買賣雙向', 'Buy and sell']

const MAX_LISTED_TRADES = 8

/**
 * Overseas, buys are green and sells red; elsewhere it is the reverse. Gains and losses borrow
 * these colours, so they switch along with them.
 */
export const tradeColors = () =>
  isOverseasEdition() ? { buy: '#5bd0a0', sell: '#e06a82' } : { buy: '#e06a82', sell: '#5bd0a0' }

/** Every text of the tooltip goes through here, and so is escaped. */
const span = (text: unknown, color?: string) =>
  `<span${color ? ` style="color:${color}"` : ''}>${escapeHtml(text)}</span>`
const block = (name: string, html: string) => `<div class="strategy-equity-tooltip-${name}">${html}</div>`

/**
 * Works on the label as shown, so it has to know the wording of every locale. Buy is tested first,
 * so a label that names both sides gets the buy colour.
 */
function sideColor(label: string): string | undefined {
  if (/买|買|buy/i.test(label)) return tradeColors().buy
  return /卖|賣|sell/i.test(label) ? tradeColors().sell : undefined
}

/**
 * The patterns match the whole key, so that other keys are shown as they are. "buy.?sell" covers
 * buysell, buy_sell and buy-sell.
 */
function countLabel(side: string, locale: string): string {
  if (/^(买入|买进|買入|買進|buy)$/i.test(side)) return textForLocale(BUY_LABEL, locale)
  if (/^(卖出|賣出|sell)$/i.test(side)) return textForLocale(SELL_LABEL, locale)
  return /^(买卖双向|買賣雙向|buy.?sell)$/i.test(side) ? textForLocale(BOTH_SIDES_LABEL, locale) : side
}

function tradeLine(trade: PlainObject, market: string | undefined, locale: string): string {
  const symbol = firstPresent(trade, ['symbol_name', 'symbol', 'name', 'code'])
  // A numeric code counts as a name, but an empty string does not.
  const isNamed = (typeof symbol === 'string' && symbol !== '') || typeof symbol === 'number'
  const side = tradeSideText(trade, market, locale)
  const price = firstPresent(trade, ['price', 'fill_price', '成交价'])
  const quantity = firstPresent(trade, ['quantity', 'volume', 'qty', '成交数量'])
  // A price that is not a number is shown as text instead of being formatted; the quantity is
  // treated the same way.
  const priceText = toFiniteNumber(price) === null ? displayText(price) : formatPrice(price, market, locale)
  const quantityText =
    toFiniteNumber(quantity) === null ? displayText(quantity) : formatNumber(quantity, { locale, digits: 4 })
  const name = isNamed ? symbol : textForLocale(['未注明标的', '未註明標的', 'Unspecified symbol'], locale)
  return `<li>${span(name)}${span(side, sideColor(side))}${span(`${priceText} × ${quantityText}`)}</li>`
}

export function tradeDayTooltipHtml(
  day: PlainObject | undefined,
  market: string | undefined,
  locale = 'zh-CN',
): string {
  if (!day) return ''
  const t = translatorFor(locale)
  const sides = { buy: tradeCount(day.buy_count), sell: tradeCount(day.sell_count) }
  // Positive entries in counts win. If there are none, buy_count and sell_count are listed, zeros
  // included, so the heading has figures either way.
  const given = Object.entries(asRecord(day.counts)).filter(([, count]) => tradeCount(count) > 0)
  const counts = (given.length > 0 ? given : Object.entries(sides)).map(([side, count]) => {
    const label = countLabel(side, locale)
    const trades = tradeCount(count)
    return span(`${label} ${trades} ${t('笔', '筆', plural(trades, 'trade'))}`, sideColor(label))
  })
  const heading = block('counts', span(t('当日交易：', '當日交易：', 'Trades that day: ')) + counts.join(''))

  const trades = asRecordList(day.trades).slice(0, MAX_LISTED_TRADES)
  if (trades.length === 0)
    return heading + block('empty', span(t('当日无成交明细', '當日沒有成交明細', 'No trades for this day')))
  const lines = trades.map((trade) => tradeLine(trade, market, locale)).join('')
  // A total of 20 with 8 trades listed leaves 12. Without a total, the buy and sell counts stand
  // in for it.
  const more = (toFiniteNumber(day.total) ?? sides.buy + sides.sell) - trades.length
  const remaining =
    more > 0 ? block('remaining', span(t(`另有 ${more} 笔`, `另有 ${more} 筆`, `And ${more} more`))) : ''
  return `${heading}<ul class="strategy-equity-tooltip-trades">${lines}</ul>${remaining}`
}

/**
 * ECharts passes a list of items or a single one, depending on the trigger; flat() accepts both.
 * An item whose value is an array has its time first; otherwise the axis value is used, then the
 * name.
 */
function hoveredInstant(hovered: unknown): number | null {
  const { value, axisValue, name } = asRecord([hovered].flat()[0])
  return parseChartInstant(Array.isArray(value) ? value[0] : (axisValue ?? name))
}

interface TooltipSource {
  record: ChartRecord
  market?: string
  locale: string
  initial: number | null
  /** Each is null while its curve is not drawn. */
  strategy: DomainPoint[] | null
  benchmark: { label: string; points: DomainPoint[] } | null
}

export function equityTooltipFormatter({ record, market, locale, initial, strategy, benchmark }: TooltipSource) {
  const t = translatorFor(locale)
  // Entries without a day are filed under the market day of their ts. If two entries share a day,
  // the later one replaces the earlier.
  const tradeDays = new Map(
    asRecordList(record?.trade_days).map((day) => [
      day.day || marketDayKey(parseChartInstant(day.ts) ?? NaN, market),
      day,
    ]),
  )
  const row = (label: string, value: string, color?: string) => block('row', span(label) + span(value, color))
  // The time must match exactly: nothing is interpolated, and a curve without a point there gives
  // null.
  const valueAt = (points: DomainPoint[], time: number) => points.find(({ x }) => x === time)?.y ?? null
  // The plus comes from the unrounded value, and a tiny gain can still print as zero, so the zero
  // sign is dealt with last, on the finished text.
  const signed = (value: number | null, text: string) =>
    withoutZeroSign((value !== null && value > 0 ? '+' : '') + text)
  const returnText = (equity: number | null) => {
    // An initial balance of 100,000 and an equity of 112,500 give 12.5, shown as +12.50%.
    const percent = equity === null || initial === null ? null : ((equity - initial) / initial) * 100
    return signed(percent, formatPercentValue(percent, 4, locale))
  }

  function strategyRows(points: DomainPoint[], time: number): string {
    const day = tradeDays.get(marketDayKey(time, market))
    // A trade marker can stand where the curve has no value. The day's own equity is used then,
    // provided its ts is the hovered instant.
    const equity = valueAt(points, time) ?? (parseChartInstant(day?.ts) === time ? toFiniteNumber(day?.equity) : null)
    const gain = equity === null || initial === null ? null : equity - initial
    const gainText = signed(gain, formatMoney(gain, market, locale))
    // The tone is read from the printed text, so the colour matches the figure on screen. Gains
    // take the buy colour and losses the sell colour.
    const tone = signTone(gainText)
    const color = tone && tradeColors()[tone === 'positive' ? 'buy' : 'sell']
    // Once the benchmark's return is listed as well, the label has to say whose return this is.
    const rateLabel = benchmark
      ? t('策略收益率', '策略報酬率', 'Strategy return')
      : t('盈亏比例', '盈虧比例', 'P&L rate')
    return [
      row(t(...EQUITY_LABEL), formatMoney(equity, market, locale)),
      row(t('盈亏金额', '盈虧金額', 'P&L amount'), gainText, color),
      row(rateLabel, returnText(equity), color),
      tradeDayTooltipHtml(day, market, locale),
    ].join('')
  }

  return (hovered: unknown): string => {
    const time = hoveredInstant(hovered)
    if (time === null) return ''
    // A curve that is not drawn leaves null here, which the filter below removes.
    const parts = [
      `<strong>${escapeHtml(formatMarketDateTime(time, market, locale))}</strong>`,
      strategy && strategyRows(strategy, time),
      benchmark &&
        row(`${benchmark.label} ${t('收益率', '報酬率', 'return')}`, returnText(valueAt(benchmark.points, time))),
    ]
    return `<div class="strategy-equity-tooltip">${parts.filter(Boolean).join('')}</div>`
  }
}

const EDGE_MARGIN = 8
const POINTER_GAP = 12

/** Beside the pointer, on the side with more room, and limited to the chart. */
export function containedTooltipPosition(
  [x, y]: number[],
  element: Pick<HTMLElement, 'offsetWidth' | 'offsetHeight'> & { style: { maxWidth: string; maxHeight: string } },
  { viewSize: [viewWidth, viewHeight], contentSize }: { viewSize: number[]; contentSize: number[] },
): [left: number, top: number] {
  // In a chart 400 px wide with the pointer at 300, there are 400 − 300 − 12 − 8 = 80 px on the
  // right and 280 on the left, so the box goes left.
  const roomRight = viewWidth - x - POINTER_GAP - EDGE_MARGIN
  const roomLeft = x - POINTER_GAP - EDGE_MARGIN
  // The wider side sets the width, but at least 150 and at most 260 px, and never more than the
  // chart without its margins.
  const maxWidth = Math.min(Math.max(0, viewWidth - 2 * EDGE_MARGIN), Math.max(roomRight, roomLeft, 150), 260)
  const maxHeight = Math.max(0, viewHeight - 2 * EDGE_MARGIN)
  element.style.maxWidth = `${maxWidth}px`
  element.style.maxHeight = `${maxHeight}px`
  // The limits must be set before this: reading the offset size forces a layout, which then
  // includes the wrapping. contentSize is used while the element has no size.
  const width = Math.min(element.offsetWidth || contentSize[0], maxWidth)
  const height = Math.min(element.offsetHeight || contentSize[1], maxHeight)
  // The lower margin is applied last, so a box too large for the chart starts at the margin
  // instead of outside it.
  const inside = (start: number, room: number) => Math.max(EDGE_MARGIN, Math.min(start, room - EDGE_MARGIN))
  const left = roomRight >= roomLeft ? x + POINTER_GAP : x - POINTER_GAP - width
  // The box is centred on the pointer vertically before it is limited.
  return [inside(left, viewWidth - width), inside(y - height / 2, viewHeight - height)]
}
