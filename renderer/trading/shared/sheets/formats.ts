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
