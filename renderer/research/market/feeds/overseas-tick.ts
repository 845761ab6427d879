import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { marketNow } from '../api/market-clock'
import { marketDay, parseMarketTime } from './market-time'
import {
  BOOK_LEVELS,
  firstPresent,
  hasBookData,
  latestTime,
  readCode,
  readDayPrices,
  readNonNegative,
  readPositive,
  type BookLevel,
  type MarketQuote,
} from './quote'

const MARKET_ALIASES: Record<string, string[]> = { hk: ['hk', 'hong_kong', 'hkex'], us: ['us', 'usa', 'nb'] }

/** The empty string for an invalid symbol. */
export function normalizeOverseasSymbol(market: string, text: unknown): string {
  if (market === 'us') {
    const ticker = readCode(text).replace(/\.NB$/, '')
    return /^[A-Z0-9][A-Z0-9.-]{0,31}$/.test(ticker) ? `${ticker}.NB` : ''
  }
  const digits = readCode(text).replace(/\.HK$/, '')
  return /^\d{1,5}$/.test(digits) ? `${String(Number(digits)).padStart(4, '0')}.HK` : ''
}

function isAbout(message: PlainObject, market: string, symbol: string): boolean {
  const sentSymbol = firstPresent(message, 'symbol', 'code', 'ticker', 'instrumentId')
  const sentMarket = firstPresent(message, 'market', 'marketType')
  return (
    (sentSymbol === undefined ||
      normalizeOverseasSymbol(market, sentSymbol) === normalizeOverseasSymbol(market, symbol)) &&
    (sentMarket === undefined || !!MARKET_ALIASES[market]?.includes(readCode(sentMarket).toLowerCase()))
  )
}

const readLevels = (message: PlainObject, side: 'ask' | 'bid'): BookLevel[] =>
  BOOK_LEVELS.map((level) => ({
    price: readPositive(message[`${side}${level}`]),
    volume: readNonNegative(message[`${side}Vol${level}`]),
  }))

export function parseOverseasTick(message: PlainObject, market: string, symbol: string): MarketQuote | undefined {
  if (!isAbout(message, market, symbol)) return undefined
  const timestamp = parseMarketTime(firstPresent(message, 'tickTime', 'datetime', 'timestamp', 'time'), market)
  if (timestamp === undefined || timestamp > marketNow() + 5000) return undefined
  const count = (...keys: string[]) => readNonNegative(firstPresent(message, ...keys))
  const quote = {
    timestamp,
    ...readDayPrices(message),
    totalVolume: count('totalVolume', 'total_volume'),
    cumulativeAmount: count('cumulativeAmount', 'totalAmount', 'amount', 'turnover'),
    // In a domestic tick `volume` is the day's total instead.
    tradeVolume: count('tradeVolume', 'volume'),
    tradeCount: count('tradeCount', 'trade_count', 'orderCount', 'order_count'),
    asks: readLevels(message, 'ask'),
    bids: readLevels(message, 'bid'),
  }
  return quote.price !== null || hasBookData(quote) ? quote : undefined
}

const mergeLevels = (next: BookLevel[], base: BookLevel[] = []): BookLevel[] =>
  next.map(({ price, volume }, index) => ({
    price: price ?? base[index]?.price ?? null,
    volume: volume ?? base[index]?.volume ?? null,
  }))

/** Trades and book changes arrive in separate messages; this keeps one quote per market day. */
export function mergeOverseasQuote(previous: MarketQuote | undefined, next: MarketQuote, market: string): MarketQuote {
  const day = marketDay(next.timestamp, market)
  const previousDay = previous && marketDay(latestTime(previous), market)
  if (previous && previousDay! > day) return previous
  const base = previousDay === day ? previous : undefined

  const tradeUpdated = next.price !== null && (base?.price == null || next.timestamp >= base.timestamp)
  const bookUpdated = hasBookData(next) && next.timestamp >= (base?.bookTimestamp ?? 0)
  const previousClose = next.previousClose ?? base?.previousClose ?? null
  if (base && !tradeUpdated && !bookUpdated && previousClose === (base.previousClose ?? null)) return base

  const trade = tradeUpdated ? next : undefined
  const keptBook = base ?? next
  return {
    ...(trade ?? base ?? next),
    tradeUpdated,
    previousClose,
    totalVolume: trade?.totalVolume ?? base?.totalVolume ?? null,
    cumulativeAmount: trade?.cumulativeAmount ?? base?.cumulativeAmount ?? null,
    tradeCount: trade?.tradeCount ?? base?.tradeCount ?? null,
    asks: bookUpdated ? mergeLevels(next.asks, base?.asks) : keptBook.asks,
    bids: bookUpdated ? mergeLevels(next.bids, base?.bids) : keptBook.bids,
    bookTimestamp: bookUpdated ? next.timestamp : base?.bookTimestamp,
  }
}
