/*
 * Turns a market snapshot into labelled, formatted and toned fields for display. snapshotFields
 * picks the field lists by market and splits them at a given count, and snapshotField builds each
 * entry from its label, its text and its tone. The field name decides the formatting, through the
 * price and percent lists, while the market decides the decimals and the reference price. For the
 * two change fields the tone is read from the formatted text, so formatting and tone have to stay
 * in step.
 */
import type { MarketSnapshot } from '../api/records'
import { isPositive } from '../bars/bar-lists'
import { isFiniteNumber } from '@/renderer/utils/values'
import { shownSign, withoutZeroSign } from '@/renderer/utils/shown-figures'
import { formatCompact, formatNumber, labelIn } from '../formats'
import { SNAPSHOT_FIELD_LABELS } from './labels'

type Field = keyof MarketSnapshot

export interface ShownField {
  key: string
  label: string
  value: string
  tone?: string
}

const FUTURES_FIELDS: Record<'primary' | 'further', Field[]> = {
  primary: [
    'open',
    'high',
    'low',
    'prev_close',
    'previous_settlement',
    'settlement',
    'amplitude',
    'average_price',
    'amount',
    'volume',
    'open_interest',
    'open_interest_change',
  ],
  further: [
    'change',
    'change_pct',
    'limit_up',
    'limit_down',
    'trading_code',
    'contract_multiplier',
    'trading_hours',
    'has_night_session',
  ],
}

const SHARES_FIELDS: typeof FUTURES_FIELDS = {
  primary: [
    'open',
    'high',
    'low',
    'prev_close',
    'average_price',
    'amplitude',
    'total_market_cap',
    'float_market_cap',
    'amount',
    'volume_ratio',
    'turnover',
    'real_turnover_rate',
  ],
  further: [
    'volume',
    'limit_up',
    'limit_down',
    'ps_ttm',
    'pe_ttm',
    'pe_static',
    'pb',
    'float_shares',
    'total_shares',
    'free_float_shares',
    'free_float_market_cap',
    'eps_ttm',
    'bps',
    'roe_ttm',
    'dividend_ttm',
    'dividend_yield_ttm',
  ],
}

/**
 * These are printed ungrouped with the decimals of their market. `change` belongs here as a
 * difference of prices, whereas `change_pct` is a percentage.
 */
const PRICE_FIELDS: Field[] = [
  'last_price',
  'open',
  'high',
  'low',
  'prev_close',
  'average_price',
  'previous_settlement',
  'settlement',
  'change',
  'limit_up',
  'limit_down',
]
/**
 * The values are already in percent and only get the sign appended: 4.21 becomes 4.21%.
 */
const PERCENT_FIELDS: Field[] = [
  'amplitude',
  'turnover',
  'real_turnover_rate',
  'roe_ttm',
  'dividend_yield_ttm',
  'change_pct',
]

const isChange = (field: Field) => field === 'change' || field === 'change_pct'

/**
 * A stock price of 10 reads 10.00 and an ETF price of 10 reads 10.000. Other markets show up to
 * three decimals without padding, so 3500.5 stays as it is.
 */
function priceDecimals(market: string): Intl.NumberFormatOptions {
  if (market === 'stock') return { minimumFractionDigits: 2, maximumFractionDigits: 2 }
  return { minimumFractionDigits: market === 'etf' ? 3 : 0, maximumFractionDigits: 3 }
}

function formatFigure(field: Field, value: number, market: string): string {
  if (PRICE_FIELDS.includes(field)) return formatNumber(value, { useGrouping: false, ...priceDecimals(market) })
  // The size is compared without its sign, so large falls are shortened too: −20,000 takes the
  // compact form.
  return Math.abs(value) >= 10_000 ? formatCompact(value) : formatNumber(value, { maximumFractionDigits: 2 })
}

/** Lines may break between two sessions; the word joiner (U+2060) keeps them from breaking after a hyphen. */
const unbrokenSessions = (hours: string): string => hours.replace(/,\s*/g, ', ').replaceAll('-', '-\u2060')

function formatField(field: Field, value: unknown, market: string): string {
  if (typeof value === 'boolean') return value ? '是' : '否'
  if (typeof value === 'string') return field === 'trading_hours' ? unbrokenSessions(value) : value
  // Null, missing and non-finite values all end here as a dash.
  if (!isFiniteNumber(value)) return '—'
  const text = formatFigure(field, value, market) + (PERCENT_FIELDS.includes(field) ? '%' : '')
  // The plus depends on the raw value but the figure is rounded, so a `change_pct` of 0.001 would
  // read +0% if the sign were left on.
  return isChange(field) && value > 0 ? withoutZeroSign(`+${text}`) : text
}

/** Above 0 where the field stands for a rise, below 0 for a fall. */
function directionOf(field: Field, snapshot: MarketSnapshot, market: string): number {
  // Taking the sign from the displayed text keeps a change that rounds to zero without a tone.
  if (isChange(field)) return shownSign(formatField(field, snapshot[field], market))
  const value = snapshot[field]
  // Futures are measured against the previous settlement, other markets against the previous
  // close. Without a positive reference the result is 0, which means no tone.
  const reference = market === 'future' ? snapshot.previous_settlement : snapshot.prev_close
  const isCompared = ['open', 'high', 'low'].includes(field) && isFiniteNumber(value) && isPositive(reference)
  return isCompared ? value - reference : 0
}

function toneOf(field: Field, snapshot: MarketSnapshot, market: string): string | undefined {
  const direction = directionOf(field, snapshot, market)
  if (direction > 0) return 'domestic-up'
  return direction < 0 ? 'domestic-down' : undefined
}

export const snapshotField = (key: Field, snapshot: MarketSnapshot, market: string): ShownField => ({
  key,
  label: labelIn(SNAPSHOT_FIELD_LABELS, key) ?? key,
  value: formatField(key, snapshot[key], market),
  tone: toneOf(key, snapshot, market),
})

/** The first `count` primary fields always show; the details hold the other fields that have a value. */
export function snapshotFields(snapshot: MarketSnapshot, market: string, count: number) {
  const { primary, further } = market === 'future' ? FUTURES_FIELDS : SHARES_FIELDS
  const show = (field: Field) => snapshotField(field, snapshot, market)
  // Primary fields beyond the count lead the details, so a smaller count moves fields rather than
  // losing those with a value. The null test is deliberately loose: 0 and false count as values
  // and stay.
  return {
    primary: primary.slice(0, count).map(show),
    details: [...primary.slice(count), ...further].filter((field) => snapshot[field] != null).map(show),
  }
}
