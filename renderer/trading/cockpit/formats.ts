import { upper } from '@/renderer/trading/shared/sheets/formats'
import { formatCliNumber, formatDateTimeText, formatSignedAmount, profitTone } from '@/renderer/ui/format'

/** A gain or loss: +1,234.50 and its colour. Revaluation leaves rounding dust, which must not colour a "0.00". */
export function profitFigure(value?: number) {
  const text = formatSignedAmount(value)
  return { text, tone: profitTone(text) }
}

/** Grouped, with at most four decimals. */
export const formatPrice = (value?: number) => formatCliNumber(value, 4)

export const formatLots = (value?: number) => (value === undefined ? '—' : `${formatPrice(value)} 手`)

export const formatMinute = (time?: string) => formatDateTimeText(time).slice(0, 16)

const SIDE_WORDS: Record<string, string> = { LONG: '多', BUY: '多', SHORT: '空', SELL: '空' }

export const sideWord = (direction?: string) => SIDE_WORDS[upper(direction)] ?? ''

export const isShort = ({ direction }: { direction?: string }) => upper(direction) === 'SHORT'
