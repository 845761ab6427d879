/*
 * Describes the parameter form as data. controlsOf picks an ordered list of controls by asset kind
 * and market, and each one carries the field name, its label and what its input type needs. Labels
 * are resolved for the given locale during the call, so another locale needs a new call.
 */
import { plural } from '@/renderer/research/foundation/formats'
import type { SelectOption } from '@/renderer/research/foundation/kit'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import {
  BENCHMARK_INDEXES,
  benchmarkLabel,
  stockPoolOptions,
} from '@/renderer/research/results/parameters/market-tables'
import {
  directionLabel,
  frequencyLabel,
  PARAMETER_LABELS,
} from '@/renderer/research/results/parameters/parameter-labels'
import { ADJUSTMENT_CYCLES, GROUP_NUMBERS } from '@/renderer/research/results/parameters/validation'
import { textForLocale, translatorFor } from '@/renderer/research/results/records/text'
import { ownEntry } from '@/renderer/utils/values'

type Name = keyof typeof PARAMETER_LABELS

/**
 * Option values are strings. isNumeric records that the parameter itself is a number, so that a
 * chosen value can be turned back into one.
 */
export type ParameterControl = { name: Name; label: string } & (
  | { type: 'choice'; options: SelectOption[]; isNumeric?: boolean; accessibleName?: string }
  | { type: 'number'; min: number; step: number | 'any' }
  | { type: 'etfs' }
)

/** The form's controls below the period, in order. */
export function controlsOf(kind: ResearchAssetKind, market: string, locale: string): ParameterControl[] {
  const t = translatorFor(locale)
  // The second argument borrows the label of another parameter: on futures, commission_rate is
  // shown under the label of commission_multiplier but keeps its name.
  const field = (name: Name, label = name) => ({ name, label: textForLocale(PARAMETER_LABELS[label], locale) })
  // The first value decides isNumeric, so a list must not mix types. [1, -1] gives the options '1'
  // and '-1' with isNumeric true, and an empty list gives false.
  const choice = <Value>(name: Name, values: readonly Value[], labelOf: (value: Value) => string | undefined) => ({
    ...field(name),
    type: 'choice' as const,
    isNumeric: typeof values[0] === 'number',
    options: values.map((value) => ({ value: String(value), label: labelOf(value) })),
  })
  const isFuture = market === 'future'

  if (kind === 'factor') {
    // Futures have a single choice, whose value is also its label. Other markets offer their stock
    // pools, except that ETFs get the code picker in the list below.
    const universe: ParameterControl = isFuture
      ? choice('market_type', ['主力'], String)
      : { ...field('stock_pool'), type: 'choice', options: stockPoolOptions(market, locale) }
    return [
      choice('adjustment_cycle', ADJUSTMENT_CYCLES, (days) => `${days} ${t('日', '日', plural(days, 'day'))}`),
      choice('group_number', GROUP_NUMBERS, (groups) => `${groups} ${t('组', '組', 'groups')}`),
      choice('factor_direction', [1, -1], (direction) => directionLabel(direction, t)),
      market === 'etf' ? { ...field('symbols'), type: 'etfs' } : universe,
    ]
  }

  // A market without an entry in the table yields an empty list, and with it a benchmark control
  // without options.
  const benchmarks = (ownEntry(BENCHMARK_INDEXES, market) ?? []).map(({ symbol }) => symbol)
  return [
    { ...choice('frequency', ['1d', '1M'], (frequency) => frequencyLabel(frequency, t)), accessibleName: '回测频率' },
    { ...field('init_balance'), type: 'number', min: 1, step: 10000 },
    {
      ...field('commission_rate', isFuture ? 'commission_multiplier' : undefined),
      type: 'number',
      min: 0,
      step: 0.0001,
    },
    { ...field('slippage'), type: 'number', min: 0, step: 0.0001 },
    isFuture
      ? // Only whole numbers are valid, but "1,5" must be refused as 1.5 and not be taken as 15. The arrows still add 1.
        { ...field('margin_rate'), type: 'number', min: 1, step: 'any' }
      : choice('standard_symbol', benchmarks, (symbol) => benchmarkLabel(symbol, locale)),
  ]
}
