/*
 * Holds the shared state that tells which markets, locales and currency the product offers. It
 * starts from the defaults of the current edition and is marked as loading, so readers have usable
 * values at once. validateCapabilities checks a response body before its values can be used as
 * capabilities.
 */
import { reactive, readonly } from 'vue'
import { isOverseasEdition } from './edition'
import { isResearchLocale, type ResearchLocale } from './messages/locale'
import { isRecord } from '@/renderer/utils/values'

export interface ProductCapabilities {
  /** "corvane" (domestic) or "zwk" (overseas). */
  edition: string
  markets: string[]
  locales: ResearchLocale[]
  default_market: string
  default_locale: ResearchLocale
  /** Currency code of money amounts. */
  currency: string
}

export interface CapabilitiesState extends ProductCapabilities {
  loading: boolean
  error: string | null
}

/** Defaults until the research service has responded. */
const EDITION_DEFAULTS: Record<'corvane' | 'zwk', ProductCapabilities> = {
  corvane: {
    edition: 'corvane',
    markets: ['stock', 'etf', 'future'],
    locales: ['zh-CN'],
    default_market: 'stock',
    default_locale: 'zh-CN',
    currency: 'CNY',
  },
  zwk: {
    edition: 'zwk',
    markets: ['hk', 'us'],
    locales: ['zh-TW', 'en'],
    default_market: 'hk',
    default_locale: 'zh-TW',
    currency: 'USD',
  },
}

/** Written only by the locale state, which loads it from the service. */
export const capabilitiesState = reactive<CapabilitiesState>({
  ...EDITION_DEFAULTS[isOverseasEdition() ? 'zwk' : 'corvane'],
  loading: true,
  error: null,
})

/**
 * Gives out a read-only view of the same reactive object, so readers see later updates but cannot
 * write to it.
 */
export const useCapabilities = () => readonly(capabilitiesState)

/**
 * Returns a new object with just the known fields, or throws a TypeError; it does not touch the
 * state.
 */
export function validateCapabilities(body: unknown): ProductCapabilities {
  if (isRecord(body) && Array.isArray(body.markets) && Array.isArray(body.locales)) {
    const { edition, default_market, default_locale, currency } = body
    // Unknown locales are dropped without an error, but the default locale must be among those
    // that remain. An empty list therefore fails.
    const locales = body.locales.filter(isResearchLocale)
    const areTexts = [edition, default_market, currency].every((value) => typeof value === 'string')
    if (areTexts && isResearchLocale(default_locale) && locales.includes(default_locale)) {
      // Entries that are not text are dropped in the same way.
      const markets = body.markets.filter((market) => typeof market === 'string')
      return { edition, markets, locales, default_market, default_locale, currency } as ProductCapabilities
    }
  }
  throw new TypeError('Invalid product capabilities response')
}
