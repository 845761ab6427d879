import { dateTimeStyle } from '@/renderer/research/foundation/formats'
import { t, useI18n } from '@/renderer/research/foundation/i18n'
import type { MarketInstrument } from './api/records'
import { isDomesticMarket } from './api/records'
import { overseasTimeZone } from './feeds/market-time'

/** A text in zh-CN, zh-TW and en. */
export type Label = readonly [zhCN: string, zhTW: string, en: string]

export const DOMESTIC_TIME_ZONE = 'Asia/Shanghai'

function intlLocale(): string {
  const { locale } = useI18n()
  return locale.value === 'en' ? 'en-US' : locale.value
}

/** Building a formatter is slow, and every tick formats dozens of figures. */
function cached<Options, Formatter>(create: (locale: string, options: Options) => Formatter) {
  const formatters = new Map<string, Formatter>()
  return (options: Options): Formatter => {
    const key = intlLocale() + JSON.stringify(options)
    if (!formatters.has(key)) formatters.set(key, create(intlLocale(), options))
    return formatters.get(key)!
  }
}

/** What rounds to zero has no sign. */
const numberFormat = cached(
  (name, options: Intl.NumberFormatOptions) => new Intl.NumberFormat(name, { signDisplay: 'negative', ...options }),
)
const timeFormat = cached((name, options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(name, options))

export const formatNumber = (value: number, options: Intl.NumberFormatOptions): string =>
  numberFormat(options).format(value)

export const formatCompact = (value: number, maximumFractionDigits = 2): string =>
  formatNumber(value, { notation: 'compact', maximumFractionDigits })

export const formatTime = (timestamp: number, options: Intl.DateTimeFormatOptions): string =>
  timeFormat(options).format(timestamp)

export const formatDateTime = (timestamp: number, timeZone: string): string =>
  formatTime(timestamp, { ...dateTimeStyle(useI18n().locale.value), timeZone })

/** The instrument's own zone, or its market's when it names none that exists. */
export function instrumentTimeZone(market: string, { timezone }: MarketInstrument): string {
  try {
    if (timezone && timeFormat({ timeZone: timezone })) return timezone
  } catch {
    // An unknown zone is as good as none.
  }
  return isDomesticMarket(market) ? DOMESTIC_TIME_ZONE : overseasTimeZone(market)
}

/** Domestic stocks and funds are counted in lots of 100 shares. */
export const sharesPerLot = (market: string): number => (market === 'stock' || market === 'etf' ? 100 : 1)

export const labelIn = (table: Record<string, Label>, key: string | undefined): string | undefined =>
  key !== undefined && Object.hasOwn(table, key) ? t(...table[key]) : undefined
