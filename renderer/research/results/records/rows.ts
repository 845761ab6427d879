import type { CashDividend, ResultRow } from '@/renderer/research/foundation/records/backtest-results'
import { asRecord, asRecordList, firstPresent, isBlank } from './readers'

export type ResultField = 'symbol_performance' | 'trades' | 'logs'

export const RESULT_PAGE_SIZES: Record<ResultField, number> = { symbol_performance: 5, trades: 5, logs: 10 }
export const SYMBOL_TRADES_PAGE_SIZE = 20

const SYMBOL_KEYS = ['symbol', 'code', 'instrument', 'symbol_code']

const field =
  (...keys: string[]) =>
  (row: unknown) =>
    firstPresent(row, keys)

/** Readers of a trade's fields, which come under several alias keys. */
export const TRADE_FIELDS = {
  time: field('display_ts', 'ts', 'timestamp', 'datetime', 'trade_date', 'time', 'date'),
  symbol: field(...SYMBOL_KEYS),
  price: field('price', 'fill_price'),
  quantity: field('quantity', 'qty', 'volume'),
  fee: field('commission', 'fee'),
  remark: field('remark', 'comment', 'note', 'reason'),
  orderId: field('order_id'),
  rawFee: field('fee_raw'),
}

export const hasOrderIds = (trades: readonly unknown[]): boolean =>
  trades.some((trade) => !isBlank(TRADE_FIELDS.orderId(trade)))

export const SYMBOL_RESULT_FIELDS = {
  symbol: (row: unknown) => resultRowSymbol(row) || firstPresent(row, SYMBOL_KEYS),
  name: field('name', 'symbol_name', 'instrument_name'),
  pnl: field('net_pnl', 'final_pnl', 'total_pnl', 'pnl'),
  direction: field('direction'),
  tradeCount: field('trade_count', 'count'),
}

/** The symbol that a click on the row opens. */
export function resultRowSymbol(row: unknown): string {
  const { symbol, instrument, code, symbol_code } = asRecord(row)
  const value = symbol || instrument || code || symbol_code
  return typeof value === 'string' ? value.trim() : ''
}

/** The rows of a result page; undefined when it has no list. */
export function pageRows(page: unknown): ResultRow[] | undefined {
  const { items, rows, data } = asRecord(page)
  return [items, rows, data].find((value): value is ResultRow[] => Array.isArray(value))
}

/** Null unless this is the account summary page of that run and it has a dividend list. */
export function cashDividendsFromPage(page: unknown, runId: string): CashDividend[] | null {
  const { run_id, field, data, rows } = asRecord(page)
  if (run_id !== runId || field !== 'account_summary') return null
  const summary = asRecordList([data, rows].flat()).find((record) => Array.isArray(record.cash_dividends))
  if (!summary) return null
  return asRecordList(summary.cash_dividends).flatMap((dividend) =>
    typeof dividend.symbol === 'string' && dividend.symbol !== '' ? [{ ...dividend, symbol: dividend.symbol }] : [],
  )
}
