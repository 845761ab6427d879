/*
 * Sets up the axes of an intraday chart so that the price axis is centred on a base price and a
 * left axis shows the change from it in percent. Both ranges come from intradayPriceRange, so one
 * height stands for the same price on either side. The chart calls the installed callbacks with
 * its default range and ticks, which are then adjusted here.
 */
import type { AxisCreateTicksParams, AxisRange, AxisTick, Chart } from 'klinecharts'
import { CANDLE_PANE, clearOfLastPrice } from '@/renderer/research/foundation/charts/price-labels'
import { isPositive, type Figure } from '../bars/bar-lists'

const PERCENT_AXIS = 'intraday_percentage'
const TICK_TEXT_HEIGHT = 14

/**
 * from and to stay in prices, while the real and display ends may carry other values, such as
 * percentages.
 */
const axisRange = (from: number, to: number, shownFrom = from, shownTo = to): AxisRange => ({
  from,
  to,
  range: to - from,
  realFrom: shownFrom,
  realTo: shownTo,
  realRange: shownTo - shownFrom,
  displayFrom: shownFrom,
  displayTo: shownTo,
  displayRange: shownTo - shownFrom,
})

export const percentChange = (value: number, base: Figure): number | undefined =>
  isPositive(base) && Number.isFinite(value) ? (value / base - 1) * 100 : undefined

/** A range with the base in its middle. */
function intradayPriceRange(from: number, to: number, base: number): AxisRange {
  // For base 10 and prices from 9.9 to 10.3 the largest distance is 0.3, which gives 0.336 and a
  // range of 9.664 to 10.336. The floor of 0.2 % of the base keeps a flat line from getting a
  // range of no height.
  const halfWidth = Math.max(base * 0.002, Math.abs(from - base), Math.abs(to - base)) * 1.12
  // The lower end stays above zero, so after a very large rise the base is no longer in the
  // middle.
  return axisRange(Math.max(Number.EPSILON, base - halfWidth), base + halfWidth)
}

function intradayPercentRange(from: number, to: number, base: number): AxisRange {
  const prices = intradayPriceRange(from, to, base)
  return axisRange(prices.from, prices.to, percentChange(prices.from, base), percentChange(prices.to, base))
}

function withBaseTick(
  { bounding, defaultTicks, range }: AxisCreateTicksParams,
  base: number,
  decimals: number,
): AxisTick[] {
  if (defaultTicks.some(({ value }) => Math.abs(Number(value) - base) <= 1e-8)) return defaultTicks
  // range.to is at the top: with a range of 9.664 to 10.336 and a height of 200, base 10 lies 100
  // pixels down.
  const coord = bounding.top + ((range.to - base) / range.range) * bounding.height
  // A tick right beside the base would be printed over it.
  const others = defaultTicks.filter((tick) => Math.abs(tick.coord - coord) >= TICK_TEXT_HEIGHT)
  return [...others, { coord, value: base, text: base.toFixed(decimals) }].sort((a, b) => a.coord - b.coord)
}

/** Centres the price axis on the base and mirrors it in percent on the left. Without a base both are undone. */
export function applyIntradayPercentAxis(chart: Chart, base: Figure, decimals = 3): void {
  // Removed first, so that a repeated call does not add a second percent axis.
  chart.removeYAxis({ id: PERCENT_AXIS })
  const priceAxis = { paneId: CANDLE_PANE, id: chart.getYAxes({ paneId: CANDLE_PANE, name: 'normal' })[0]?.id }
  if (!isPositive(base)) {
    chart.overrideYAxis({
      ...priceAxis,
      // Replaces the callbacks that an earlier call with a base may have installed.
      createRange: ({ defaultRange }) => defaultRange,
      createTicks: ({ defaultTicks }) => clearOfLastPrice(chart, defaultTicks),
    })
    return
  }
  const gap = { top: 0.1, bottom: 0.1 }
  chart.createYAxis({
    id: PERCENT_AXIS,
    name: 'percentage',
    paneId: CANDLE_PANE,
    position: 'left',
    scrollZoomEnabled: false,
    gap,
    createRange: ({ defaultRange }) => intradayPercentRange(defaultRange.from, defaultRange.to, base),
    createTicks: ({ defaultTicks }) => clearOfLastPrice(chart, defaultTicks),
  })
  // The callbacks hold on to this base and these decimals, so a new base needs another call.
  chart.overrideYAxis({
    ...priceAxis,
    gap,
    createRange: ({ defaultRange }) => intradayPriceRange(defaultRange.from, defaultRange.to, base),
    createTicks: (params) => clearOfLastPrice(chart, withBaseTick(params, base, decimals)),
  })
}
