/*
 * Reads factor charts out of loosely structured payloads and answers questions about them: their
 * type, their values, their category axis and their series names. factorChartsFromOption produces
 * the key, dates and series that the other functions work on. The key matters beyond naming,
 * because both the chart type and the reading of categories as dates are derived from it.
 */
import { chartValue } from '@/renderer/research/foundation/charts/chart-style'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { ChartSeries } from '@/renderer/research/foundation/records/runs'
import { listOf, ownEntry, scalarText } from '@/renderer/utils/values'
import { asRecord, asRecordList } from '../records/readers'
import type { TextTriple } from '../records/text'
import { dateKey } from './date-axis'

export interface FactorChartData {
  /** The name that the chart was found under. */
  key: string
  dates: unknown[]
  series: ChartSeries[]
}

export type FactorChartType = 'histogram' | 'bar' | 'autocorr' | 'ic-sequence' | 'line'

/** Finds the charts in a payload, however deeply they are wrapped. */
export function factorChartsFromOption(payload: unknown, key = ''): FactorChartData[] {
  const record = asRecord(payload)
  // An `option` wrapper is removed without changing the key, while the descent into other entries
  // takes each entry's name as the new key. So `ic_seq_chart: { option: … }` is still found as
  // `ic_seq_chart`.
  if (record.option) return factorChartsFromOption(record.option, key)
  const series = [record.y, record.series].find(Array.isArray)
  if (!series) return Object.entries(record).flatMap(([name, value]) => factorChartsFromOption(value, name))
  // Only the first axis supplies the categories. `flat` lets `xAxis` be either a single object or
  // a list.
  const [axis] = Array.isArray(record.x) ? listOf(record.x) : [record.xAxis].flat()
  return [{ key, dates: listOf(asRecord(axis).data), series: asRecordList(series) }]
}

/**
 * Unreadable values become null instead of being dropped, so positions still match the categories.
 */
export const seriesValues = ({ data }: ChartSeries): (number | null)[] => listOf(data).map(chartValue)

export const chartHasData = (chart: FactorChartData | undefined): boolean =>
  chart?.series.some(({ data }) => listOf(data).some((datum) => chartValue(datum) !== null)) ?? false

/**
 * The first match wins, so a key with both `_decay` and `_seq` counts as a bar chart.
 */
export function chartTypeOf(key: string): FactorChartType {
  if (key.includes('_den_')) return 'histogram'
  if (key.includes('_decay')) return 'bar'
  if (key.includes('self_correlation')) return 'autocorr'
  return key.includes('_seq') ? 'ic-sequence' : 'line'
}

const DATE_AXIS_KEYS = ['', 'return_chart', 'simple_return_chart', 'excess_chart', 'ic_seq_chart', 'rank_ic_seq_chart']

export function categoryAxisOf({ key, dates }: FactorChartData) {
  const readsDates = DATE_AXIS_KEYS.includes(key)
  // A single category that is not a date puts null into the set, and the whole axis then counts as
  // undated. Six hourly entries on two days give two days: the dates repeat, and the chart can be
  // zoomed.
  const days = new Set(readsDates ? dates.map(dateKey) : [null])
  const dated = !days.has(null)
  return {
    readsDates,
    dated,
    repeatsDates: dated && days.size < dates.length,
    zoomable: (dated ? days.size : dates.length) >= 2,
  }
}

export const PORTFOLIO_LABELS: Record<string, TextTriple> = {
  long_short: ['多空组合', '多空組合', 'Long/short portfolio'],
  long_short_2: ['多空组合（两组）', '多空組合（兩組）', 'Long/short portfolio (two groups)'],
}

const SERIES_LABELS: Record<string, TextTriple> = {
  ...PORTFOLIO_LABELS,
  'factor.series.ic': ['IC', 'IC', 'IC'],
  'factor.series.rank_ic': ['Rank IC', 'Rank IC', 'Rank IC'],
  'factor.series.cumulative_ic': ['累计 IC', '累積 IC', 'Cumulative IC'],
  'factor.series.cumulative_rank_ic': ['累计 Rank IC', '累積 Rank IC', 'Cumulative Rank IC'],
  'factor.series.lower_confidence': ['置信下界', '信賴下界', 'Lower confidence bound'],
  'factor.series.upper_confidence': ['置信上界', '信賴上界', 'Upper confidence bound'],
}

/**
 * The number stays a string, so group 0 also passes the truthiness test in factorSeriesLabel.
 */
export const groupNumberOf = (name: unknown): string | undefined => /^group_?(\d+)$/i.exec(String(name))?.[1]

/**
 * Names are tried from the most specific to the least: density, group number, known label, the
 * name itself, and last a number counted from 1.
 */
export function factorSeriesLabel(name: unknown, index: number, chartType: FactorChartType, t: Translate): string {
  if (chartType === 'histogram' && name === 'factor.series.density') return index === 0 ? '样本密度' : '参考密度'
  const group = groupNumberOf(name)
  if (group) return t(`第 ${group} 组`, `第 ${group} 組`, `Group ${group}`)
  const label = ownEntry(SERIES_LABELS, name)
  if (label) return t(...label)
  return scalarText(name) || t(`序列 ${index + 1}`, `序列 ${index + 1}`, `Series ${index + 1}`)
}
