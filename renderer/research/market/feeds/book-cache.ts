/*
 * Keeps the last domestic order book in local storage, so that a reopened instrument has something
 * to show. An entry is returned only if it parses, has the shape of a quote and is recent enough
 * for its market. Failing storage makes neither reading nor writing throw.
 */
import { isRecord } from '@/renderer/utils/values'
import { marketNow } from '../api/market-clock'
import type { MarketInstrument } from '../api/records'
import { DOMESTIC_OFFSET, HOUR, minuteOfDay, startOfDay } from './market-time'
import type { MarketQuote } from './quote'

/**
 * Minutes of the day: 906 is 15:06, and 895 below is 14:55.
 */
const AFTER_CLOSE = 15 * 60 + 6
const LAST_TRADING_MINUTES = 14 * 60 + 55

export const bookCacheKey = (market: string, instrument: MarketInstrument): string =>
  `yune.market.domestic.book.${market}:${instrument.symbol}:${instrument.dominant_id || instrument.trading_code || ''}`

export function writeCachedBook(key: string, quote: MarketQuote): void {
  try {
    localStorage.setItem(key, JSON.stringify(quote))
  } catch {
    // The cache only bridges the wait for the first tick.
  }
}

const isLevelList = (levels: unknown) => Array.isArray(levels) && levels.every(isRecord)

const isQuote = (value: unknown): value is MarketQuote =>
  isRecord(value) && isLevelList(value.asks) && isLevelList(value.bids) && Number.isFinite(value.timestamp)

function isStillShown(timestamp: number, market: string): boolean {
  const age = marketNow() - timestamp
  if (age < 0) return false
  // Goes by age alone, so a book from 23:00 still counts at 09:00 the next day.
  if (market === 'future') return age <= 12 * HOUR
  const [then, now] = [timestamp + DOMESTIC_OFFSET, marketNow() + DOMESTIC_OFFSET]
  // After the close, a book from earlier in the day would pass for the closing one.
  const missedClose = minuteOfDay(now) >= AFTER_CLOSE && minuteOfDay(then) < LAST_TRADING_MINUTES
  // At 15:10 a book from 14:50 is refused and one from 14:58 is kept; at 15:00 both are kept.
  return startOfDay(then) === startOfDay(now) && !missedClose
}

export function readCachedBook(key: string, market: string): MarketQuote | undefined {
  try {
    // A missing entry is read as the text `null`, which parses without an error and then fails the
    // shape check.
    const quote: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
    return isQuote(quote) && isStillShown(quote.timestamp, market) ? quote : undefined
  } catch {
    // An unreadable entry counts as absent.
    return undefined
  }
}
