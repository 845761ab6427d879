/*
 * Builds the custom indicator templates of the market charts and registers them with klinecharts
 * as a domestic or an overseas family. The volume and average-price templates pair a calc, which
 * turns bars into rows of values, with figures whose keys pick columns of those rows, so the keys
 * and the calc results must agree. The baseline has no figures and paints itself through
 * drawBaseline. Settings such as colours, multiplier and comparison price arrive in the
 * indicator's extendData.
 */
import { registerIndicator, type IndicatorFigure, type IndicatorTemplate } from 'klinecharts'
import { AVERAGE_PRICE_COLOR, INDICATOR_LINE_COLORS, OVERSEAS_COLORS, UNCHANGED_COLOR } from '../chart-colors'
import { drawBaseline } from './baseline'
import {
  computeAmountAverages,
  computeAveragePrice,
  computeCumulativeVwap,
  computeEstimatedVwap,
  computeLotAverages,
  computeTurnoverAverages,
  type IndicatorValues,
  type TurnoverOptions,
} from './calculations'
import { DEFAULT_INDICATOR_PARAMS } from './indicator-options'

interface IndicatorData extends TurnoverOptions {
  marketUp?: string
  marketDown?: string
  comparisonPrice?: number
}

type IndicatorDefinition = IndicatorTemplate<IndicatorValues, number, IndicatorData | undefined>
type Figure = IndicatorFigure<IndicatorValues>

/**
 * Each direction falls back on its own, so extendData may carry just one of the two colours.
 */
const colorsOf = (data?: IndicatorData) => ({
  up: data?.marketUp ?? OVERSEAS_COLORS.up,
  down: data?.marketDown ?? OVERSEAS_COLORS.down,
})

/**
 * Positive for a rising bar, negative for a falling one, and zero when both prices are equal or
 * there is no row.
 */
const bodyOf = (values?: IndicatorValues | null) => (values?.close ?? 0) - (values?.open ?? 0)

/**
 * Keys count positions, not periods: params [5, 10, 20] give ma1, ma2 and ma3 with the titles MA5,
 * MA10 and MA20. The averages in calculations.ts are stored under the same keys.
 */
const averageFigures = (params: number[]): Figure[] =>
  params.map((param, index) => ({ key: `ma${index + 1}`, title: `MA${param}: `, type: 'line' }))

export const averagePriceFigure = (key: string, title: string): IndicatorFigure => ({
  key,
  title,
  type: 'line',
  styles: () => ({ color: AVERAGE_PRICE_COLOR, size: 1 }),
})

const volumeIndicatorFigures = (params: number[], key: 'volume' | 'amount'): Figure[] => [
  {
    key,
    title: key === 'volume' ? 'VOLUME: ' : 'AMOUNT: ',
    type: 'bar',
    styles({ data, indicator }) {
      const body = bodyOf(data.current)
      if (body === 0) return { color: UNCHANGED_COLOR }
      const { up, down } = colorsOf(indicator.extendData as IndicatorData | undefined)
      return { color: body > 0 ? up : down }
    },
  },
  ...averageFigures(params).map((figure, index) => ({
    ...figure,
    // The palette starts again when there are more averages than colours.
    styles: () => ({ color: INDICATOR_LINE_COLORS[index % INDICATOR_LINE_COLORS.length] }),
  })),
]

const overseasAmountFigures = (params: number[]): Figure[] => [
  {
    key: 'amount',
    title: 'Amount: ',
    type: 'bar',
    baseValue: 0,
    // Unlike the domestic bars, an unchanged bar counts as up here, and the colours in extendData
    // are not consulted.
    styles: ({ data }) => ({ color: bodyOf(data.current) >= 0 ? OVERSEAS_COLORS.up : OVERSEAS_COLORS.down }),
  },
  ...averageFigures(params),
]

function volumeTemplate(
  name: string,
  shortName: string,
  figuresOf: (params: number[]) => Figure[],
  calc: IndicatorDefinition['calc'],
): IndicatorDefinition {
  // The same function makes the first figures and the regenerated ones, so titles and the number
  // of average lines follow the parameters when they change.
  const calcParams = DEFAULT_INDICATOR_PARAMS.VOL
  return {
    name,
    shortName,
    series: 'volume',
    calcParams,
    shouldFormatBigNumber: true,
    // Bars that do not start at zero cannot be compared by their height.
    minValue: 0,
    figures: figuresOf(calcParams),
    regenerateFigures: figuresOf,
    calc,
  }
}

function averagePriceTemplate(
  name: string,
  shortName: string,
  key: string,
  calc: IndicatorDefinition['calc'],
): IndicatorDefinition {
  return { name, shortName, series: 'price', figures: [averagePriceFigure(key, `${shortName}: `) as Figure], calc }
}

const baselineTemplate = (lineColor: string): IndicatorDefinition => ({
  name: 'YUNE_INTRADAY_BASELINE',
  shortName: '',
  series: 'price',
  // The rows stay empty, one per bar, because drawBaseline reads the closes from the chart itself.
  calc: (bars) => bars.map(() => ({})),
  draw: ({ indicator: { extendData }, ...canvas }) =>
    drawBaseline(canvas, extendData?.comparisonPrice, colorsOf(extendData), lineColor),
})

/**
 * The amount template passes an empty object when extendData is absent. That keeps
 * computeAmountAverages from averaging the raw turnovers and makes it resolve them with a null
 * multiplier and no estimate.
 */
const DOMESTIC_TEMPLATES = [
  volumeTemplate(
    'YUNE_VOLUME_HANDS',
    'VOL',
    (params) => volumeIndicatorFigures(params, 'volume'),
    (bars, { calcParams }) => computeLotAverages(bars, calcParams),
  ),
  volumeTemplate(
    'YUNE_AMOUNT',
    'Amount',
    (params) => volumeIndicatorFigures(params, 'amount'),
    (bars, { calcParams, extendData }) => computeAmountAverages(bars, calcParams, extendData ?? {}),
  ),
  averagePriceTemplate('YUNE_AVP', 'AVP', 'v', (bars, { extendData }) => computeAveragePrice(bars, extendData)),
  averagePriceTemplate('YUNE_INTRADAY_VWAP', 'VWAP', 'vwap', (bars, { extendData }) =>
    extendData?.estimate ? computeEstimatedVwap(bars) : computeCumulativeVwap(bars, extendData?.multiplier),
  ),
  baselineTemplate('#71717A'),
]

/**
 * These calcs use the bars' own turnovers with a multiplier of 1. YUNE_AVP reads its line from
 * vwap here but from v in the domestic family, since the two calcs name their results differently.
 */
const OVERSEAS_TEMPLATES = [
  volumeTemplate('YUNE_AMOUNT', 'Amount', overseasAmountFigures, (bars, { calcParams }) =>
    computeTurnoverAverages(bars, calcParams),
  ),
  averagePriceTemplate('YUNE_AVP', 'AVP', 'vwap', (bars) => computeCumulativeVwap(bars)),
  averagePriceTemplate('YUNE_INTRADAY_VWAP', 'VWAP', 'vwap', (bars) => computeCumulativeVwap(bars)),
  baselineTemplate('#777'),
]

/**
 * Shared by all charts of the module, as the registration itself is.
 */
let registered: IndicatorDefinition[] | undefined

/** The two families use the same names, so one replaces the other. */
export function registerMarketIndicators(domestic: boolean): void {
  const templates = domestic ? DOMESTIC_TEMPLATES : OVERSEAS_TEMPLATES
  // Compares the arrays by identity, so repeated calls for the same family register nothing again.
  if (registered === templates) return
  registered = templates
  for (const template of templates) registerIndicator(template)
}
