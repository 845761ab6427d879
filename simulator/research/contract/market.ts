/*
 * Describes the read-only requests for market data. A market that the edition does not list is
 * refused here, before any handler looks for the instrument.
 */
import { PERIODS } from '../market/klines'
import { among, day, digits, record, text, type RequestShapes } from './shapes'

export function marketRequests(markets: readonly string[]): RequestShapes {
  const market = among(markets)
  const instrument = { market, symbol: text }
  // Shared by the bars and their updates, so both name the same series. The updates also require
  // `since`, which is optional for intraday data.
  const bars = { ...instrument, period: among(PERIODS), limit: digits }
  return {
    'GET /market/capabilities': {},
    'GET /market/instruments': { query: record({ market, offset: digits, limit: digits }, { q: text }) },
    'GET /market/klines': { query: record(bars, { before: digits, end_date: day }) },
    'GET /market/klines/updates': { query: record({ ...bars, since: digits }) },
    'GET /market/intraday': { query: record(instrument, { since: digits }) },
    'GET /market/snapshot': { query: record(instrument) },
    'GET /market/context': { query: record(instrument) },
    'GET /market/fundamentals': { query: record(instrument) },
    'GET /market/close-quote': { query: record(instrument) },
  }
}
