import { toFiniteNumber } from './readers'
import { MISSING } from './text'

const formats = new Map<string, Intl.NumberFormat>()

/**
 * Cached, because creating a format costs far more than using it, and tables and axes format many values. What rounds
 * to zero has no sign.
 */
export function numberFormat(locale: string, options: Intl.NumberFormatOptions = {}): Intl.NumberFormat {
  const key = locale + JSON.stringify(options)
  if (!formats.has(key)) formats.set(key, new Intl.NumberFormat(locale, { signDisplay: 'negative', ...options }))
  return formats.get(key)!
}

export function formatNumber(
  value: unknown,
  { locale = 'zh-CN', digits = 2, percent = false }: { locale?: string; digits?: number; percent?: boolean } = {},
): string {
  const number = toFiniteNumber(value)
  if (number === null) return MISSING
  const format = numberFormat(locale, { maximumFractionDigits: digits })
  return percent ? `${format.format(number * 100)}%` : format.format(number)
}

function currencyOf(market: string): string {
  if (market === 'hk') return 'HKD'
  return market === 'us' ? 'USD' : 'CNY'
}

export function formatMoney(value: unknown, market = 'stock', locale = 'zh-CN', maxDigits = 2): string {
  const amount = toFiniteNumber(value)
  if (amount === null) return MISSING
  return numberFormat(locale, {
    style: 'currency',
    currency: currencyOf(market),
    minimumFractionDigits: 2,
    maximumFractionDigits: Math.max(2, maxDigits),
  }).format(amount)
}

const MAX_PRICE_DIGITS = 4

/** Funds and Hong Kong stocks trade in thousandths, so a price shows as many digits as it needs. */
export const formatPrice = (value: unknown, market?: string, locale?: string): string =>
  formatMoney(value, market, locale, MAX_PRICE_DIGITS)

/** How many digits after the point all of these prices need. */
export function priceDigits(prices: readonly number[]): number {
  const digitsOf = (price: number) => String(Number(price.toFixed(MAX_PRICE_DIGITS))).split('.')[1]?.length ?? 0
  return prices.reduce((most, price) => Math.max(most, digitsOf(price)), 2)
}
