import type { MarketBar } from '../../api/records'
import { isPositive, resolveBarTurnover, type Figure } from '../../bars/bar-lists'
import { isFiniteNumber, isNonNegative } from '@/renderer/utils/values'

type Bar = Pick<MarketBar, 'open' | 'close' | 'volume' | 'turnover'>

export type IndicatorValues = Record<string, number | undefined>

export interface TurnoverOptions {
  multiplier?: number | null
  estimate?: boolean
}

/**
 * The line ends for good at the first bar whose volume and amount contradict each other. Every tick runs this over all
 * bars, so it makes one pass and copies none.
 */
function runningAverage(bars: Bar[], amountOf: (bar: Bar) => Figure, multiplier: number, key: 'vwap' | 'v') {
  let totalVolume = 0
  let totalAmount = 0
  let isValid = true
  return bars.map((bar): IndicatorValues => {
    const { volume } = bar
    const amount = amountOf(bar)
    isValid &&= isNonNegative(volume) && isNonNegative(amount) && (volume === 0) === (amount === 0)
    if (!isValid) return {}
    totalVolume += volume!
    totalAmount += amount! / multiplier
    if (totalVolume === 0) return {}
    // A computed key would be several times slower.
    return key === 'v' ? { v: totalAmount / totalVolume } : { vwap: totalAmount / totalVolume }
  })
}

export const computeCumulativeVwap = (bars: Bar[], multiplier: Figure = 1): IndicatorValues[] =>
  runningAverage(bars, ({ turnover }) => turnover, isPositive(multiplier) ? multiplier : 1, 'vwap')

/** Weights the closes by volume and ignores the bars' own turnovers, so that no multiplier is needed. */
export const computeEstimatedVwap = (bars: Bar[]): IndicatorValues[] =>
  runningAverage(bars, ({ close, volume }) => resolveBarTurnover({ close, volume }).value, 1, 'vwap')

/** A future without a multiplier has no average price. */
export function computeAveragePrice(
  bars: Bar[],
  { multiplier = 1, estimate = false }: TurnoverOptions = {},
): IndicatorValues[] {
  if (!isPositive(multiplier)) return bars.map(() => ({}))
  return runningAverage(bars, (bar) => resolveBarTurnover(bar, multiplier, estimate).value, multiplier, 'v')
}

/** One bar without a value leaves a gap as wide as the average. */
function withAverages(bars: Bar[], amounts: Figure[], params: number[]): IndicatorValues[] {
  const rows: IndicatorValues[] = bars.map(({ open, close }, index) => ({
    amount: amounts[index] ?? undefined,
    open,
    close,
  }))
  params.forEach((param, position) => {
    const span = Math.floor(param)
    if (!(span > 0)) return
    const key = `ma${position + 1}`
    let sum = 0
    let run = 0
    amounts.forEach((amount, index) => {
      if (!isFiniteNumber(amount)) {
        sum = 0
        run = 0
        return
      }
      run += 1
      const leaving = run > span ? amounts[index - span]! : 0
      sum += amount - leaving
      if (run >= span) rows[index][key] = sum / span
    })
  })
  return rows
}

export const computeTurnoverAverages = (bars: Bar[], params: number[]): IndicatorValues[] =>
  withAverages(
    bars,
    bars.map(({ turnover }) => turnover),
    params,
  )

export function computeAmountAverages(bars: Bar[], params: number[], options?: TurnoverOptions): IndicatorValues[] {
  if (!options) return computeTurnoverAverages(bars, params)
  const amounts = bars.map(
    (bar) => resolveBarTurnover(bar, options.multiplier ?? null, options.estimate ?? false).value,
  )
  return withAverages(bars, amounts, params)
}

export function computeLotAverages(bars: Bar[], params: number[], lotSize = 100): IndicatorValues[] {
  const lots = bars.map(({ volume }) => (isFiniteNumber(volume) ? volume / lotSize : undefined))
  return withAverages(bars, lots, params).map((row) => Object.assign(row, { volume: row.amount }))
}
