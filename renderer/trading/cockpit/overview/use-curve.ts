import { computed, readonly, ref, shallowReadonly, shallowRef, watch, type Ref } from 'vue'
import { isEnvelope } from '@/renderer/shell/envelope'
import { codeOf } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { AssetUnitDashboard, CurvePeriod, EquityCurvePoint } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { CLOSED_GAP_MS, isTradingSession } from '@/renderer/trading/shared/trading-session'
import { useLatest } from '@/renderer/utils/use-latest'
import { steadyNow } from '@/renderer/utils/steady-now'
import { appendRealtimeCurvePoint, updateMaxDrawdown } from './mark-to-market'

const FIRST_PERIOD = '1D'
/** The least time between two background loads, and between two live points. */
const CURVE_GAP_MS = 60_000

export interface ShownCurve {
  /** The period of these points; another one may be loading. */
  period: CurvePeriod
  points: EquityCurvePoint[]
}

/** The selected unit's equity curve. */
export function useCurve(unitId: Readonly<Ref<number | null>>) {
  const period = ref<CurvePeriod>(FIRST_PERIOD)
  const curve = shallowRef<ShownCurve>()
  const latest = useLatest()
  /** 0 until the backend has responded. */
  const loadedAt = ref(0)
  let livePointAt = 0

  function clear(): void {
    latest.abort()
    curve.value = undefined
    loadedAt.value = 0
  }
  watch(unitId, clear, { flush: 'sync' })

  /** A refusal leaves no curve; a failed request rejects. */
  async function reloadCurve(silent = false): Promise<void> {
    const id = unitId.value
    const wanted = period.value
    if (id === null) return
    const read = (signal: AbortSignal) =>
      liveTradingApi.getEquityCurve(id, { period: wanted }, { signal, ...(silent && POLL_LIMIT) })
    const response = silent ? await latest.refresh(read) : await latest(read)
    if (response === undefined) return
    const points = isEnvelope(response) && codeOf(response) === 0 ? response.data?.points : undefined
    curve.value = points && { period: wanted, points }
    loadedAt.value = steadyNow()
    livePointAt = 0
  }

  async function changeCurvePeriod(wanted: CurvePeriod): Promise<void> {
    if (wanted === period.value) return
    period.value = wanted
    try {
      await reloadCurve()
    } catch (error) {
      // The old points must not stand under the new period's name.
      clear()
      reportFailure(error, '加载周期曲线失败')
    }
  }

  function isDueSince(time: number): boolean {
    return isTradingSession(new Date()) && steadyNow() - time >= CURVE_GAP_MS
  }

  /** Whether the background load should read the curve, too. */
  function isDue(): boolean {
    if (!loadedAt.value || isDueSince(loadedAt.value)) return true
    // Between two sessions the backend begins a new trading day, whose curve is another one.
    return steadyNow() - loadedAt.value >= CLOSED_GAP_MS
  }

  /** After a command that may begin another curve. The old one stays on show until the next load, as it is. */
  function expire(): void {
    latest.abort()
    loadedAt.value = 0
  }

  /** Adds the live point when it is due, and returns the dashboard with the drawdown that follows from it. */
  function extend(dashboard: AssetUnitDashboard): AssetUnitDashboard {
    if (!curve.value || !loadedAt.value || !isDueSince(livePointAt)) return dashboard
    livePointAt = steadyNow()
    const points = appendRealtimeCurvePoint(curve.value.points, dashboard)
    curve.value = { ...curve.value, points }
    return updateMaxDrawdown(dashboard, points)
  }

  return {
    period: readonly(period),
    curve: shallowReadonly(curve),
    isRead: computed(() => loadedAt.value > 0),
    isDue,
    expire,
    reloadCurve,
    changeCurvePeriod,
    /** For another unit, whose curve is still to be loaded. */
    resetPeriod(): void {
      period.value = FIRST_PERIOD
    },
    extend,
  }
}

export type Curve = ReturnType<typeof useCurve>
