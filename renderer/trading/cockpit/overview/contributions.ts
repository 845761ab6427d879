/*
 * Builds a dashboard's profit ranking and holdings list anew from the unit's positions. Positions
 * are merged into one mutable item per contract, seeded with the realised profit that the
 * dashboard's earlier items carry; contracts that are no longer held but realised something today
 * are added afterwards. Both results share the same item objects, so the ratios written for the
 * holdings show in the profit lists, too. The dashboard passed in is only read.
 */
import type { UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AssetUnitDashboard, Contract, ContributionItem } from '@/renderer/trading/api/live-trading/records'
import { upper, LOT_TOLERANCE } from '@/renderer/trading/shared/sheets/formats'

export const sumOf = <Item>(items: readonly Item[], valueOf: (item: Item) => number | undefined) =>
  items.reduce((sum, item) => sum + (valueOf(item) ?? 0), 0)

/**
 * The separator keeps symbol and exchange from running together. A missing exchange counts as
 * empty, so such an item does not match a position that names one.
 */
const contractKey = ({ symbol, exchange }: Contract) => upper(`${symbol ?? ''}|${exchange ?? ''}`)

const emptyItem = ({ symbol, exchange, varietyName }: Contract, realizedPnlToday = 0) =>
  ({
    symbol,
    exchange,
    varietyName,
    direction: 'MIXED',
    directionText: '多空',
    longQuantity: 0,
    shortQuantity: 0,
    quantity: 0,
    marketValue: 0,
    floatingPnl: 0,
    realizedPnlToday,
    profitContribution: realizedPnlToday,
    quantityRatio: 0,
    marketValueRatio: 0,
  }) satisfies ContributionItem

/**
 * Changes the item in place. The profit is set from its two parts instead of being added to, so a
 * second position of the contract does not count the realised part twice: 7 realised and 80
 * floating give 87.
 */
function addPosition(item: ReturnType<typeof emptyItem>, position: UnitPosition): void {
  if (position.direction === 'LONG') item.longQuantity += position.quantity ?? 0
  if (position.direction === 'SHORT') item.shortQuantity += position.quantity ?? 0
  item.quantity += position.quantity ?? 0
  item.marketValue += Math.abs(position.marketValue ?? 0)
  item.floatingPnl += position.positionPnl ?? 0
  item.profitContribution = item.realizedPnlToday + item.floatingPnl
  Object.assign(item, heldSide(item))
}

/**
 * A position of neither direction adds to the quantity alone, so neither side equals the total any
 * more: 2 long lots beside 2 of another direction are MIXED.
 */
function heldSide({ longQuantity, shortQuantity, quantity }: ReturnType<typeof emptyItem>) {
  if (quantity > 0 && longQuantity === quantity) return { direction: 'LONG', directionText: '多' }
  if (quantity > 0 && shortQuantity === quantity) return { direction: 'SHORT', directionText: '空' }
  return { direction: 'MIXED', directionText: '多空' }
}

/** Today's profit and the holdings by contract. Realised profit is only known from the dashboard's own items. */
export function rebuildContributions(
  positions: readonly UnitPosition[],
  { profitContributions, positionDistribution }: AssetUnitDashboard,
  updatedAt: string,
): Pick<AssetUnitDashboard, 'profitContributions' | 'positionDistribution'> {
  const known = new Map<string, ContributionItem>()
  const { positiveItems: gains, negativeItems: losses } = profitContributions
  for (const item of [...gains, ...losses, ...positionDistribution.items]) {
    const key = contractKey(item)
    // The first item of a contract wins, so the profit lists go before the distribution.
    if (!known.has(key)) known.set(key, item)
  }

  const byContract = new Map<string, ReturnType<typeof emptyItem>>()
  for (const position of positions) {
    const key = contractKey(position)
    const item = byContract.get(key) ?? emptyItem(position, known.get(key)?.realizedPnlToday)
    addPosition(item, position)
    byContract.set(key, item)
  }
  for (const [key, item] of known) {
    // Held contracts already carry their realised profit; a closed one is kept only if it has a
    // gain or loss to show.
    if (byContract.has(key) || Math.abs(item.realizedPnlToday ?? 0) <= LOT_TOLERANCE) continue
    byContract.set(key, emptyItem(item, item.realizedPnlToday))
  }

  const all = [...byContract.values()]
  const items = all.filter(({ quantity }) => quantity > LOT_TOLERANCE).sort((a, b) => b.quantity - a.quantity)
  const totalQuantity = sumOf(items, ({ quantity }) => quantity)
  const totalMarketValue = sumOf(items, ({ marketValue }) => marketValue)
  for (const item of items) {
    // The divisor cannot be zero here, as each listed item exceeds the tolerance. Market values
    // may all be missing, hence the check below.
    item.quantityRatio = item.quantity / totalQuantity
    item.marketValueRatio = totalMarketValue ? item.marketValue / totalMarketValue : 0
  }
  // The sign turns both the filter and the order round: with -1, a loss of 50 comes before one of
  // 20.
  const largestFirst = (sign: 1 | -1) =>
    all
      .filter(({ profitContribution }) => sign * profitContribution > LOT_TOLERANCE)
      .sort((a, b) => sign * (b.profitContribution - a.profitContribution))
  const [positiveItems, negativeItems] = [largestFirst(1), largestFirst(-1)]

  return {
    profitContributions: {
      ...profitContributions,
      positiveItems,
      negativeItems,
      positiveCount: positiveItems.length,
      negativeCount: negativeItems.length,
      updatedAt,
    },
    positionDistribution: {
      ...positionDistribution,
      items,
      symbolCount: items.length,
      totalQuantity,
      totalMarketValue,
      updatedAt,
    },
  }
}
