import type { UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AssetUnitDashboard } from '@/renderer/trading/api/live-trading/records'
import { LOT_TOLERANCE } from '@/renderer/trading/shared/sheets/formats'
import { sumOf } from '../overview/contributions'
import { positionKey } from './comparison-rules'

/** Changes with every trade, but not with the prices. */
export const lotsOf = (positions: readonly UnitPosition[]) =>
  positions
    .map((position) => `${positionKey(position)} ${position.quantity}`)
    .sort()
    .join()

/** Whether the figures count these positions, as far as the figures tell. */
export function hasSameLots({ positionDistribution }: AssetUnitDashboard, positions: readonly UnitPosition[]): boolean {
  const { totalQuantity } = positionDistribution
  return (
    totalQuantity === undefined ||
    Math.abs(totalQuantity - sumOf(positions, ({ quantity }) => quantity)) <= LOT_TOLERANCE
  )
}
