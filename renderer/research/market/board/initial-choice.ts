import type { MarketInstrument, MarketKind } from '../api/records'

export interface MarketPageProps {
  domestic?: boolean
  initialMarket?: MarketKind
  initialSymbol?: string
  /** Only "etf" has an effect. */
  initialAssetType?: string
  initialInstrument?: MarketInstrument
  showList?: boolean
  /** Shows history up to this date instead of live quotes. */
  endDate?: string
}

const OVERSEAS_MARKETS: MarketKind[] = ['hk', 'us']

export function boardMarkets(
  domestic: boolean | undefined,
  offered: readonly string[] = OVERSEAS_MARKETS,
): MarketKind[] {
  if (domestic) return ['stock', 'etf', 'future']
  return offered.filter((market): market is MarketKind => OVERSEAS_MARKETS.includes(market as MarketKind))
}

/** The props win over the URL's query. */
export function initialChoice(props: MarketPageProps, markets: MarketKind[], query: URLSearchParams) {
  // The overseas board could not show a fund, and its switch would offer no way back to it.
  const wantsFunds = props.domestic && [props.initialAssetType, query.get('asset_type')].includes('etf')
  const linked = markets.find((market) => market === query.get('market'))
  const market: MarketKind = wantsFunds ? 'etf' : (props.initialMarket ?? linked ?? markets.at(0) ?? 'hk')
  const symbol = props.initialSymbol || props.initialInstrument?.symbol || query.get('symbol') || ''
  return { market, symbol, instrument: props.initialInstrument }
}

export type InitialChoice = ReturnType<typeof initialChoice>
