import type { Indicator, KLineData } from 'klinecharts'
import type { IndicatorValues } from './calculations'

export type Calculation = (bars: KLineData[], indicator: Indicator) => IndicatorValues[]

/** Running totals by their result key. Over a window they differ from the whole by a constant. */
const RUNNING_TOTALS: Record<string, string | undefined> = { OBV: 'obv', PVT: 'pvt' }

/** SAR starts afresh at each reversal, so a window that agrees for this many bars has caught up. */
const SAR_AGREEMENT = 50

const MIN_WARM_UP = 400

/** After this many of its periods, an exponential average has forgotten its start to about one part in 10^7. */
const WARM_UP_PERIODS = 16

/** The average price weighs every bar since the first, so no recent window reproduces it. */
export const canCalculateTail = (name: string): boolean => name !== 'YUNE_AVP'

/** The rows of a window that follow the settled ones it overlaps; undefined when it cannot continue them. */
function continueRows(name: string, overlap: IndicatorValues[], window: IndicatorValues[]) {
  const fresh = window.slice(overlap.length)
  if (name === 'SAR') {
    const lastDifference = overlap.findLastIndex(({ sar }, index) => sar !== window[index].sar)
    return lastDifference < overlap.length - SAR_AGREEMENT ? fresh : undefined
  }
  const total = RUNNING_TOTALS[name]
  if (!total) return fresh
  const offset = overlap.at(-1)![total]! - window[overlap.length - 1][total]!
  return fresh.map((row) => Object.fromEntries(Object.entries(row).map(([key, value]) => [key, value! + offset])))
}

/**
 * The library recalculates an indicator over all bars on every tick. It changes its list in place only to update the
 * last bar or append one, so for the same list a recent window is enough.
 */
export function withTailCalculation(calculate: Calculation): Calculation {
  let last: { bars: KLineData[]; params: unknown[]; rows: IndicatorValues[] } | undefined
  return (bars, indicator) => {
    const params = indicator.calcParams as number[]
    const settled = last?.bars === bars && last.params === params ? last.rows.length - 1 : 0
    const start = settled - Math.max(MIN_WARM_UP, WARM_UP_PERIODS * Math.max(...params))
    const overlap = start > 0 ? last?.rows.slice(start, settled) : undefined
    const fresh = overlap && continueRows(indicator.name, overlap, calculate(bars.slice(start), indicator))
    if (last && fresh) last.rows.splice(settled, 1, ...fresh)
    else last = { bars, params, rows: calculate(bars, indicator) }
    return last.rows
  }
}
