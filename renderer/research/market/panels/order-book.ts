/*
 * Turns a market quote into what an order book shows: the quote to display, a state for it, and
 * two lists of formatted rows. shownBook chooses between the live and the close quote, and its
 * result goes on to bookState, which recognises the close quote by identity, so a copy would not
 * match there. bookRows works independently of the state and puts a placeholder where a figure is
 * missing, so the number of rows stays fixed.
 */
import { isPositive, type Figure } from '../bars/bar-lists'
import { isFiniteNumber } from '@/renderer/utils/values'
import { BOOK_LEVELS, type BookLevel, type MarketQuote } from '../feeds/quote'
import { formatCompact, formatNumber, sharesPerLot } from '../formats'

export type BookUnit = 'size' | 'amount'

const MISSING = '--'
const STALE_BOOK_MS = 15_000

const STATE_LABELS: Record<string, string> = {
  live: '实时',
  close: '收盘',
  stale: '最近报价（非实时）',
  waiting: '等待行情',
  connecting: '等待行情',
}

export const bookStateLabel = (state: string): string => STATE_LABELS[state] ?? '暂无行情'

export const bookTime = (quote: MarketQuote): number => quote.bookTimestamp ?? quote.timestamp

/** The live quote, unless the close quote is newer. */
export const shownBook = (quote?: MarketQuote, closeQuote?: MarketQuote): MarketQuote | undefined =>
  quote && (!closeQuote || bookTime(quote) >= bookTime(closeQuote)) ? quote : closeQuote

/**
 * The order of the checks decides: without a quote the feed's own status passes through, and age
 * is tested before status, so a receiving feed with an old book is still stale. A book exactly
 * 15,000 ms old is not stale yet, and without `now` its age is not tested.
 */
export function bookState(
  shown: MarketQuote | undefined,
  feed: { closeQuote?: MarketQuote; status: string; stale?: boolean; now?: number },
): string {
  if (!shown) return feed.status
  if (shown === feed.closeQuote || shown.isClose) return 'close'
  if (feed.stale || (feed.now !== undefined && feed.now - bookTime(shown) > STALE_BOOK_MS)) return 'stale'
  if (feed.status === 'live' || feed.status === 'receiving') return 'live'
  return feed.status === 'close' ? 'close' : 'stale'
}

interface BookFormat {
  market: string
  unit: BookUnit
  multiplier: Figure
  baseline: Figure
}

/**
 * By amount, 500 at 10.525 with multiplier 10 gives 52,625. That needs a price and a positive
 * multiplier, while sizes need neither.
 */
function sizeText({ price, volume }: Partial<BookLevel>, { market, unit, multiplier }: BookFormat): string {
  if (!isFiniteNumber(volume)) return MISSING
  if (unit === 'size') return formatCompact(volume / sharesPerLot(market))
  return isFiniteNumber(price) && isPositive(multiplier) ? formatCompact(price * volume * multiplier) : MISSING
}

function priceTone(price: Figure, baseline: Figure): string | undefined {
  if (!isFiniteNumber(price) || !isFiniteNumber(baseline) || price === baseline) return undefined
  return price > baseline ? 'market-positive' : 'market-negative'
}

/** Asks from level 5 down and bids from level 1 on, all prices with the same number of decimals. */
export function bookRows(quote: MarketQuote | undefined, format: BookFormat) {
  const { asks = [], bids = [] } = quote ?? {}
  // The longest fraction on either side sets the decimals, held between 2 and 8: 10.525 makes 10.5
  // show as 10.500.
  const decimals = Math.min(
    8,
    Math.max(2, ...[...asks, ...bids].map(({ price }) => String(price).split('.')[1]?.length ?? 0)),
  )

  function row(label: string, level: Partial<BookLevel> = {}) {
    const { price } = level
    return {
      label,
      price: isFiniteNumber(price)
        ? formatNumber(price, { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
        : MISSING,
      tone: priceTone(price, format.baseline),
      size: sizeText(level, format),
    }
  }

  return [
    BOOK_LEVELS.map((level) => row(`卖${level}`, asks[level - 1])).reverse(),
    BOOK_LEVELS.map((level) => row(`买${level}`, bids[level - 1])),
  ]
}
