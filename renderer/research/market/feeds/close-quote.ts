/*
 * Reads the close quote of a domestic instrument from the service. A response passes the status
 * checks, is unwrapped and goes through the same parser as live ticks, with a parse of the book
 * alone as the fallback. Absence resolves with undefined while a failed request throws, so a
 * caller can tell the two apart.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { fetchDomesticMarket } from '../api/domestic-queue'
import { rejectIfUnauthorized } from '../api/market-request'
import {
  contractCode,
  instrumentSymbol,
  parseDomesticTick,
  readDomesticBook,
  withoutExchange,
  type InstrumentOrSymbol,
} from './domestic-tick'
import { parseDomesticTime } from './market-time'
import { firstPresent, hasBookData, readCode, readNumber, readText, unwrapData, type MarketQuote } from './quote'

/**
 * Serves payloads that the tick parser refuses, for example for want of a price. A time and some
 * book data are enough, and the trade fields are null so that they do not pass for real zeros.
 */
function parseBookOnly(payload: PlainObject, symbol: string): MarketQuote | undefined {
  const time = firstPresent(payload, 'updated_at', 'updatedAt', 'tick_time', 'tickTime', 'close_time', 'closeTime')
  const timestamp = parseDomesticTime(time)
  const book = readDomesticBook(payload)
  if (timestamp === undefined || !hasBookData(book)) return undefined
  const noTrade = { price: null, previousClose: null, cumulativeVolume: null, tradeVolume: null, orderCount: null }
  return { symbol, timestamp, ...noTrade, ...book, tradingDate: readText(payload.trading_date) }
}

export function parseCloseQuote(
  payload: PlainObject,
  market: string,
  instrument: InstrumentOrSymbol,
): MarketQuote | undefined {
  const symbol = instrumentSymbol(instrument)
  const sent = readCode(firstPresent(payload, 'symbol', 'code'))
  // A futures code is compared without its exchange: RB2410.SHF matches the contract RB2410.
  // Elsewhere the whole symbol must agree.
  const matches = market === 'future' ? withoutExchange(sent) === contractCode(instrument) : sent === readCode(symbol)
  // Stricter than for ticks: a payload that names no symbol is refused in every market.
  if (!sent || !matches) return undefined

  // Maps the names used here to those that `parseDomesticTick` looks up. They follow the spread,
  // so they replace fields of the same name.
  const tick = {
    ...payload,
    tickTime: firstPresent(payload, 'tickTime', 'tick_time', 'updated_at', 'updatedAt'),
    preClose: firstPresent(payload, 'preClose', 'previous_close'),
    preSettlement: firstPresent(payload, 'preSettlement', 'previous_settlement'),
  }
  const quote = parseDomesticTick(tick, market, instrument) ?? parseBookOnly(payload, symbol)
  const closeTime = readText(firstPresent(payload, 'close_time', 'closeTime'))
  return quote && { ...quote, isClose: true, closeTime, depth: readNumber(payload.depth) ?? undefined }
}

/** Resolves with undefined when the service has no close quote. */
export async function fetchCloseQuote(
  market: string,
  instrument: InstrumentOrSymbol,
  signal?: AbortSignal,
): Promise<MarketQuote | undefined> {
  // Read before the request, so the check below gets the token held at that time even if it
  // changes while waiting.
  const token = readToken()
  const query = `market=${encodeURIComponent(market)}&symbol=${encodeURIComponent(instrumentSymbol(instrument))}`
  const response = await fetchDomesticMarket(`market/close-quote?${query}`, signal)
  // Must precede the `ok` check, which would turn a 404 into an error.
  if (response.status === 404 || response.status === 204) return undefined
  rejectIfUnauthorized(response, token)
  if (!response.ok) throw new Error(`close quote request failed (${response.status})`)
  // A body that is not a JSON object means that there is no close quote.
  const payload = unwrapData(await response.json().catch(() => undefined))
  return payload && parseCloseQuote(payload, market, instrument)
}
