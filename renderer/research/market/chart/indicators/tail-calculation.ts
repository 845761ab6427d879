import type { Indicator, KLineData } from 'klinecharts'

export type Calculation = (bars: KLineData[], indicator: Indicator) => unknown[]

/** These carry state from the very first bar, so no recent window reproduces them. */
const CUMULATIVE = ['YUNE_AVP', 'OBV', 'PVT', 'SAR']

const MIN_WARM_UP = 400

/** After this many of its periods, an exponential average has forgotten its start to about one part in 10^7. */
const WARM_UP_PERIODS = 16

export const canCalculateTail = (name: string): boolean => !CUMULATIVE.includes(name)

/**
 * The library recalculates an indicator over all bars on every tick. It changes its list in place only to update the
 * last bar or append one, so for the same list a recent window is enough.
 */
export function withTailCalculation(calculate: Calculation): Calculation {
  let last: { bars: KLineData[]; params: unknown[]; rows: unknown[] } | undefined
  return (bars, indicator) => {
    const params = indicator.calcParams as number[]
    const settled = last?.bars === bars && last.params === params ? last.rows.length - 1 : 0
    const start = settled - Math.max(MIN_WARM_UP, WARM_UP_PERIODS * Math.max(...params))
    if (!last || start <= 0) {
      last = { bars, params, rows: calculate(bars, indicator) }
    } else {
      last.rows.splice(settled, 1, ...calculate(bars.slice(start), indicator).slice(settled - start))
    }
    return last.rows
  }
}
