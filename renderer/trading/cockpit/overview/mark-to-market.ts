import type { UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type {
  AssetUnitDashboard,
  EquityCurvePoint,
  LiveTradingQuote,
} from '@/renderer/trading/api/live-trading/records'
import { parseLocalTime } from '@/renderer/trading/shared/line-chart/chart-geometry'
import { formatDateTime } from '@/renderer/ui/format'
import { upper } from '@/renderer/trading/shared/sheets/formats'
import { rebuildContributions, sumOf } from './contributions'

const symbolOf = ({ symbol = '' }: { symbol?: string }) => symbol.trim()

export const quotedSymbols = (positions: readonly UnitPosition[]) =>
  [...new Set(positions.map(symbolOf))].filter(Boolean)

/** The latest quote's time, but never before the figures' own: the shown time would jump back after each reload. */
export function revaluationTime(quotes: readonly LiveTradingQuote[], figuresTime = ''): string {
  const quoted = quotes.reduce((latest, { receivedAt }) => (receivedAt > latest ? receivedAt : latest), '')
  if (!quoted) return formatDateTime(new Date())
  return parseLocalTime(quoted) < parseLocalTime(figuresTime) ? figuresTime : quoted
}

const isLongOrShort = ({ direction }: UnitPosition) => direction === 'LONG' || direction === 'SHORT'

function revaluePosition(position: UnitPosition, price = 0): UnitPosition {
  if (!isLongOrShort(position)) return position
  const { averageOpenPrice = 0, quantity = 0, contractMultiplier = 0, currentPrice = 0, positionPnl = 0 } = position
  if (price <= 0 || averageOpenPrice <= 0 || quantity <= 0 || contractMultiplier <= 0) return position
  const gainSince = (from: number) => (position.direction === 'SHORT' ? from - price : price - from)
  const size = quantity * contractMultiplier
  return {
    ...position,
    currentPrice: price,
    priceChangeRate: gainSince(averageOpenPrice) / averageOpenPrice,
    // Only the backend knows which lots count from the settlement price, so today's profit moves by the price step.
    positionPnl: positionPnl + (currentPrice > 0 ? gainSince(currentPrice) * size : 0),
    floatingPnl: gainSince(averageOpenPrice) * size,
    marketValue: price * size,
  }
}

export function revaluePositions(positions: readonly UnitPosition[], quotes: readonly LiveTradingQuote[]) {
  const prices = new Map(quotes.map((quote) => [upper(quote.symbol), quote.last]))
  return positions.map((position) => revaluePosition(position, prices.get(upper(symbolOf(position)))))
}

const shareOf = (part: number, whole = 0) => (whole > 0 ? part / whole : 0)
const plus = (value: number | undefined, change: number) => (value === undefined ? undefined : value + change)

function exposureOf(positions: readonly UnitPosition[], equity: number) {
  const marketValueOf = (side: string) =>
    sumOf(positions, ({ direction, marketValue = 0 }) => (direction === side ? Math.abs(marketValue) : 0))
  const [long, short] = [marketValueOf('LONG'), marketValueOf('SHORT')]
  return {
    longMarketValue: long,
    shortMarketValue: short,
    grossExposure: long + short,
    netExposure: long - short,
    netExposureRatio: shareOf(Math.abs(long - short), equity),
    leverageRatio: shareOf(long + short, equity),
  }
}

/** Carries the change of today's position profit into the figures. `positions` must be all of the unit's. */
export function revalueDashboard(
  dashboard: AssetUnitDashboard,
  positions: readonly UnitPosition[],
  updatedAt: string,
  unitCapital?: number,
): AssetUnitDashboard {
  const { assetUnit, accountMetrics: before, performance } = dashboard
  const positionProfit = sumOf(positions, ({ positionPnl }) => positionPnl)
  const change = positionProfit - (before.positionProfit ?? 0)
  const equity = (before.equity ?? 0) + change
  const todayProfit = positionProfit + (before.closeProfitToday ?? 0)

  const returnChange = shareOf(change, assetUnit.performanceBaseEquity)
  const netAssetValue = plus(before.netAssetValue, shareOf(change, assetUnit.allocatedCapital ?? unitCapital))
  const navBefore =
    assetUnit.performanceNetAssetValue ??
    dashboard.performanceNetAssetValue ??
    before.performanceNetAssetValue ??
    before.netAssetValue
  const nav = plus(navBefore, returnChange) || netAssetValue

  const figures = {
    equity,
    todayProfit,
    positionProfit,
    availableCash: equity - (before.occupiedMargin ?? 0),
    netAssetValue,
    performanceNetAssetValue: nav,
    // A position of unknown direction belongs to neither side: the backend's own exposure stays.
    ...(positions.every(isLongOrShort) && exposureOf(positions, equity)),
  }
  return {
    ...dashboard,
    assetUnit: { ...assetUnit, ...figures, updatedAt },
    accountMetrics: { ...before, ...figures },
    performance: {
      ...performance,
      cumulativeProfit: plus(performance.cumulativeProfit, change),
      cumulativeReturn: plus(performance.cumulativeReturn, returnChange),
      todayProfit,
      latestNav: nav,
    },
    performanceNetAssetValue: nav,
    ...rebuildContributions(positions, dashboard, updatedAt),
    updatedAt,
  }
}

/** The backend's points, followed by one point with the dashboard's live figures. */
export function appendRealtimeCurvePoint(points: readonly EquityCurvePoint[], dashboard: AssetUnitDashboard) {
  const { equity = 0, occupiedMargin = 0 } = dashboard.accountMetrics
  const stored = points.filter(({ realtime }) => !realtime)
  const ratio = shareOf(occupiedMargin, equity)
  const last = stored.at(-1)
  // Before the opening, or for a quiet contract, the quotes are older than the last point; the axis must not run back.
  const isBehind = parseLocalTime(dashboard.updatedAt ?? '') < parseLocalTime(last?.snapshotTime ?? '')
  const live: EquityCurvePoint = {
    ...last,
    snapshotId: 'realtime',
    snapshotTime: isBehind ? last?.snapshotTime : dashboard.updatedAt,
    equity,
    nav: dashboard.performanceNetAssetValue,
    occupiedMargin,
    marginRatio: ratio,
    positionRatio: ratio,
    realtime: true,
  }
  return [...stored, live]
}

/** The deepest fall from a peak before it; zero or negative. */
export function drawdownOf(points: readonly EquityCurvePoint[]): number {
  let peak = 0
  let deepest = 0
  for (const { nav = 0 } of points) {
    if (nav <= 0) continue
    peak = Math.max(peak, nav)
    deepest = Math.min(deepest, nav / peak - 1)
  }
  return deepest
}

/** A curve covers one period only, so it can deepen the backend's drawdown but never lessen it. */
export function withDrawdown(dashboard: AssetUnitDashboard, ofCurves: number): AssetUnitDashboard {
  const { accountMetrics, performance } = dashboard
  // Beside figures that were not read, it would stand alone.
  if (accountMetrics.equity === undefined) return dashboard
  if (ofCurves >= Math.min(0, performance.maxDrawdown ?? 0)) return dashboard
  return { ...dashboard, performance: { ...performance, maxDrawdown: ofCurves } }
}
