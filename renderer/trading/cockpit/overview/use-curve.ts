import { computed, readonly, ref, shallowReadonly, shallowRef, watch } from 'vue'
import { isEnvelope } from '@/renderer/shell/envelope'
import { codeOf } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { AssetUnitDashboard, CurvePeriod, EquityCurvePoint } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { CLOSED_GAP_MS, isTradingSession } from '@/renderer/trading/shared/trading-session'
import { useLatest } from '@/renderer/utils/use-latest'
import { measureAge } from '@/renderer/utils/steady-now'
import type { Units } from '../units/use-units'
import { appendRealtimeCurvePoint, drawdownOf } from './mark-to-market'

const FIRST_PERIOD = '1D'
/** The least time between two background loads, and between two live points. */
const CURVE_GAP_MS = 60_000

export interface ShownCurve {
  /** The period of these points; another one may be loading. */
  period: CurvePeriod
  points: EquityCurvePoint[]
}

/** The selected unit's equity curve. */
export function useCurve({ selectedUnitId: unitId, selectedUnit }: Units) {
  const period = ref<CurvePeriod>(FIRST_PERIOD)
  const curve = shallowRef<ShownCurve>()
  const latest = useLatest()
  /** Undefined until the backend has responded. */
  const curveAge = shallowRef<() => number>()
  let livePointAge: (() => number) | undefined
  /** Of all the curves that were shown: the next one may lack the live point, or cover another period. */
  const drawdown = ref(0)

  function clear(): void {
    latest.abort()
    curve.value = undefined
    curveAge.value = undefined
  }
  watch(unitId, clear, { flush: 'sync' })

  function show(shown?: ShownCurve): void {
    curve.value = shown
    drawdown.value = Math.min(drawdown.value, drawdownOf(shown?.points ?? []))
  }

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
    show(points && { period: wanted, points })
    curveAge.value = measureAge()
    livePointAge = undefined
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

  const isGapOver = (age: number) => isTradingSession(new Date()) && age >= CURVE_GAP_MS

  /** Whether the background load should read the curve, too. */
  function isDue(): boolean {
    const age = curveAge.value?.() ?? Infinity
    // Between two sessions the backend begins a new trading day, whose curve is another one.
    return isGapOver(age) || age >= CLOSED_GAP_MS
  }

  /** After a command that may begin another curve. The old one stays on show until the next load, as it is. */
  function expire(): void {
    latest.abort()
    curveAge.value = undefined
  }

  // Automatic orders begin a new net asset value.
  function forgetDrawdown(): void {
    expire()
    drawdown.value = 0
  }
  watch([unitId, () => selectedUnit.value?.tradeMode], forgetDrawdown, { flush: 'sync' })

  /** Adds the live point when it is due. */
  function extend(dashboard: AssetUnitDashboard): void {
    if (!curve.value || !curveAge.value || !isGapOver(livePointAge?.() ?? Infinity)) return
    livePointAge = measureAge()
    show({ ...curve.value, points: appendRealtimeCurvePoint(curve.value.points, dashboard) })
  }

  return {
    period: readonly(period),
    curve: shallowReadonly(curve),
    drawdown: readonly(drawdown),
    isRead: computed(() => curveAge.value !== undefined),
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
