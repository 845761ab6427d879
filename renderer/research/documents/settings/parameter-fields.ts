/*
 * Knows where each form field lives in a parameter record and what issues call it. A factor keeps
 * its fields at the top level, a strategy under `backtest`, and both issueFieldOf and withField
 * follow that split. The other functions list the fields of a form, fill in a benchmark to show
 * and limit the dates.
 */
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { researchDateBounds } from '@/renderer/research/results/parameters/iso-dates'
import { defaultBenchmark } from '@/renderer/research/results/parameters/market-tables'
import { isBlankValue } from '@/renderer/research/results/parameters/parameter-values'
import { MAX_ANALYSIS_YEARS } from '@/renderer/research/results/parameters/validation'
import { asRecord } from '@/renderer/research/results/records/readers'

/** How issues name a form field. */
export const issueFieldOf = (kind: ResearchAssetKind, name: string): string =>
  kind === 'factor' ? name : `backtest.${name}`

function universeFieldOf(market: string): string {
  if (market === 'etf') return 'symbols'
  return market === 'future' ? 'market_type' : 'stock_pool'
}

/** The fields that the form offers, as issues name them. */
export function formFieldsOf(kind: ResearchAssetKind, market: string): string[] {
  // These names match the controls that controlsOf returns for the same kind and market. A field
  // added there has to be added here too.
  const names =
    kind === 'factor'
      ? ['adjustment_cycle', 'group_number', 'factor_direction', universeFieldOf(market)]
      : [
          'frequency',
          'init_balance',
          'commission_rate',
          'slippage',
          market === 'future' ? 'margin_rate' : 'standard_symbol',
        ]
  // A futures strategy thus ends with backtest.margin_rate, and an ETF factor with plain symbols.
  return ['period_start', 'period_end', ...names].map((name) => issueFieldOf(kind, name))
}

/**
 * Copies each level that it changes and leaves the given record as it was.
 */
export function withField(kind: ResearchAssetKind, parameters: PlainObject, name: string, value: unknown): PlainObject {
  if (kind === 'factor') return { ...parameters, [name]: value }
  return { ...parameters, backtest: { ...asRecord(parameters.backtest), [name]: value } }
}

/** An ETF strategy without a benchmark shows the default one. Otherwise returns the same record. */
export function withShownDefaults(kind: ResearchAssetKind, market: string, parameters: PlainObject): PlainObject {
  const lacksBenchmark =
    kind === 'strategy' && market === 'etf' && isBlankValue(asRecord(parameters.backtest).standard_symbol)
  return lacksBenchmark ? withField(kind, parameters, 'standard_symbol', defaultBenchmark('etf')) : parameters
}

/**
 * Reads the period and the frequency from the top level of the record, so for a strategy the
 * caller passes the `backtest` part.
 */
export function dateBoundsOf(
  kind: ResearchAssetKind,
  { period_start: start, period_end: end, frequency }: PlainObject,
  now: Date,
) {
  if (kind === 'factor') return researchDateBounds(start, end, MAX_ANALYSIS_YEARS, true, now)
  // The limit in years is 1 for the frequency '1M' and 10 for any other, a missing one included.
  return researchDateBounds(start, end, frequency === '1M' ? 1 : 10, false, now)
}
