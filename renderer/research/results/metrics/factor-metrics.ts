/*
 * Collects the headline figures of a factor analysis from several overlapping sources and formats
 * them as one fixed list of rows. The sources are merged first, the rows are then read from the
 * merge with fallbacks, and two exports reshape the rows: one into complete entries with tones,
 * the other into pairs that carry a zh-CN key for later lookup. The two differ also in whose
 * drawdown stands in when the analysis has none of its own. Tones are derived from the formatted
 * text, so they agree with what the reader sees.
 */
import { formatDecimal } from '@/renderer/research/foundation/amounts/rounding'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { asRecord, asRecordList, firstFilled, isBlank, toFiniteNumber } from '../records/readers'
import { translatorFor, type TextTriple, type Tone } from '../records/text'
import type { MetricEntry } from './metric-entry'

/** `key` is the zh-CN label, by which help and tone are found in every locale; it defaults to the label. */
export type MetricPair = [label: string, value: string, key?: string]

/**
 * The key names the metric independently of locale; the zh-CN text of the label serves as a second
 * key for help and tone.
 */
type MetricRow = [key: string, label: TextTriple, value: string]

const MAX_DRAWDOWN: TextTriple = ['最大回撤', '最大回撤', 'Max drawdown']
const TOP_GROUP_MAX_DRAWDOWN: TextTriple = ['最高组最大回撤', '最高組最大回撤', 'Top group max drawdown']

const everywhere = (label: string): TextTriple => [label, label, label]
/**
 * Left undefined, fractionDigits leaves the number of places to the formatter, which is why 0.4
 * stays 0.4 while other rows ask for a fixed count.
 */
const decimal = (value: unknown, fractionDigits?: number) =>
  formatDecimal(value, { preserveNegativeSign: true, fractionDigits })
const percent = (value: unknown, fractionDigits?: number) =>
  formatDecimal(value, { percent: true, preserveNegativeSign: true, fractionDigits })

/** Futures drawdowns are differences on a simple cumulative curve, so they have no percent sign. */
export const formatPercentagePoints = (value: unknown): string => percent(value).replace(/%$/, '')

/**
 * The suffix becomes part of the zh-CN text too, so a futures drawdown is looked up under a
 * different key than a plain one.
 */
export const inPercentagePoints = ([zhCN, zhTW, en]: TextTriple): TextTriple => [
  `${zhCN}（百分点）`,
  `${zhTW}（百分點）`,
  `${en} (percentage points)`,
]

/**
 * Later sources override earlier ones: metrics, then the preview, then the rows of factor_data. A
 * t_stat of 9 in the preview gives way to 3.2 in a factor row.
 */
function metricSources(run: FactorAnalysis) {
  const metrics = asRecord(run.metrics)
  const merged = { ...metrics, ...asRecord(run.performance_preview) }
  for (const { indicator, factor_value, factor1 } of asRecordList(run.factor_data)) {
    const value = factor_value ?? factor1
    // Blank values are skipped so that they cannot erase a figure already merged. With the prefix
    // removed, factor.series.t_stat and t_stat share one slot, and the last filled row wins.
    if (!isBlank(value)) merged[String(indicator).replace(/^factor\.series\./, '')] = value
  }
  const params = asRecord(run.params)
  const groups = asRecord(run.group_return_summary?.by_key)
  // A group number that is missing, unreadable or zero falls back to 5. Without a record for that
  // group the result is an empty object, so later reads give undefined instead of failing.
  const topGroup = asRecord(groups[`group_${toFiniteNumber(params.group_number) || 5}`])
  // With direction -1 low factor values are favoured, so the first group is the target. Only the
  // number -1 counts; any other value selects the top group.
  const targetGroup = params.factor_direction === -1 ? asRecord(groups.group_1) : topGroup
  return { metrics, merged, topGroup, targetGroup }
}

/** Without a drawdown of its own, a summary takes the target group's and the results view the top group's. */
function metricRows(run: FactorAnalysis, drawdownFallback: 'target' | 'top'): MetricRow[] {
  const { metrics, merged, topGroup, targetGroup } = metricSources(run)
  const read = (...keys: string[]) => firstFilled(...keys.map((key) => merged[key]))
  // Metrics is asked again after the merge because a blank preview value overwrites the metric of
  // the same name there. The target group comes last and knows only the second spelling.
  const readOrTarget = (key: string, groupKey: string) =>
    firstFilled(read(key, groupKey), metrics[key], metrics[groupKey], targetGroup[groupKey])

  const ownDrawdown = read('max_drawdown', 'maxDrawdown')
  // The target mode still tries the top group when its own group has no drawdown; the top mode
  // never looks at the target group.
  const groups = drawdownFallback === 'target' ? [targetGroup, topGroup] : [topGroup]
  const drawdown = firstFilled(ownDrawdown, ...groups.flatMap((group) => [group.maxDrawdown, group.max_drawdown]))
  // The label names the top group whenever the analysis had no drawdown itself, so a borrowed
  // figure is not taken for the strategy's own.
  const drawdownLabel = drawdownFallback === 'top' && ownDrawdown === undefined ? TOP_GROUP_MAX_DRAWDOWN : MAX_DRAWDOWN
  // Prefers the mean in the original metrics over the merge and gives it four places, so 0.03
  // reads 0.0300.
  const rankIc =
    toFiniteNumber(metrics.rank_ic_mean) === null
      ? decimal(read('Rank_IC', 'rank_ic_mean', 'rank_ic'))
      : decimal(metrics.rank_ic_mean, 4)

  // Callers and tests rely on this order. The factor return has no group fallback and comes from
  // the merge alone.
  return [
    ['total_return', ['因子收益', '因子收益', 'Factor return'], percent(merged.total_return, 2)],
    ['sharpe', ['夏普比率', '夏普比率', 'Sharpe ratio'], decimal(readOrTarget('sharpe', 'sharpeRatio'))],
    [
      'annual_return',
      ['年化收益', '年化收益', 'Annualized return'],
      percent(readOrTarget('annual_return', 'annualizedReturn'), 2),
    ],
    run.market === 'future'
      ? ['max_drawdown', inPercentagePoints(drawdownLabel), formatPercentagePoints(drawdown)]
      : ['max_drawdown', drawdownLabel, percent(drawdown)],
    ['IC_mean', ['IC 均值', 'IC 均值', 'Mean IC'], decimal(read('IC_mean', 'ic_mean', 'ic'))],
    ['Rank_IC', everywhere('Rank IC'), rankIc],
    ['IC_std', ['IC 标准差', 'IC 標準差', 'IC standard deviation'], decimal(read('IC_std', 'ic_std'))],
    ['IC_IR', everywhere('IC IR'), decimal(read('IC_IR', 'ic_ir'))],
    ['IR', everywhere('IR'), decimal(read('IR', 'informationRatio'))],
    ['P_IC_LOW', everywhere('P(IC < -0.02)'), decimal(read('P(IC<-0.02)'))],
    ['P_IC_HIGH', everywhere('P(IC > 0.02)'), decimal(read('P(IC>0.02)'))],
    ['t_stat', ['t 统计量', 't 統計量', 't-statistic'], decimal(read('t_stat'))],
    ['p_value', ['p 值', 'p 值', 'p-value'], decimal(read('p-value', 'p_value'))],
    ['monotonicity', ['单调性', '單調性', 'Monotonicity'], decimal(read('monotonicity'))],
  ]
}

/** Takes the zh-CN label. Probabilities and deviations are neither gains nor losses. */
export function factorMetricTone(label: string, valueText: string): Tone {
  if (label === 'p 值' || label === 'IC 标准差' || label.startsWith('P(')) return 'neutral'
  // Thousands separators go first, as parsing would stop at the comma and read 1,234 as 1. A
  // trailing percent sign is ignored, and text without a number ends up neutral.
  const value = Number.parseFloat(valueText.replaceAll(',', ''))
  if (!Number.isFinite(value) || value === 0) return 'neutral'
  // A drawdown stored as a positive number is still a loss, so its name decides before the sign
  // does.
  return value < 0 || /回撤|drawdown/i.test(label) ? 'negative' : 'positive'
}

/**
 * The tone is looked up with the zh-CN label even when the shown label is translated.
 */
export const factorMetricEntries = (run: FactorAnalysis, t: Translate = translatorFor()): MetricEntry[] =>
  metricRows(run, 'target').map(([key, label, value]) => ({
    key,
    label: t(...label),
    value,
    tone: factorMetricTone(label[0], value),
  }))

/**
 * Drops the row key and passes the zh-CN label as third element, which lets the pills find help
 * and tone in any locale.
 */
export const factorMetricPairs = (run: FactorAnalysis, t: Translate = translatorFor()): MetricPair[] =>
  metricRows(run, 'top').map(([, label, value]) => [t(...label), value, label[0]])
