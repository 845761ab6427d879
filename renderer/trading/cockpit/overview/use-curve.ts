import { computed, readonly, ref, shallowReadonly, shallowRef, watch } from 'vue'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { AssetUnitDashboard, CurvePeriod, EquityCurvePoint } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { CLOSED_GAP_MS, isTradingSession } from '@/renderer/trading/shared/trading-session'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'
import { useLatest } from '@/renderer/utils/use-latest'
import type { ReadState } from '@/renderer/utils/use-list-state'
import { measureAge } from '@/renderer/utils/steady-now'
import { RELOAD_MS } from '../poll-times'
import type { Units } from '../units/use-units'
import { appendRealtimeCurvePoint, drawdownOf } from './mark-to-market'

const FIRST_PERIOD = '1D'
const LOAD_FAILED = '加载周期曲线失败'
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
  const freshness = useFreshness('权益曲线', RELOAD_MS)
  const failure = ref('')
  /** Undefined until the backend has responded. */
  let curveAge: (() => number) | undefined
  let livePointAge: (() => number) | undefined
  /** Of all the curves that were shown: the next one may lack the live point, or cover another period. */
  const drawdown = ref(0)

  function clear(): void {
    latest.abort()
    freshness.clear()
    curve.value = undefined
    failure.value = ''
    curveAge = undefined
  }
  watch(unitId, clear, { flush: 'sync' })

  function show(shown: ShownCurve): void {
    curve.value = shown
    drawdown.value = Math.min(drawdown.value, drawdownOf(shown.points))
  }

  /** Rejects when it failed. */
  async function reloadCurve(silent = false): Promise<void> {
    const id = unitId.value
    const wanted = period.value
    if (id === null) return
    const read = async (signal: AbortSignal) => {
      const options = { signal, ...(silent && POLL_LIMIT) }
      return assertEnvelopeOk(await liveTradingApi.getEquityCurve(id, { period: wanted }, options), LOAD_FAILED).data!
    }
    if (!silent) failure.value = ''
    try {
      const response = await freshness.track(silent ? latest.refresh(read) : latest(read))
      if (!response) return
      failure.value = ''
      show({ period: wanted, points: response.points })
      curveAge = measureAge()
      livePointAge = undefined
    } catch (error) {
      failure.value = describeRequestError(error, LOAD_FAILED)
      // The old points must not stand under the new period's name. In their place it says why.
      if (curve.value?.period !== period.value) {
        curve.value = undefined
        freshness.clear()
      }
      throw error
    }
  }

  async function readAgain(): Promise<void> {
    await reloadCurve().catch((error: unknown) => reportFailure(error, LOAD_FAILED))
  }

  async function changeCurvePeriod(wanted: CurvePeriod): Promise<void> {
    if (wanted === period.value) return
    period.value = wanted
    await readAgain()
  }

  const isGapOver = (age: number) => isTradingSession(new Date()) && age >= CURVE_GAP_MS

  /** Whether it should be read in the background. */
  function isDue(): boolean {
    if (failure.value || freshness.isSilent()) return true
    const age = curveAge?.() ?? Infinity
    // Between two sessions the backend begins a new trading day, whose curve is another one.
    return isGapOver(age) || age >= CLOSED_GAP_MS
  }

  /** Its failure shows in place of the curve, or as the page's warning. */
  async function poll(): Promise<void> {
    if (isDue()) await reloadCurve(true).catch(() => undefined)
  }

  /** After a command that may begin another curve. The old one stays on show until the next load, as it is. */
  function expire(): void {
    latest.abort()
    curveAge = undefined
  }

  // Automatic orders begin a new net asset value.
  function forgetDrawdown(): void {
    expire()
    drawdown.value = 0
  }
  watch(
    [unitId, () => selectedUnit.value?.tradeMode],
    ([id, mode], [earlierId, earlierMode]) => {
      // A mode that was not known before is no other one.
      if (id !== earlierId || (mode && earlierMode)) forgetDrawdown()
    },
    { flush: 'sync' },
  )

  /** Adds the live point when it is due. */
  function extend(dashboard: AssetUnitDashboard): void {
    if (!curve.value || !curveAge || !isGapOver(livePointAge?.() ?? Infinity)) return
    livePointAge = measureAge()
    show({ ...curve.value, points: appendRealtimeCurvePoint(curve.value.points, dashboard) })
  }

  return {
    period: readonly(period),
    curve: shallowReadonly(curve),
    drawdown: readonly(drawdown),
    freshness,
    /** Of the first points; undefined once they have been read. */
    reads: computed((): ReadState | undefined =>
      curve.value ? undefined : { loading: !failure.value, failure: failure.value, retry: readAgain },
    ),
    poll,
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
