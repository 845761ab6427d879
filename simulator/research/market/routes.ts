/*
 * Registers the HTTP routes that serve simulated market data. Routes for a single instrument go
 * through one wrapper that finds it and answers 404 otherwise, so their handlers can rely on
 * having it. Paging works by offset for the instrument list and by bar timestamp for klines, and
 * each answer carries the value to send for the next page. Query values arrive as text and are
 * turned into usable numbers by the small parsers at the top.
 */
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { ResearchContext } from '../editions'
import { contextOf, fundamentalsOf } from './context'
import { findInstrument, INSTRUMENTS, type Instrument, type MarketKind } from './instruments'
import { minutePeriodBars, periodBars } from './klines'
import { instrumentRecord, latestOf, settlementOf, snapshotOf, tickOf } from './quotes'

export type Query = Record<string, string | undefined>

/**
 * Missing, non-numeric and below-one values fall back to the usual limit, since comparing NaN is
 * false. "2.7" gives 2 and "5000" gives 1000.
 */
export const limitOf = (text: string | undefined, usual: number, most = 1000): number =>
  Math.min(most, Number(text) >= 1 ? Math.floor(Number(text)) : usual)

/**
 * Text that is no number gives 0, as does a negative one; "7.9" gives 7.
 */
export const offsetOf = (text: string | undefined): number => Math.max(0, Math.floor(Number(text)) || 0)

/**
 * Joining with a line break keeps a one-line query from matching across the end of one text and
 * the start of the next. A blank query matches everything.
 */
export const matches = (query: string | undefined, ...texts: unknown[]): boolean =>
  texts
    .join('\n')
    .toLowerCase()
    .includes(query?.trim().toLowerCase() ?? '')

export function registerMarket(api: FastifyInstance, { edition, market }: ResearchContext): void {
  const { markets } = edition.capabilities

  const read = (path: string, respond: (instrument: Instrument, query: Query, reply: FastifyReply) => unknown) =>
    api.get(`/market/${path}`, async (request, reply) => {
      const query = request.query as Query
      const instrument = findInstrument(query.symbol)
      // The market must fit as well as the symbol, so a known symbol asked for under another
      // market is also a 404.
      if (instrument && instrument.market === query.market) return respond(instrument, query, reply)
      return reply.code(404).send({ error_code: 'market_instrument_not_found', detail: 'unknown symbol' })
    })

  api.get('/market/capabilities', async () => ({ markets }))

  api.get('/market/instruments', async (request) => {
    const query = request.query as Query
    const found = INSTRUMENTS[query.market as MarketKind].filter(({ symbol, name }) => matches(query.q, symbol, name))
    const offset = offsetOf(query.offset)
    const items = found.slice(offset, offset + limitOf(query.limit, 50))
    // Counts the items really returned: with 120 found, offset 100 and limit 50, 20 items come
    // back, next is 120 and nothing more follows.
    const next = offset + items.length
    return {
      items: items.map((instrument) => instrumentRecord(market, instrument)),
      has_more: next < found.length,
      next_offset: next,
      total: found.length,
    }
  })

  read('klines', (instrument, { period = '', before, end_date: lastDay, ...query }) => {
    const limit = limitOf(query.limit, 160)
    const all = periodBars(market, instrument, period, {
      lastDay,
      before: Number(before) || undefined,
      // Asks for one bar beyond the limit, which is what shows below that an older page exists.
      isEnough: (gathered) => gathered.length > limit,
    })
    // Keeps the newest bars. The timestamp of the oldest one kept becomes next_before, which the
    // client sends back as before.
    const bars = all.slice(-limit)
    const hasMore = all.length > limit
    return {
      market: instrument.market,
      symbol: instrument.symbol,
      period,
      bars,
      has_more: hasMore,
      next_before: hasMore ? bars[0].timestamp : null,
      period_days: bars.at(-1)?.period_days,
    }
  })

  read('klines/updates', (instrument, { period = '', ...query }) => {
    const [since, limit] = [Number(query.since) || market.now(), limitOf(query.limit, 100)]
    // While nothing is gathered the comparison with undefined is false, so gathering goes on. The
    // count bounds the work for a since far in the past.
    const isEnough = (gathered: { timestamp: number }[]) => gathered[0]?.timestamp <= since || gathered.length > 20_000
    // The bar that starts exactly at since is included, so next_since, the first bar left out, can
    // resume without a gap.
    const bars = periodBars(market, instrument, period, { isEnough }).filter(({ timestamp }) => timestamp >= since)
    return { bars: bars.slice(0, limit), has_more: bars.length > limit, next_since: bars[limit]?.timestamp ?? null }
  })

  read('intraday', (instrument, { since }) => {
    const { previous, today, time } = latestOf(market, instrument)
    const bars = minutePeriodBars(market, instrument, today.day, 1)
    return {
      market: instrument.market,
      symbol: instrument.symbol,
      trading_date: today.day,
      prev_close: previous.close,
      prev_settlement: instrument.product && settlementOf(instrument, previous),
      bars: bars.filter(({ timestamp }) => timestamp >= (Number(since) || 0)),
      as_of: time,
      realtime: market.isOpen(instrument),
      source: 'simulator',
    }
  })

  read('snapshot', (instrument) => snapshotOf(market, instrument))
  read('context', (instrument) => contextOf(market, instrument))
  read('fundamentals', (instrument) => fundamentalsOf(market, instrument))
  read('close-quote', (instrument, _query, reply) => {
    // A closing quote exists only outside trading; during it the answer is an empty 204.
    if (market.isOpen(instrument)) return reply.code(204).send()
    const tick = tickOf(market, instrument)
    return { data: { ...tick, close_time: new Date(tick.tickTime).toISOString(), depth: 5 } }
  })
}
