/*
 * Turns the market codes of a capabilities object into an ordered list, a default choice and a
 * translated label. Codes outside MARKET_ORDER are dropped by orderedMarkets, never become the
 * default and get no label.
 */
import type { Translate } from './i18n'

export type ResearchMarket = (typeof MARKET_ORDER)[number]

/** The display order of markets. */
export const MARKET_ORDER = ['stock', 'etf', 'future', 'hk', 'us'] as const

const isMarket = (market: string): market is ResearchMarket => MARKET_ORDER.includes(market as ResearchMarket)

export const orderedMarkets = ({ markets }: { markets: readonly string[] }): ResearchMarket[] =>
  MARKET_ORDER.filter((market) => markets.includes(market))

/**
 * Example: markets ['us', 'hk'] with default 'stock' gives 'hk', because 'stock' is not offered
 * and 'hk' comes first in the display order. An empty list gives 'stock'.
 */
export function defaultMarket(capabilities: { markets: readonly string[]; default_market: string }): ResearchMarket {
  const { markets, default_market: preferred } = capabilities
  return isMarket(preferred) && markets.includes(preferred) ? preferred : (orderedMarkets(capabilities)[0] ?? 'stock')
}

/** The library filters offer exactly the markets they are given. */
export const libraryMarkets = <Market extends string>(markets: readonly Market[]): readonly Market[] => markets

export function marketLabel(market: unknown, t: Translate): string | undefined {
  switch (market) {
    case 'etf':
      return 'ETF'
    case 'stock':
      return t('股票', '股票', 'A-shares')
    case 'future':
      return t('期货', '期货', 'Futures')
    case 'hk':
      return t('港股', '港股', 'H.K. stocks')
    case 'us':
      return t('美股', '美股', 'U.S. stocks')
    default:
      return undefined
  }
}
