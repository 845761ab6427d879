/*
 * Turns metric pairs into display entries, looking up label, help and tone under one normalised
 * name.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import { ownEntry } from '@/renderer/utils/values'
import { FACTOR_LABEL_TRANSLATIONS, FACTOR_METRIC_HELP, factorMetricLabel } from '../metrics/factor-labels'
import { factorMetricTone, type MetricPair } from '../metrics/factor-metrics'
import type { MetricEntry } from '../metrics/metric-entry'
import { DRAWDOWN_POINTS_HELP } from './factor-tables'

/** Label, help and tone are found by the pair's key, never by its translated label. */
export const factorMetricPills = (pairs: MetricPair[], market: string | undefined, t: Translate): MetricEntry[] =>
  pairs.map(([label, value, key = label]) => {
    // The key IR becomes 信息比率 here, so its pill reads "Information ratio" in English.
    const name = factorMetricLabel(key)
    const translation = ownEntry(FACTOR_LABEL_TRANSLATIONS, name)
    // Not anchored, so the top group's drawdown and names ending in （百分点）, which the help table
    // lacks, match too.
    const isInPoints = market === 'future' && /最大回撤|drawdown/i.test(name)
    const help = isInPoints ? DRAWDOWN_POINTS_HELP : ownEntry(FACTOR_METRIC_HELP, name)
    return {
      key,
      label: translation ? t(...translation) : label,
      help: help && t(...help),
      value,
      tone: factorMetricTone(name, value),
    }
  })
