/*
 * Builds the rows of the candle tooltip from a bar and the one before it. Figures pass through one
 * helper that shows a dash for a missing value, so even a null bar gives the full set of rows. The
 * change is first rounded to text and then coloured by the sign of that text, so that figure and
 * colour agree.
 */
import type { KLineData, TooltipLegend } from 'klinecharts'
import { resolveBarTurnover, turnoverMultiplier, type Figure } from '../bars/bar-lists'
import { isFiniteNumber } from '@/renderer/utils/values'
import { shownSign, withoutZeroSign } from '@/renderer/utils/shown-figures'
import { formatCompact, formatDateTime, instrumentTimeZone, sharesPerLot } from '../formats'
import { AXIS_COLOR, marketColors, UNCHANGED_COLOR } from './chart-colors'
import { pricePrecisionOf, type ChartInputs } from './chart-inputs'
import { percentChange } from './intraday-axes'

type LegendInputs = Pick<ChartInputs, 'market' | 'instrument' | 'period' | 'previousClose' | 'locale' | 'domestic'>

const shown = (value: Figure, format: (value: number) => string) => (isFiniteNumber(value) ? format(value) : '—')

export const formatBarTime = (timestamp: number, { market, instrument }: LegendInputs): string =>
  formatDateTime(timestamp, instrumentTimeZone(market, instrument))

export function candleLegend(bar: KLineData | null, previous: KLineData | null, inputs: LegendInputs): TooltipLegend[] {
  const { market, domestic } = inputs
  const row = (chinese: string, english: string, value: TooltipLegend['value']): TooltipLegend => ({
    title: { text: `${inputs.locale === 'en' ? english : chinese} `, color: AXIS_COLOR },
    value,
  })
  const price = (value: Figure) => shown(value, (figure) => figure.toFixed(pricePrecisionOf(market)))
  // The intraday view compares with the previous close from the inputs, other periods with the bar
  // before. From 8 to 12 the change is +50.00%.
  const change = percentChange(bar?.close ?? NaN, inputs.period === 'intraday' ? inputs.previousClose : previous?.close)
  const changeText = shown(change, (percent) => withoutZeroSign(`${percent > 0 ? '+' : ''}${percent.toFixed(2)}%`))
  function changeColor(): string {
    // Read from the rounded text: a change of 0.001 percent shows as zero and so gets the neutral
    // colour.
    const sign = shownSign(changeText)
    if (sign === 0) return UNCHANGED_COLOR
    const { up, down } = marketColors(market)
    return sign > 0 ? up : down
  }
  // A domestic stock bar without a turnover gets an estimate, such as 500 × 12 = 6000.
  const turnover = bar && resolveBarTurnover(bar, turnoverMultiplier(market, inputs.instrument), domestic)
  // Volume is divided into lots: 500 shows as 5 for a stock with 100 shares to the lot.
  return [
    row(
      '时间',
      'Time',
      shown(bar?.timestamp, (time) => formatBarTime(time, inputs)),
    ),
    row('开', 'Open', price(bar?.open)),
    row('高', 'High', price(bar?.high)),
    row('低', 'Low', price(bar?.low)),
    row('收', 'Close', price(bar?.close)),
    row('涨跌幅', 'Change', { text: changeText, color: changeColor() }),
    row(
      domestic ? '成交量（手）' : '成交量（股）',
      'Volume',
      shown(bar?.volume, (volume) => formatCompact(volume / sharesPerLot(market))),
    ),
    row('成交额', 'Turnover', shown(turnover?.value, formatCompact)),
  ]
}
