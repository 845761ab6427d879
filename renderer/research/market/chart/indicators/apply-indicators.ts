/*
 * Puts indicators on the chart with the template, pane, styles and parameters that suit the
 * market. applyChartIndicators clears the chart and builds the whole set again, while addIndicator
 * also serves single commands. Menu names pass through locateIndicator, so that later removals and
 * overrides reach the same indicator. After creating an indicator, addIndicator may replace its
 * calculation with a wrapped one, which is why it reads the indicator back from the chart.
 */
import type { Chart, IndicatorCreate, IndicatorTooltipData } from 'klinecharts'
import { CANDLE_PANE } from '@/renderer/research/foundation/charts/price-labels'
import { turnoverMultiplier } from '../../bars/bar-lists'
import { sharesPerLot } from '../../formats'
import {
  AXIS_COLOR,
  DOMESTIC_SHADING,
  INDICATOR_LINE_COLORS,
  marketColors,
  OVERSEAS_COLORS,
  UNCHANGED_COLOR,
  type MarketColors,
} from '../chart-colors'
import { pricePrecisionOf, type ChartInputs } from '../chart-inputs'
import { paneOf, VOLUME_PANE } from '../chart-panes'
import { applyIntradayPercentAxis } from '../intraday-axes'
import { computeLotAverages } from './calculations'
import { DEFAULT_INDICATOR_PARAMS, wholeBarCounts } from './indicator-options'
import { canCalculateTail, withTailCalculation, type Calculation } from './tail-calculation'
import { averagePriceFigure } from './templates'

const AVERAGE_PRICE_LABELS = {
  'zh-CN': { title: '均价: ', estimated: '均价（估算）' },
  'zh-TW': { title: '均價: ', estimated: '均價（估算）' },
  en: { title: 'AVP: ', estimated: 'AVP (estimated)' },
}

/** In pixels of a pane that the bars fill. */
const VOLUME_LEGEND_GAP = 62

/**
 * The last two digits are the opacity, here zero: the library still draws its line and area, but
 * nothing shows.
 */
const INVISIBLE = '#00000000'

/**
 * Turnover mode is checked before lots: a stock's VOL becomes YUNE_AMOUNT with it and
 * YUNE_VOLUME_HANDS without it. Markets whose lot is a single share keep the library's VOL.
 */
function templateOf(name: string, { market, amountMode }: ChartInputs): string {
  if (name === 'AVP') return 'YUNE_AVP'
  if (name !== 'VOL') return name
  if (amountMode) return 'YUNE_AMOUNT'
  return sharesPerLot(market) > 1 ? 'YUNE_VOLUME_HANDS' : 'VOL'
}

/** The template that draws an indicator of the menus, and its pane. */
export const locateIndicator = (name: string, main: boolean | undefined, inputs: ChartInputs) => ({
  name: templateOf(name, inputs),
  paneId: paneOf(name, main),
})

/**
 * With estimate set, a missing turnover is worked out from volume, price and multiplier. Only
 * domestic charts allow that.
 */
const turnoverOptions = ({ market, instrument, domestic }: ChartInputs) => ({
  multiplier: turnoverMultiplier(market, instrument),
  estimate: domestic,
})

const volumeBars = ({ up, down }: MarketColors, noChangeColor: string) => [
  { style: 'fill' as const, upColor: up, downColor: down, noChangeColor },
]

function styleVolumePane(inputs: ChartInputs): Partial<IndicatorCreate> {
  const colors = marketColors(inputs.market)
  const lines = INDICATOR_LINE_COLORS.slice(0, 3).map((color) => ({
    color,
    style: 'solid' as const,
    size: 1,
    smooth: false,
    dashedValue: [2, 2],
  }))
  return {
    styles: { bars: volumeBars(colors, UNCHANGED_COLOR), lines },
    extendData: { marketUp: colors.up, marketDown: colors.down, ...turnoverOptions(inputs) },
  }
}

const UNTITLED = { name: '', calcParamsText: '' } as IndicatorTooltipData

const styleOverseasVolumePane = (): Partial<IndicatorCreate> => ({
  styles: { bars: volumeBars(OVERSEAS_COLORS, AXIS_COLOR) },
})

function styleAvpIndicator(inputs: ChartInputs): Partial<IndicatorCreate> {
  const labels = AVERAGE_PRICE_LABELS[inputs.locale]
  // A single bar without a turnover is enough to label the whole line as estimated; an empty list
  // is not.
  return {
    shortName: inputs.bars.some(({ turnover }) => turnover == null) ? labels.estimated : 'AVP',
    figures: [averagePriceFigure('v', labels.title)],
    extendData: turnoverOptions(inputs),
  }
}

/**
 * Other indicators, and AVP on an overseas chart, get no overrides and keep the look of their
 * template.
 */
function styleOf(name: string, inputs: ChartInputs): Partial<IndicatorCreate> {
  if (name === 'VOL') {
    const style = inputs.domestic ? styleVolumePane(inputs) : styleOverseasVolumePane()
    // The figures name themselves; a title would push them onto a second line.
    return { ...style, createTooltipDataSource: () => UNTITLED }
  }
  return name === 'AVP' && inputs.domestic ? styleAvpIndicator(inputs) : {}
}

/** The library's own calculation would show an unknown volume as 0 and pull the averages down with it. */
const calculateVolume: Calculation = (bars, { calcParams }) => computeLotAverages(bars, calcParams as number[], 1)

export function addIndicator(
  chart: Chart,
  name: string,
  main: boolean | undefined,
  params: number[] | undefined,
  inputs: ChartInputs,
): void {
  const place = locateIndicator(name, main, inputs)
  // Without parameters the key is left out below, not passed as undefined, so the template's own
  // defaults apply.
  const calcParams = params && wholeBarCounts(name, params)
  // The place is spread after the style, so its name and pane win. Main indicators are stacked on
  // the candle pane with those already there; without that flag the new one takes over its pane.
  chart.createIndicator({ ...styleOf(name, inputs), ...place, ...(calcParams && { calcParams }) }, main)
  // Volume bars stand on the pane's lower edge, below a legend of up to two lines.
  if (name === 'VOL') chart.overrideYAxis({ paneId: VOLUME_PANE, gap: { top: VOLUME_LEGEND_GAP, bottom: 0 } })

  // Only the created indicator carries the calculation of its template, which the wrapper needs.
  const [indicator] = chart.getIndicators(place)
  if (indicator && canCalculateTail(place.name)) {
    // Every template in use calculates synchronously.
    const calculate = place.name === 'VOL' ? calculateVolume : (indicator.calc as Calculation)
    // The override changes this one indicator; the registered template stays as it is for others.
    chart.overrideIndicator({ ...place, calc: withTailCalculation(calculate) })
  }
}

function addIntradayIndicators(chart: Chart, inputs: ChartInputs): void {
  const { previousClose, domestic } = inputs
  // With a comparison price the baseline indicator draws the line and its shading instead.
  const area = previousClose
    ? { lineColor: INVISIBLE, backgroundColor: INVISIBLE }
    : { lineColor: '#4C9AFF', backgroundColor: '#4C9AFF18' }
  // Set in both cases, so that the line returns when an earlier comparison price had hidden it.
  chart.setStyles({ candle: { area } })
  // A null, missing or zero previous close leaves the baseline out, since there is nothing to
  // compare with.
  if (previousClose) {
    const { up, down } = domestic ? DOMESTIC_SHADING : OVERSEAS_COLORS
    const extendData = { comparisonPrice: previousClose, marketUp: up, marketDown: down }
    chart.createIndicator({ name: 'YUNE_INTRADAY_BASELINE', paneId: CANDLE_PANE, extendData }, true)
  }
  const averagePrice = {
    name: 'YUNE_INTRADAY_VWAP',
    paneId: CANDLE_PANE,
    shortName: domestic ? 'AVP' : 'VWAP',
    figures: [averagePriceFigure('vwap', domestic ? '均价: ' : 'VWAP: ')],
    extendData: turnoverOptions(inputs),
  }
  chart.createIndicator(averagePrice, true)
  // Also called without a previous close, so applyIntradayPercentAxis has to cope with null and
  // undefined.
  applyIntradayPercentAxis(chart, previousClose, pricePrecisionOf(inputs.market))
}

/** Replaces all indicators, in the order in which the user chose them. */
export function applyChartIndicators(chart: Chart, inputs: ChartInputs): void {
  // The user's parameters win over the defaults. An empty list counts as a choice, because ??
  // replaces only null and undefined.
  const add = (name: string, main: boolean) =>
    addIndicator(chart, name, main, inputs.indicatorParams[name] ?? DEFAULT_INDICATOR_PARAMS[name], inputs)
  // Without a filter this clears all panes, so an indicator that the user has dropped does not
  // linger.
  chart.removeIndicator()
  if (inputs.period === 'intraday') {
    // The intraday view ignores the chosen lists and has a fixed set: the baseline if there is a
    // comparison price, the average price and the volume.
    addIntradayIndicators(chart, inputs)
    add('VOL', false)
    return
  }
  for (const name of inputs.mainIndicators) add(name, true)
  for (const name of inputs.subIndicators) add(name, false)
}
