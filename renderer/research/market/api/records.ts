import type { ResearchMarket } from '@/renderer/research/foundation/markets'

// Times are epoch milliseconds and dates are "YYYY-MM-DD".

export type MarketKind = ResearchMarket

export type MarketPeriod = 'intraday' | '1m' | '5m' | '15m' | '60m' | '1d' | '1w' | '1M'

export const isDomesticMarket = (market: string): boolean => ['stock', 'etf', 'future'].includes(market)

export interface MarketInstrument {
  symbol: string
  name?: string
  exchange?: string
  currency?: string
  timezone?: string
  market?: string
  dominant_id?: string | null
  trading_code?: string | null
  underlying_symbol?: string | null
  underlyingSymbol?: string | null
  contract_multiplier?: number | null
  /** Sessions in UTC+8, such as "09:00-10:15,10:30-11:30". */
  trading_hours?: string | null
  has_night_session?: boolean
}

export interface InstrumentPage {
  items: MarketInstrument[]
  has_more?: boolean
  next_offset?: number | null
  total?: number
}

/** Domestic bars are stamped at the end of their interval, overseas bars at its start. */
export interface MarketBar {
  timestamp: number
  open: number
  high: number
  low: number
  close: number
  volume?: number | null
  /** The traded amount. */
  turnover?: number | null
  /** The bar holds only what has been observed so far. */
  partial?: boolean
  period_days?: MarketBar[] | null
}

export interface KlinePage {
  period?: string
  bars: MarketBar[]
  has_more?: boolean
  next_before?: number | null
  /** The daily bars of the current week or month. */
  period_days?: MarketBar[] | null
}

export interface KlineUpdatePage {
  bars: MarketBar[]
  has_more?: boolean
  next_since?: number | null
}

export interface IntradaySeries {
  market?: string
  symbol?: string
  trading_date?: string | null
  prev_close?: number | null
  prev_settlement?: number | null
  bars: MarketBar[]
  as_of?: number | null
  /** The series is being grown from live ticks. */
  realtime?: boolean
  source?: string
}

/** Unlike in a bar, `turnover` is the turnover rate here and `amount` the traded amount. */
type SnapshotFigure =
  | 'last_price'
  | 'prev_close'
  | 'previous_settlement'
  | 'change'
  | 'change_pct'
  | 'open'
  | 'high'
  | 'low'
  | 'settlement'
  | 'limit_up'
  | 'limit_down'
  | 'average_price'
  | 'vwap'
  | 'amplitude'
  | 'volume'
  | 'amount'
  | 'volume_ratio'
  | 'turnover'
  | 'real_turnover_rate'
  | 'open_interest'
  | 'open_interest_change'
  | 'average_volume_5d'
  | 'total_shares'
  | 'float_shares'
  | 'free_float_shares'
  | 'total_market_cap'
  | 'float_market_cap'
  | 'free_float_market_cap'
  | 'pe_static'
  | 'pe_ttm'
  | 'pb'
  | 'ps_ttm'
  | 'eps_ttm'
  | 'bps'
  | 'roe_ttm'
  | 'dividend_ttm'
  | 'dividend_yield_ttm'
  | 'contract_multiplier'

export interface MarketSnapshot extends Partial<Record<SnapshotFigure, number | null>> {
  symbol?: string
  name?: string
  market?: string
  trading_date?: string | null
  as_of?: number | null
  trading_code?: string | null
  trading_hours?: string | null
  has_night_session?: boolean | null
}

export interface MarketContextItem {
  key?: string
  value?: number | null
  value_unit?: string | null
  text?: string | null
  detail?: string | null
  date?: string | null
  ratio?: number | null
  change?: number | null
  severity?: string | null
}

interface MarketContextSection {
  key?: string
  items: MarketContextItem[]
}

/** Also describes the instrument itself. */
export interface MarketContext extends Partial<MarketInstrument> {
  sections: MarketContextSection[]
  /** Some sections are missing. */
  partial?: boolean
  business_sector?: string | null
  economic_sector?: string | null
  industry_group?: string | null
  listed_date?: string | null
  website?: string | null
}

export interface MarketFundamentals {
  price_volume?: Record<string, unknown> | null
  valuation?: Record<string, unknown> | null
}
