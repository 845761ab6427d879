import type { KLineData, Period } from 'klinecharts'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { MarketBar, MarketInstrument, MarketKind, MarketPeriod } from '../api/records'
import { isFiniteNumber } from '@/renderer/utils/values'

export interface MarketChartProps {
  market: MarketKind
  instrument: MarketInstrument
  period: MarketPeriod
  /** In any order. Replace the list to change it; it is not watched deeply. */
  bars: MarketBar[]
  hasMore?: boolean
  nextBefore?: number
  /** The intraday view's comparison price; for futures the previous settlement. */
  previousClose?: number | null
  locale?: ResearchLocale
  mainIndicators?: string[]
  subIndicators?: string[]
  indicatorParams?: Record<string, number[]>
  /** The volume pane shows turnover instead of volume. */
  amountMode?: boolean
  endDate?: string
  domestic?: boolean
}

/** The props with their defaults filled in. */
export type ChartInputs = MarketChartProps &
  Required<Pick<MarketChartProps, 'locale' | 'mainIndicators' | 'subIndicators' | 'indicatorParams' | 'domestic'>>

export type ChartAction =
  | { type: 'indicator'; name: string; main?: boolean; remove?: boolean }
  | { type: 'indicator-params'; name: string; main?: boolean; values: number[] }
  | { type: 'overlay'; name: string }
  | { type: 'clear-selected' | 'clear' }

export const pricePrecisionOf = (market: string): number => (market === 'stock' ? 2 : 3)

export function chartPeriodOf(period: MarketPeriod): Period {
  if (period === 'intraday') return { span: 1, type: 'minute' }
  if (period.endsWith('m')) return { span: parseInt(period), type: 'minute' }
  if (period === '1d') return { span: 1, type: 'day' }
  return { span: 1, type: period === '1w' ? 'week' : 'month' }
}

/** A missing volume or turnover is left out, never drawn as zero. */
export const toChartBar = ({ timestamp, open, high, low, close, volume, turnover }: MarketBar): KLineData => ({
  timestamp,
  open,
  high,
  low,
  close,
  ...(isFiniteNumber(volume) && { volume }),
  ...(isFiniteNumber(turnover) && { turnover }),
})
