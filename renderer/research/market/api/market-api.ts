/*
 * Builds the typed market clients on top of two fetch functions. `createMarketApi` receives one of
 * them, so the domestic and overseas clients share paths, parameters and response handling but go
 * through different queues. A call turns its arguments into a query string, hands the path to the
 * fetch function and passes the pending answer to a helper: bar lists go through `expectBars`,
 * lists of other records through `expectLists`, single records through `expectRecord`.
 * `marketApiFor` picks the client by market kind. No answer is stored here.
 */
import { anyRecord, reader } from '@/renderer/research/foundation/endpoints/readers/reader'
import { expectLists, expectRecord, recordList } from '@/renderer/research/foundation/endpoints/responses'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isFiniteNumber } from '@/renderer/utils/values'
import { fetchDomesticMarketJson } from './domestic-queue'
import { fetchOverseasMarketJson } from './overseas-queue'
import {
  isDomesticMarket,
  type InstrumentPage,
  type IntradaySeries,
  type KlinePage,
  type KlineUpdatePage,
  type MarketBar,
  type MarketContext,
  type MarketContextItem,
  type MarketFundamentals,
  type MarketInstrument,
  type MarketKind,
  type MarketPeriod,
  type MarketSnapshot,
} from './records'

const INSTRUMENT_TEXTS = 'symbol name timezone trading_hours'

const readInstrument = reader<MarketInstrument>({ texts: INSTRUMENT_TEXTS })
const readSnapshotFields = reader<MarketSnapshot>({ texts: INSTRUMENT_TEXTS, scalars: 'trading_date' })
const readContext = reader<MarketContext>({ texts: INSTRUMENT_TEXTS })
const readContextItem = reader<MarketContextItem>({ texts: 'text detail', scalars: 'date' })

/** Keeps a missing price out of the calculations: see `isFiniteNumber`. */
const withoutNoPrices = <Shape extends object>(record: Shape) =>
  Object.fromEntries(
    Object.entries(record).filter(([, value]) => typeof value !== 'number' || isFiniteNumber(value)),
  ) as Shape

/**
 * Unlike a bar, a snapshot is kept when a figure is unusable: just that field is removed, so it
 * reads as absent. Null figures and texts stay as they are.
 */
function readSnapshot(value: unknown): MarketSnapshot | undefined {
  const snapshot = readSnapshotFields(value)
  return snapshot && withoutNoPrices(snapshot)
}

type Query = Record<string, string | number | undefined>

function marketQueryString(query: Query): string {
  // Only undefined is left out. An offset of 0 is still sent as "offset=0", and a null would be
  // sent as the text "null", which the `Query` type rules out.
  const entries = Object.entries(query).filter(([, value]) => value !== undefined)
  return new URLSearchParams(entries.map(([key, value]) => [key, String(value)])).toString()
}

/**
 * A finite timestamp can still lie outside the range of `Date`, which ends at 8.64e15 ms.
 * `getTime()` then gives NaN, so the second entry catches what the first lets through.
 */
const isDrawable = ({ timestamp, open, high, low, close }: MarketBar) =>
  [timestamp, new Date(timestamp).getTime(), open, high, low, close].every(isFiniteNumber)

/** Drops bars without a valid time or a price: one of them would ruin the scale of the whole chart. */
async function expectBars<Page extends { bars: MarketBar[] }>(request: Promise<unknown>): Promise<Page> {
  const page = await expectRecord<Page>(request)
  // The page's own numbers, such as a cursor, are filtered as well as its bars. `bars` comes last
  // so that the checked list replaces the one from the spread. The order of the bars is left as
  // received.
  return { ...withoutNoPrices(page), bars: recordList<MarketBar>(page.bars).filter(isDrawable) }
}

function createMarketApi(fetchJson: (path: string, signal?: AbortSignal) => Promise<unknown>) {
  const get = (name: string, query: Query, signal?: AbortSignal) =>
    fetchJson(`market/${name}?${marketQueryString(query)}`, signal)

  return {
    async instruments(
      market: MarketKind,
      text: string,
      offset: number,
      limit = 50,
      signal?: AbortSignal,
    ): Promise<InstrumentPage> {
      // A search text of blanks becomes undefined and drops out of the query, so "  " asks for the
      // same page as no text at all.
      const request = get('instruments', { market, q: text.trim() || undefined, offset, limit }, signal)
      const page = await expectLists<InstrumentPage>(request, { items: readInstrument })
      // The symbol is the one required field of an instrument, so an entry without it is dropped.
      // A page can therefore hold fewer items than `limit`; `next_offset`, not the item count,
      // tells where the next page begins.
      return { ...page, items: page.items.filter(({ symbol }) => typeof symbol === 'string') }
    },

    klines: (
      market: MarketKind,
      symbol: string,
      period: MarketPeriod,
      limit = 160,
      before?: number,
      signal?: AbortSignal,
      endDate?: string,
    ) => expectBars<KlinePage>(get('klines', { market, symbol, period, limit, before, end_date: endDate }, signal)),

    intraday: (market: MarketKind, symbol: string, signal?: AbortSignal, since?: number) =>
      expectBars<IntradaySeries>(get('intraday', { market, symbol, since }, signal)),

    updates: (
      market: MarketKind,
      symbol: string,
      period: MarketPeriod,
      since: number,
      signal?: AbortSignal,
      limit = 100,
    ) => expectBars<KlineUpdatePage>(get('klines/updates', { market, symbol, period, since, limit }, signal)),

    snapshot: (market: MarketKind, symbol: string, signal?: AbortSignal) =>
      expectRecord(get('snapshot', { market, symbol }, signal), readSnapshot),

    async context(market: MarketKind, symbol: string, signal?: AbortSignal): Promise<MarketContext> {
      const context = await expectLists<MarketContext>(
        get('context', { market, symbol }, signal),
        { sections: anyRecord },
        readContext,
      )
      // `expectLists` covers the outer list only. The items are nested one level deeper, so each
      // section has its own list read here.
      return {
        ...context,
        sections: context.sections.map((section) => ({
          ...section,
          items: recordList(section.items, readContextItem),
        })),
      }
    },

    fundamentals: (market: MarketKind, symbol: string, signal?: AbortSignal) =>
      expectRecord<MarketFundamentals>(get('fundamentals', { market, symbol }, signal)),
  }
}

export type MarketApi = ReturnType<typeof createMarketApi>

export const domesticMarketApi = createMarketApi(fetchDomesticMarketJson)

export const overseasMarketApi = {
  ...createMarketApi(fetchOverseasMarketJson),
  // This path takes no query, so it bypasses `get`. `marketApiFor` returns the plain `MarketApi`
  // type, so callers reach this method through `overseasMarketApi` itself.
  capabilities: (signal?: AbortSignal) =>
    expectRecord<PlainObject>(fetchOverseasMarketJson('market/capabilities', signal)),
}

export const marketApiFor = (market: MarketKind): MarketApi =>
  isDomesticMarket(market) ? domesticMarketApi : overseasMarketApi
