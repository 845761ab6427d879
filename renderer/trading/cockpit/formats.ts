import { upper } from '@/renderer/trading/shared/sheets/formats'
import { formatCliNumber, formatDateTimeText, formatSignedAmount, withProfitTone } from '@/renderer/ui/format'

/** A gain or loss: +1,234.50 and its colour. */
export const profitFigure = (value?: number) => withProfitTone(formatSignedAmount(value))

const cents = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2, roundingMode: 'trunc', useGrouping: false })

/** An amount's digits up to the cent, as a limit for what is typed: the rounded amount may exceed what there is. */
export const cutToCents = (amount: number) => Number(cents.format(`${amount}`))

/** Grouped, with at most four decimals. */
export const formatPrice = (value?: number) => formatCliNumber(value, 4)

export const formatLots = (value?: number) => (value === undefined ? '—' : `${formatPrice(value)} 手`)

export const formatMinute = (time?: string) => formatDateTimeText(time).slice(0, 16)

const SIDE_WORDS: Record<string, string> = { LONG: '多', BUY: '多', SHORT: '空', SELL: '空' }

export const sideWord = (direction?: string) => SIDE_WORDS[upper(direction)] ?? ''

/** The direction of a position in these words, or the backend's own: guessing would turn gains into losses. */
export function heldText({ direction }: { direction?: string }, long: string, short: string): string {
  if (direction === 'LONG') return long
  return direction === 'SHORT' ? short : direction || '—'
}

export const isShort = ({ direction }: { direction?: string }) => upper(direction) === 'SHORT'
