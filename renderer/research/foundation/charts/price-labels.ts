import type { AxisCreateTicksParams, AxisTick, Chart } from 'klinecharts'

export const CANDLE_PANE = 'candle_pane'
/** Half the height of the last-price mark, half that of a tick's text, and a little air. */
const MARK_CLEARANCE = 18
const HALF_TIME_LABEL_WIDTH = 30

/** Takes the text off the price ticks that the last-price mark would cut through. Their grid lines stay. */
export function clearOfLastPrice(chart: Chart, ticks: AxisTick[]): AxisTick[] {
  const close = chart.getDataList().at(-1)?.close
  const [axis] = chart.getYAxes({ paneId: CANDLE_PANE, name: 'normal' })
  if (close === undefined || !axis) return ticks
  const mark = axis.convertToNicePixel(close)
  return ticks.map((tick) => (Math.abs(tick.coord - mark) < MARK_CLEARANCE ? { ...tick, text: '' } : tick))
}

/** A label at either end of the time axis would be cut off. */
export const wholeTimeLabels = ({ defaultTicks, bounding }: AxisCreateTicksParams): AxisTick[] =>
  defaultTicks.filter(({ coord }) => Math.min(coord, bounding.width - coord) >= HALF_TIME_LABEL_WIDTH)
