import { isFiniteNumber } from '@/renderer/utils/values'
import type { Figure } from '@/renderer/trading/api/live-strategy/account-report-api'
import { shownSign, withoutZeroSign } from '@/renderer/utils/shown-figures'
import { formatDecimal, formatMoney, formatSignedMoney } from '@/renderer/ui/format'

// Unlike the other trading pages, this view shows "--" for a missing figure, and for a number sent as text.

export const MISSING = '--'

const shown = (value: Figure, write: (value: number) => string) => (isFiniteNumber(value) ? write(value) : MISSING)

export const formatFixed = (value: Figure, decimals = 2) => shown(value, (number) => formatDecimal(number, decimals))

export const formatAccountMoney = (value: Figure) => shown(value, formatMoney)

export const formatSignedAccountMoney = (value: Figure) => shown(value, formatSignedMoney)

export const formatGrouped = (value: Figure) => formatAccountMoney(value).replace('¥', '')

/** The backend sends both: up to 1 is a fraction, anything larger is a percentage already. */
export const formatMetricPercent = (value: Figure) =>
  shown(value, (number) => withoutZeroSign(`${(Math.abs(number) <= 1 ? number * 100 : number).toFixed(2)}%`))

export type ProfitTone = 'gain' | 'loss'

export function toneOf(shownText: string): ProfitTone | undefined {
  const sign = shownSign(shownText)
  if (sign === 0) return undefined
  return sign > 0 ? 'gain' : 'loss'
}
