import { useI18n } from '@/renderer/research/foundation/i18n'
import type { MarketContext, MarketInstrument } from '../api/records'
import { shownSign } from '@/renderer/utils/shown-figures'
import { isFiniteNumber, isRecord } from '@/renderer/utils/values'
import { formatNumber, labelIn } from '../formats'
import { MARKET_BOARD_LABELS } from './labels'
import type { ShownField } from './snapshot-fields'

const CONTEXT_FACTS = ['business_sector', 'economic_sector', 'industry_group', 'listed_date', 'website']

export function formatBoardValue(value: unknown, digits = 2): string {
  const { t } = useI18n()
  if (typeof value === 'boolean') return value ? t('是', '是', 'Yes') : t('否', '否', 'No')
  if (!isFiniteNumber(value)) return typeof value === 'string' && value ? value : '—'
  return formatNumber(value, {
    maximumFractionDigits: digits,
    notation: Math.abs(value) >= 10_000_000 ? 'compact' : 'standard',
  })
}

export const formatBoardPercent = (value: unknown): string =>
  isFiniteNumber(value) ? `${formatBoardValue(value)}%` : '—'

export const boardLabel = (key: string): string => labelIn(MARKET_BOARD_LABELS, key) ?? key

export function boardTone(shownChange: string): string | undefined {
  const sign = shownSign(shownChange)
  if (sign === 0) return undefined
  return sign > 0 ? 'market-positive' : 'market-negative'
}

export const boardFields = (record: unknown, digits?: number): ShownField[] =>
  Object.entries(isRecord(record) ? record : {}).map(([key, value]) => ({
    key,
    label: boardLabel(key),
    value: formatBoardValue(value, digits),
  }))

export const overseasCurrency = (market: string, { currency }: MarketInstrument): string =>
  currency || (market === 'hk' ? 'HKD' : 'USD')

export function instrumentFacts(market: string, instrument: MarketInstrument, context?: MarketContext): ShownField[] {
  const { symbol, exchange, timezone } = instrument
  const facts = [
    ...Object.entries({ symbol, exchange, currency: overseasCurrency(market, instrument), timezone }),
    ...Object.entries(context ?? {}).filter(([key]) => CONTEXT_FACTS.includes(key)),
  ]
  return boardFields(Object.fromEntries(facts.filter(([, value]) => value != null && value !== '')))
}
