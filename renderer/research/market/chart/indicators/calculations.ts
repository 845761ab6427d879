import type { MarketBar } from '../../api/records'
import { isNonNegative, isNumber, isPositive, resolveBarTurnover, type Figure } from '../../bars/bar-lists'

type Bar = Pick<MarketBar, 'open' | 'close' | 'volume' | 'turnover'>

export type IndicatorValues = Record<string, number | undefined>

export interface TurnoverOptions {
  multiplier?: number | null
  estimate?: boolean
}

/** The line ends for good at the first bar whose volume and turnover contradict each other. */
export function computeCumulativeVwap(bars: Bar[], multiplier: Figure = 1): IndicatorValues[] {
  const scale = isPositive(multiplier) ? multiplier : 1
  let totalVolume = 0
  let totalAmount = 0
  let isValid = true
  return bars.map(({ volume, turnover }) => {
    isValid &&= isNonNegative(volume) && isNonNegative(turnover) && (volume === 0) === (turnover === 0)
    if (!isValid) return {}
    totalVolume += volume!
    totalAmount += turnover! / scale
    return totalVolume > 0 ? { vwap: totalAmount / totalVolume } : {}
  })
}

/** Weights the closes by volume and ignores the bars' own turnovers, so that no multiplier is needed. */
export const computeEstimatedVwap = (bars: Bar[]): IndicatorValues[] =>
  computeCumulativeVwap(bars.map((bar) => ({ ...bar, turnover: resolveBarTurnover({ ...bar, turnover: null }).value })))

/** A future without a multiplier has no average price. */
export function computeAveragePrice(
  bars: Bar[],
  { multiplier = 1, estimate = false }: TurnoverOptions = {},
): IndicatorValues[] {
  if (!isPositive(multiplier)) return bars.map(() => ({}))
  const resolved = bars.map((bar) => ({ ...bar, turnover: resolveBarTurnover(bar, multiplier, estimate).value }))
  return computeCumulativeVwap(resolved, multiplier).map(({ vwap }) => ({ v: vwap }))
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
      if (!isNumber(amount)) return void (sum = run = 0)
      sum += amount - (++run > span ? amounts[index - span]! : 0)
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

export function computeLotAverages(bars: Bar[], params: number[]): IndicatorValues[] {
  const lots = bars.map(({ volume }) => (isNumber(volume) ? volume / 100 : undefined))
  return withAverages(bars, lots, params).map((row) => Object.assign(row, { volume: row.amount }))
}
