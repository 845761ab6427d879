/*
 * Checks pasted ETF codes and reads instruments from the market catalog. parseEtfCodes looks at
 * the format alone, and lookUpEtfs then finds out which codes exist by running searchEtfs for
 * each. An aborted lookup throws and returns no partial result.
 */
import { domesticMarketApi } from '@/renderer/research/market/api/market-api'
import type { MarketInstrument } from '@/renderer/research/market/api/records'

export const DEFAULT_ETF_UNIVERSE: readonly MarketInstrument[] = [
  { symbol: '510050.SH', name: '华夏上证50ETF' },
  { symbol: '510300.SH', name: '华泰柏瑞沪深300ETF' },
  { symbol: '510500.SH', name: '南方中证500ETF' },
  { symbol: '159915.SZ', name: '易方达创业板ETF' },
  { symbol: '588000.SH', name: '华夏科创50ETF' },
]
export const DEFAULT_ETF_CODES = DEFAULT_ETF_UNIVERSE.map(({ symbol }) => symbol)

const PAGE_SIZE = 50
const LOOKUP_BATCH = 5
/**
 * The first digit and the suffix must agree: 5 goes with SH and 1 with SZ, so 510050.SZ is
 * refused.
 */
const ETF_CODE = /^(?:5\d{5}\.SH|1\d{5}\.SZ)$/

/** Reads pasted text. A bare code gets the suffix of the exchange that its first digit implies. */
export function parseEtfCodes(text: string): { symbols: string[]; invalid: string[] } {
  const pieces = text
    .toUpperCase()
    .split(/[\s,，;；]+/)
    .filter(Boolean)
  // Duplicates are removed after the suffix is added, so 510050 and 510050.sh become one
  // 510050.SH.
  const codes = [...new Set(pieces.map((piece) => piece.replace(/^5\d{5}$/, '$&.SH').replace(/^1\d{5}$/, '$&.SZ')))]
  return { symbols: codes.filter((code) => ETF_CODE.test(code)), invalid: codes.filter((code) => !ETF_CODE.test(code)) }
}

/**
 * Items that carry no market are kept. A null nextOffset means that there is no further page to
 * ask for.
 */
export async function searchEtfs(query: string, offset: number, signal: AbortSignal) {
  const page = await domesticMarketApi.instruments('etf', query, offset, PAGE_SIZE, signal)
  return {
    items: page.items.filter(({ market }) => market == null || market === 'etf'),
    nextOffset: page.has_more ? (page.next_offset ?? null) : null,
  }
}

export async function lookUpEtfs(codes: readonly string[], signal: AbortSignal) {
  const found: MarketInstrument[] = []
  const missing: string[] = []
  // Twelve codes are looked up as 5, 5 and 2, each batch starting after the one before has been
  // answered.
  for (let start = 0; start < codes.length; start += LOOKUP_BATCH) {
    const batch = codes.slice(start, start + LOOKUP_BATCH)
    const pages = await Promise.all(batch.map((code) => searchEtfs(code, 0, signal)))
    signal.throwIfAborted()
    batch.forEach((code, index) => {
      // A search can also return other instruments, so the symbol has to match exactly.
      const item = pages[index].items.find(({ symbol }) => symbol === code)
      if (item) found.push(item)
      else missing.push(code)
    })
  }
  return { found, missing }
}
