import { formatCliNumber } from '@/renderer/ui/format'

type Value = number | string | null | undefined

/** Quantities closer than this are equal. */
export const LOT_TOLERANCE = 1e-9

/** Lots and prices: 1,200 or 0.5. */
export const formatQuantity = (value: Value) => formatCliNumber(value, 4)

export const upper = (text?: string) => (text ?? '').toUpperCase()

/** Whether the texts, joined, contain the search text in any letter case. */
export const matchesSearch = (texts: readonly (string | undefined)[], search: string) =>
  texts.join(' ').toLowerCase().includes(search.trim().toLowerCase())

const BUYING = { text: '买', tone: 'rise' } as const
const SELLING = { text: '卖', tone: 'fall' } as const
const SIDES: Record<string, typeof BUYING | typeof SELLING | undefined> = {
  LONG: BUYING,
  BUY: BUYING,
  SHORT: SELLING,
  SELL: SELLING,
}
/** An unknown side is shown as it came. */
export const sideText = (side?: string) => SIDES[upper(side)]?.text ?? (side || '—')
export const sideTone = (side?: string) => SIDES[upper(side)]?.tone
