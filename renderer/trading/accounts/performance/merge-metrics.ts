import type { PerformanceOverview, RealtimeMetrics } from '@/renderer/trading/api/performance/records'

/** Lays fresh figures over the overview, field by field. The curve and the unit rows stay as they are. */
export const withFreshMetrics = (overview: PerformanceOverview, fresh: RealtimeMetrics): PerformanceOverview => ({
  ...overview,
  ...fresh,
  metrics: { ...overview.metrics, ...fresh.metrics },
  equityCurve: overview.equityCurve,
  assetUnits: overview.assetUnits,
})

/** Also refreshes the unit rows, but never adds or removes one. */
export function withFreshUnits(overview: PerformanceOverview, fresh: RealtimeMetrics): PerformanceOverview {
  const freshUnits = new Map(
    fresh.assetUnits.filter((unit) => unit.assetUnitId).map((unit) => [unit.assetUnitId, unit]),
  )
  return {
    ...withFreshMetrics(overview, fresh),
    assetUnits: overview.assetUnits.map((unit) => ({ ...unit, ...freshUnits.get(unit.assetUnitId) })),
  }
}
