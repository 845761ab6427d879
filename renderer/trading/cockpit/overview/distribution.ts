/*
 * Turns contribution items into what the distribution ring shows: keys, names, colours, slices and
 * the tooltip's text and place. One weight per item decides both the slice lengths and whether two
 * lists count as the same holdings, so a change that leaves symbols and weights alone needs no new
 * ring.
 */
import type { ContributionItem } from '@/renderer/trading/api/live-trading/records'
import { formatPercent } from '@/renderer/ui/format'
import { formatLots, profitFigure } from '../formats'
import { sumOf } from './contributions'

const RING_COLOURS = 8

export const itemKey = (item: ContributionItem, index: number) => item.symbol || item.varietyName || String(index)

/** The variety, or the contract when another one of that variety is listed, too. */
export function itemName(item: ContributionItem, items: readonly ContributionItem[]): string {
  const { symbol, varietyName } = item
  const isShared = items.some((other) => other.symbol !== symbol && other.varietyName === varietyName)
  return (isShared && symbol) || varietyName || symbol || '—'
}

/**
 * Colours repeat after the eighth item: index 8 gets --ring-1 again.
 */
export const itemColour = (index: number) => `var(--ring-${(index % RING_COLOURS) + 1})`

/** Lengths are shares of a circumference of 100. */
export interface RingSlice {
  key: string
  label: string
  start: number
  length: number
}

/**
 * The ratio goes first, and the lots stand in only when it is missing. A negative ratio weighs
 * nothing, as a slice cannot have a negative length.
 */
const weightOf = ({ quantityRatio, quantity = 0 }: ContributionItem) => Math.max(0, quantityRatio ?? Math.abs(quantity))

export function ringSlices(items: readonly ContributionItem[]): RingSlice[] {
  // Without any weight the divisor is 1, so the lengths are 0 instead of NaN.
  const total = sumOf(items, weightOf) || 1
  let end = 0
  return items.map((item, index) => {
    // Each slice starts where the one before it ended: weights of 0.75 and 0.25 give 0 to 75 and
    // 75 to 100.
    const [start, length] = [end, (weightOf(item) / total) * 100]
    end += length
    return {
      key: itemKey(item, index),
      label: `${itemName(item, items)}，占比 ${formatPercent(item.quantityRatio)}`,
      start,
      length,
    }
  })
}

/** Quotes change the profits every second, but the ring only with a trade. */
export const sameHoldings = (one: readonly ContributionItem[], other: readonly ContributionItem[]) =>
  one.length === other.length &&
  one.every((item, index) => item.symbol === other[index].symbol && weightOf(item) === weightOf(other[index]))

export function ringTooltipText(item: ContributionItem): string {
  const { symbol = '', varietyName, quantity, quantityRatio, profitContribution } = item
  const figures = `持仓 ${formatLots(quantity)}，占比 ${formatPercent(quantityRatio)}`
  return `${symbol} ${varietyName || '期货合约'}：${figures}，收益 ${profitFigure(profitContribution).text}`
}

/**
 * Keeps the tooltip inside the window: at x = 1000 in a window 1280 wide, left is 850. The outer
 * maximum wins in a very small window, so the place is never less than 8 from the left or top.
 */
export const ringTooltipPlace = (x: number, y: number, view: { innerWidth: number; innerHeight: number }) => ({
  left: `${Math.max(8, Math.min(x, view.innerWidth - 430))}px`,
  top: `${Math.max(8, Math.min(y, view.innerHeight - 54))}px`,
})
