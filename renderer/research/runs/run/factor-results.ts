import { isRecord } from '@/renderer/utils/values'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { attemptKeyOf, isBlank } from '@/renderer/research/results/records/readers'

/** The large fields of a factor analysis. Events may omit them or send them empty. */
const FACTOR_RESULT_FIELDS = [
  'metrics',
  'performance_preview',
  'factor_data',
  'group_return_summary',
  'last_date_top_factor',
  'return_chart',
  'ic_charts',
] as const

type ResultField = (typeof FACTOR_RESULT_FIELDS)[number]

const isEmpty = (value: unknown) =>
  isBlank(value) || ((Array.isArray(value) || isRecord(value)) && Object.keys(value).length === 0)

function resultsOf(run: FactorAnalysis, isWanted: (field: ResultField) => boolean = () => true): FactorAnalysis {
  const fields = FACTOR_RESULT_FIELDS.filter((field) => run[field] != null && isWanted(field))
  return Object.fromEntries(fields.map((field) => [field, run[field]]))
}

/** Keeps a partial record from wiping the results of the same attempt. */
export function withKeptResults(shown: FactorAnalysis | undefined, incoming: FactorAnalysis): FactorAnalysis {
  if (!shown || shown.id !== incoming.id || attemptKeyOf(shown) !== attemptKeyOf(incoming)) return incoming
  return { ...incoming, ...resultsOf(shown, (field) => isEmpty(incoming[field])) }
}

/** A re-read supplies the results; the stream may be ahead of it in everything else. */
export const withRereadResults = (shown: FactorAnalysis, reread: FactorAnalysis): FactorAnalysis => ({
  ...reread,
  ...shown,
  ...resultsOf(reread),
})
