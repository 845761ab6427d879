/*
 * Loads a stretch of a factor or strategy library page by page and returns the items with the
 * cursor to go on from. A null cursor in the result means that paging has ended, while a cursor
 * means that `pageCount` was reached first.
 */
import type { MarketCounts, ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { assetIdOf } from '@/renderer/research/results/records/readers'
import { assetApiFor } from './asset-api'

const PAGE_SIZE = 24

export const INVALIDATION_EVENTS = {
  factor: 'yune-factor-library-invalidated',
  strategy: 'yune-strategy-library-invalidated',
} as const

export interface PageRead {
  kind: ResearchAssetKind
  market: string
  query: string
  /** Null starts at the top. */
  cursor: string | null
  pageCount: number
  withCounts: boolean
}

/** Reads consecutive pages. A repeated cursor ends paging, so that a faulty list cannot loop. */
export async function readAssetPages(read: PageRead, signal: AbortSignal) {
  const { kind, market, query, pageCount, withCounts } = read
  const items: ResearchAsset[] = []
  const seen = new Set<string | null>()
  let { cursor } = read
  let counts: MarketCounts | null = null
  let pagesRead = 0
  // The body runs before the check because a null cursor is a valid start; even a `pageCount` of 0
  // reads one page.
  do {
    seen.add(cursor)
    // Counts are asked for with the first page only.
    const includeCounts = withCounts && pagesRead === 0
    const page = await assetApiFor(kind).listAssets({ market, query, cursor, limit: PAGE_SIZE, includeCounts })
    // The request does not receive the signal, so an abort takes effect once the page has arrived;
    // the call then rejects and its collected items are dropped.
    signal.throwIfAborted()
    items.push(...page.items.filter(assetIdOf))
    if (includeCounts) counts = page.counts ?? null
    cursor = page.next_cursor && !seen.has(page.next_cursor) ? page.next_cursor : null
    pagesRead++
  } while (cursor && pagesRead < pageCount)
  return { items, cursor, counts, pagesRead }
}

/** An asset keeps its first position and its last data. */
export const uniqueAssets = (assets: ResearchAsset[]): ResearchAsset[] => [
  ...new Map(assets.map((asset) => [assetIdOf(asset), asset])).values(),
]
