/*
 * Turns one run into the three figures of a library card: return, Sharpe ratio and maximum
 * drawdown. Factors and strategies take separate paths: a factor is read from the performance
 * preview alone, while a strategy falls back to the run's metrics and tries several field names.
 * Both paths end in display text, and the tone is then derived from that text.
 */
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { drawdownTone, signTone, type MetricEntry } from '@/renderer/research/results/metrics/metric-entry'
import { formatNumber } from '@/renderer/research/results/records/formatters'
import { asRecord, firstPresent, toFiniteNumber } from '@/renderer/research/results/records/readers'
import { MISSING, translatorFor } from '@/renderer/research/results/records/text'

const BACKTEST_KEYS = {
  total_return: ['total_return', 'return'],
  sharpe: ['sharpe', 'sharpe_ratio'],
  max_drawdown: ['max_drawdown', 'maximum_drawdown'],
}

type FigureKey = keyof typeof BACKTEST_KEYS

/** A factor's figure may arrive already formatted, as "12.5%". */
function factorFigure(raw: unknown, percent: boolean) {
  const text = typeof raw === 'string' ? raw.trim() : undefined
  // Text such as "12.5%" loses its sign only for this numeric check; a raw number has no `text`
  // and is passed on as it is.
  const number = toFiniteNumber(text?.replace(/%$/, '') ?? raw)
  if (number === null) return MISSING
  if (!percent) return number.toFixed(2)
  // A bare number counts as a fraction, so 0.1234 becomes "12.34%", while "8.9%" is already scaled
  // and must not be multiplied again.
  return text?.endsWith('%') ? text : `${(number * 100).toFixed(2)}%`
}

function latestRunMetric(kind: ResearchAssetKind, run: ResearchRun, key: FigureKey, locale: string) {
  const percent = key !== 'sharpe'
  if (kind === 'factor') return factorFigure(asRecord(run.performance_preview)[key], percent)
  // The preview wins under either name: a preview `return` of -0.25 beats a `total_return` of 9 in
  // the metrics.
  const raw = firstPresent(run.performance_preview, BACKTEST_KEYS[key]) ?? firstPresent(run.metrics, BACKTEST_KEYS[key])
  return formatNumber(raw, { locale, percent })
}

export function cardFigures(kind: ResearchAssetKind, run: ResearchRun, locale: string): MetricEntry[] {
  const t = translatorFor(locale)
  const labels: [FigureKey, string][] = [
    [
      'total_return',
      kind === 'factor' ? t('因子收益', '因子收益', 'Factor return') : t('总收益', '總收益', 'Total return'),
    ],
    ['sharpe', t('夏普比率', '夏普比率', 'Sharpe')],
    ['max_drawdown', t('最大回撤', '最大回撤', 'Max drawdown')],
  ]
  return labels.map(([key, label]) => {
    const value = latestRunMetric(kind, run, key, locale)
    return { key, label, value, tone: key === 'max_drawdown' ? drawdownTone(value) : signTone(value) }
  })
}
