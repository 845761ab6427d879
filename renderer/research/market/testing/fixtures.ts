import type { MarketBar } from '../api/records'
import type { MarketQuote } from '../feeds/quote'

/** A time in UTC+8, which is also Hong Kong's. Without a date it is Monday, 6 May 2024. */
export const at = (time: string, date = '2024-05-06'): number => Date.parse(`${date}T${time}+08:00`)

export const bar = (timestamp: number, close: number, fields: Partial<MarketBar> = {}): MarketBar => ({
  timestamp,
  open: close,
  high: close,
  low: close,
  close,
  ...fields,
})

export const quote = (timestamp: number, price: number | null, fields: Partial<MarketQuote> = {}): MarketQuote => ({
  timestamp,
  price,
  asks: [],
  bids: [],
  ...fields,
})

/** Ascending bars with an irregular but repeatable price, the last one at `end`. */
export const wavyBars = (count: number, end: number, step: number): MarketBar[] =>
  Array.from({ length: count }, (_, index) => {
    const age = count - 1 - index
    const close = 50 + 5 * Math.sin(age / 17) + Math.sin(age * 1.7)
    const volume = 1000 + ((age * 37) % 900)
    return {
      timestamp: end - age * step,
      open: close - Math.cos(age),
      high: close + 1.5,
      low: close - 1.5,
      close,
      volume,
      turnover: volume * close,
    }
  })
