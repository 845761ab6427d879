/*
 * Holds the chart's fixed colours and picks the pair for rises and falls by market: domestic
 * markets show a rise in red and a fall in green, overseas markets the reverse.
 */
import { isDomesticMarket } from '../api/records'

// A canvas cannot use the design tokens, so the chart's colours are spelled out here.

export interface MarketColors {
  up: string
  down: string
  /**
   * Without a border colour, a candle is outlined in its body colour.
   */
  upBorder?: string
  downBorder?: string
}

export const DOMESTIC_COLORS: MarketColors = {
  up: '#E06A82',
  down: '#5BD0A0',
  upBorder: '#D14660',
  downBorder: '#2EC589',
}
export const OVERSEAS_COLORS: MarketColors = { up: '#5BD0A0', down: '#E06A82' }
export const DOMESTIC_SHADING: MarketColors = { up: '#dc2626', down: '#16a34a' }

export const INDICATOR_LINE_COLORS = ['#FF9600', '#935EBD', '#2196F3', '#E11D74', '#01C5C4']
export const AVERAGE_PRICE_COLOR = '#F59E0B'
export const UNCHANGED_COLOR = '#94a3b8'
export const AXIS_COLOR = '#8a8a8f'

export const marketColors = (market: string): MarketColors =>
  isDomesticMarket(market) ? DOMESTIC_COLORS : OVERSEAS_COLORS
