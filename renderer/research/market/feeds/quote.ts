import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isFiniteNumber, isRecord } from '@/renderer/utils/values'

export type LiveFeedState = 'connecting' | 'waiting' | 'receiving' | 'disconnected' | 'error' | 'unavailable'

export interface BookLevel {
  price: number | null
  /** Shares for stocks and funds, contracts for futures. */
  volume: number | null
}

export interface MarketQuote {
  symbol?: string
  timestamp: number
  /** Null when the message carried only a book. */
  price: number | null
  previousClose?: number | null
  previousSettlement?: number | null
  /** Domestic: the volume of the trading day so far. */
  cumulativeVolume?: number | null
  /** Overseas: the volume of the market day so far. */
  totalVolume?: number | null
  tradeVolume?: number | null
  cumulativeAmount?: number | null
  open?: number | null
  high?: number | null
  low?: number | null
  openInterest?: number | null
  /** As sent: "YYYYMMDD" or "YYYY-MM-DD". */
  tradingDate?: string | null
  orderCount?: number | null
  tradeCount?: number | null
  /** Level 1 first. */
  asks: BookLevel[]
  bids: BookLevel[]
  /** Overseas: the latest message changed the trade fields. */
  tradeUpdated?: boolean
  bookTimestamp?: number
  isClose?: boolean
  closeTime?: string | null
  depth?: number
}

type Book = Pick<MarketQuote, 'asks' | 'bids'>

export const BOOK_LEVELS = [1, 2, 3, 4, 5]

export const hasBookPrice = ({ asks, bids }: Book): boolean => [...asks, ...bids].some(({ price }) => price != null)

export const hasBookData = ({ asks, bids }: Book): boolean =>
  [...asks, ...bids].some(({ price, volume }) => price != null || volume != null)

export const latestTime = (quote: MarketQuote): number => Math.max(quote.timestamp, quote.bookTimestamp ?? 0)

/** The first alias that is present decides, even when its value is unusable. */
export const firstPresent = (message: PlainObject, ...keys: string[]): unknown =>
  keys.map((key) => message[key]).find((value) => value != null)

export function readNumber(value: unknown): number | null {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isNumeric && isFiniteNumber(Number(value)) ? Number(value) : null
}

export function readPositive(value: unknown): number | null {
  const number = readNumber(value)
  return number !== null && number > 0 ? number : null
}

export function readNonNegative(value: unknown): number | null {
  const number = readNumber(value)
  return number !== null && number >= 0 ? number : null
}

export const readText = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** A symbol or code, ready for comparing. */
export const readCode = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim().toUpperCase() : ''

/** The fields that both market families name alike. */
export const readDayPrices = (message: PlainObject) => ({
  price: readPositive(firstPresent(message, 'lastPrice', 'price', 'close', 'last_price')),
  previousClose: readPositive(firstPresent(message, 'preClose', 'previousClose', 'pre_close', 'prev_close')),
  open: readPositive(firstPresent(message, 'open', 'openPrice')),
  high: readPositive(firstPresent(message, 'high', 'highPrice')),
  low: readPositive(firstPresent(message, 'low', 'lowPrice')),
})

/** Domestic messages may be wrapped in `data`. */
export function unwrapData(body: unknown): PlainObject | undefined {
  if (!isRecord(body)) return undefined
  return isRecord(body.data) ? body.data : body
}
