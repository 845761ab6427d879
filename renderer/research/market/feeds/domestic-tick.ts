/*
 * Turns loosely shaped domestic messages into quotes, and instruments into the codes and topics
 * used to find them. A message must first match its instrument, then have a readable time and a
 * price; other fields may be absent. Values are looked up under several names, and the first one
 * present counts. The close quote shares the matching helpers, the book reader and the parser.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { marketNow } from '../api/market-clock'
import type { MarketInstrument } from '../api/records'
import { MINUTE, parseDomesticTime } from './market-time'
import {
  BOOK_LEVELS,
  firstPresent,
  readCode,
  readDayPrices,
  readNonNegative,
  readPositive,
  readText,
  type BookLevel,
  type MarketQuote,
} from './quote'

/** A domestic tick as sent; most fields go by several names. */
type TickMessage = PlainObject

export type InstrumentOrSymbol = MarketInstrument | string

const asInstrument = (instrument: InstrumentOrSymbol): MarketInstrument =>
  typeof instrument === 'string' ? { symbol: instrument } : instrument

export const instrumentSymbol = (instrument: InstrumentOrSymbol): string => asInstrument(instrument).symbol.trim()

/**
 * Keeps what precedes the first dot, so a code without an exchange passes unchanged.
 */
export const withoutExchange = (code: unknown): string => readCode(code).split('.')[0]

/**
 * An empty dominant id counts as missing, and the trading code takes its place. A bare symbol has
 * neither, so the result is undefined and no futures tick will match it.
 */
export function contractCode(instrument: InstrumentOrSymbol): string | undefined {
  const { dominant_id, trading_code } = asInstrument(instrument)
  return withoutExchange(dominant_id || trading_code) || undefined
}

/** All contracts of a futures product share one destination. */
export function domesticTickTopic(market: string, instrument: InstrumentOrSymbol): string {
  const { symbol, underlying_symbol, underlyingSymbol } = asInstrument(instrument)
  // Without an underlying symbol, the part before the underscore names the product: RB_MAIN gives
  // RB, and the topic ends in `future_tick_RB`.
  const subject = market === 'future' ? underlying_symbol || underlyingSymbol || symbol.split('_')[0] : symbol
  return `/topic/liveData/${market}_tick_${readCode(subject)}`
}

/**
 * Accepts a list per side or one field per level, decided separately for prices and volumes, so a
 * message may mix the two forms.
 */
function readLevels(message: TickMessage, side: 'ask' | 'bid'): BookLevel[] {
  const prices = message[`${side}s`]
  const volumes = firstPresent(message, `${side}_volumes`, `${side}Volumes`)
  // Levels count from 1 and lists from 0, so level 1 reads index 0. A missing level still gets its
  // entry, which keeps the position of the others.
  return BOOK_LEVELS.map((level) => ({
    price: readPositive(
      Array.isArray(prices) ? prices[level - 1] : firstPresent(message, `${side}${level}`, `${side}_price_${level}`),
    ),
    volume: readNonNegative(
      Array.isArray(volumes)
        ? volumes[level - 1]
        : firstPresent(message, `${side}Vol${level}`, `${side}_volume_${level}`),
    ),
  }))
}

/**
 * Kept apart from the tick parser so that a close quote without a price can still supply its book.
 */
export const readDomesticBook = (message: TickMessage) => ({
  asks: readLevels(message, 'ask'),
  bids: readLevels(message, 'bid'),
})

const sentSymbol = (message: TickMessage) =>
  firstPresent(message, 'symbol', 'code', 'ticker', 'instrumentId', 'tradingCode', 'contract')

function isAbout(message: TickMessage, market: string, instrument: InstrumentOrSymbol): boolean {
  if (market !== 'future') {
    const symbol = sentSymbol(message)
    // A message without a symbol is accepted, since the topic already names the instrument.
    return symbol === undefined || readCode(symbol) === readCode(instrumentSymbol(instrument))
  }
  const contract = contractCode(instrument) ?? ''
  const sent = firstPresent(message, 'tradingCode', 'trading_code', 'contract', 'code', 'symbol', 'instrumentId')
  // Needs a full contract such as RB2410; a bare RB fails the pattern. As the topic carries every
  // contract of the product, an unknown contract must match nothing rather than everything.
  return /^[A-Z]+\d{3,4}$/.test(contract) && withoutExchange(sent) === contract
}

export function parseDomesticTick(
  message: TickMessage,
  market: string,
  instrument: InstrumentOrSymbol,
): MarketQuote | undefined {
  if (!isAbout(message, market, instrument)) return undefined
  const timestamp = parseDomesticTime(firstPresent(message, 'tickTime', 'datetime', 'timestamp', 'time', 'date'))
  const prices = readDayPrices(message)
  // Allows a minute of clock difference. The stream drops whatever is not later than its last
  // tick, so a single tick dated far ahead would block all that follow.
  if (timestamp === undefined || timestamp > marketNow() + MINUTE || prices.price === null) return undefined
  const count = (...keys: string[]) => readNonNegative(firstPresent(message, ...keys))
  // The symbol falls back to the requested one when the message names none.
  return {
    symbol: readText(sentSymbol(message)) ?? readCode(instrumentSymbol(instrument)),
    timestamp,
    ...prices,
    previousSettlement: readPositive(firstPresent(message, 'preSettlement', 'previousSettlement', 'pre_settlement')),
    cumulativeVolume: count('volume', 'totalVolume', 'total_volume'),
    tradeVolume: count('tradeVolume', 'trade_volume', 'lastVolume', 'last_volume', 'tickVolume'),
    cumulativeAmount: count('amount', 'turnover', 'totalAmount'),
    openInterest: count('openInterest', 'open_interest', 'position'),
    tradingDate: readText(firstPresent(message, 'tradingDate', 'trading_date')),
    orderCount: count('orderCount', 'order_count', 'orders', 'tradeCount'),
    ...readDomesticBook(message),
  }
}
