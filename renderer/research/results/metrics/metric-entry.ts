import { shownSign } from '@/renderer/utils/shown-figures'
import { numberFormat } from '../records/formatters'
import { asRecord, toFiniteNumber } from '../records/readers'
import { MISSING, type Tone } from '../records/text'

export interface MetricEntry {
  key: string
  label: string
  help?: string
  /** Display text. */
  value: string
  /** A text as wide as the value will be, while that has not arrived. */
  room?: string
  tone?: Tone
}

/** The source decides before the name: an alias in `metrics` beats the key in the preview. */
export function metricValueOf(run: unknown, key: string, aliases: string[] = []): number | null {
  const record = asRecord(run)
  for (const source of [asRecord(record.metrics), asRecord(record.performance_preview), record]) {
    for (const name of [key, ...aliases]) {
      const value = toFiniteNumber(source[name])
      if (value !== null) return value
    }
  }
  return null
}

/** By the shown text, as what rounds to zero has no colour. */
export function signTone(shownText: string): 'positive' | 'negative' | undefined {
  const sign = shownSign(shownText)
  if (sign === 0) return undefined
  return sign > 0 ? 'positive' : 'negative'
}

/** A drawdown is a loss whatever its sign. */
export const drawdownTone = (shownText: string) => (signTone(shownText) ? 'negative' : undefined)

export const formatRatio = (value: number | null, locale = 'zh-CN'): string =>
  value === null ? MISSING : numberFormat(locale, { minimumFractionDigits: 2, maximumFractionDigits: 2 }).format(value)

export const formatPercentRatio = (value: number | null, locale = 'zh-CN'): string =>
  value === null ? MISSING : `${formatRatio(value * 100, locale)}%`
