import type { PlainObject } from './plain-object'
import type { Figure } from './values'

export interface CashDividend {
  credit_date?: string
  symbol: string
  quantity?: Figure
  per_share?: Figure
  amount?: Figure
}

export interface AccountSummary {
  market_value?: Figure
  margin?: Figure
  total_fee?: Figure
  /** May be absent although dividends exist; the "account_summary" result page has them then. */
  cash_dividends?: CashDividend[]
}

// Result rows also come with alias keys (`qty` for `quantity` and the like), so they stay open records.

export interface BacktestTrade extends PlainObject {
  trade_id?: string | number
  order_id?: string | number
  ts?: string
  display_ts?: string
  symbol?: string
  side?: string
  direction?: string
  offset?: string
  price?: Figure
  quantity?: Figure
  commission?: Figure
  fee?: Figure
  fee_raw?: Figure
  remark?: string
}

export interface BacktestSymbolResult extends PlainObject {
  symbol?: string
  name?: string
  net_pnl?: Figure
  direction?: string
  trade_count?: Figure
}

export type BacktestLogItem =
  string | (PlainObject & { log_id?: string | number; ts?: string; level?: string; message?: string })

export interface TradeMarker {
  day?: string
  side?: string
  offset?: string
  count?: number
  trades?: BacktestTrade[]
}

export type ResultSection = 'symbol_performance' | 'trades' | 'logs' | 'account_summary'
export type ResultRow = BacktestTrade | BacktestSymbolResult | BacktestLogItem

/** One page of a result section. Callers check that `run_id`, `field` and `offset` echo their request. */
export interface BacktestResultPage {
  run_id?: string
  field?: string
  offset?: number
  total?: number
  has_more?: boolean
  partial?: boolean
  available_from?: number
  /** The rows are under one of these three keys. */
  items?: ResultRow[]
  rows?: ResultRow[] | AccountSummary
  data?: ResultRow[] | AccountSummary
  trade_markers?: TradeMarker[]
}

interface BacktestChartPoint {
  ts?: string | number
  equity?: Figure
  /** The line is interrupted before this point. */
  break_before?: boolean
}

export interface TimeRange {
  from?: string
  to?: string
}

interface BacktestDateAnchor extends TimeRange {
  day?: string
}

interface BacktestTradeDay {
  day?: string
  ts?: string | number
  equity?: Figure
  buy_count?: number
  sell_count?: number
  total?: number
  counts?: PlainObject
  trades?: BacktestTrade[]
}

export interface BacktestChart {
  run_id?: string
  points?: BacktestChartPoint[]
  benchmark?: { standard_symbol?: string; points?: BacktestChartPoint[] } | null
  /** The whole backtest; `range` is the part that this response covers. */
  extent?: TimeRange | null
  range?: TimeRange | null
  date_anchors?: BacktestDateAnchor[]
  trade_days?: BacktestTradeDay[]
  sampled?: boolean
  source_count?: number
}

export interface SymbolBar {
  timestamp: number
  open: number
  high: number
  low: number
  close: number
  volume?: number
  turnover?: number
}

export interface SymbolBars {
  symbol?: string
  bars?: SymbolBar[]
}
