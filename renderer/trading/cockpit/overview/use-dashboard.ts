import { shallowRef, watch } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { AssetUnitDashboard } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { useLatest } from '@/renderer/utils/use-latest'
import type { Positions } from '../positions/use-positions'
import type { Units } from '../units/use-units'
import { quotedSymbols, revaluationTime, revalueDashboard, revaluePositions } from './mark-to-market'
import type { Curve } from './use-curve'

const LOAD_FAILED = '加载实盘驾驶舱失败'

/** The selected unit's figures: loaded from the backend, and marked to market in between. */
export function useDashboard(units: Units, positions: Positions, curve: Curve) {
  const { selectedUnitId } = units
  const dashboard = shallowRef<AssetUnitDashboard>()
  const loads = useLatest()
  const quoteReads = useLatest()

  watch(
    selectedUnitId,
    () => {
      loads.abort()
      quoteReads.abort()
      dashboard.value = undefined
    },
    { flush: 'sync' },
  )

  /** Resolves to false when the response was stale. */
  async function readFigures(id: number, silent: boolean): Promise<boolean> {
    const response = await loads.refresh(async (signal) =>
      assertEnvelopeOk(await liveTradingApi.getDashboard(id, { signal, ...(silent && POLL_LIMIT) }), LOAD_FAILED),
    )
    if (!response) return false
    dashboard.value = response.data
    // The new figures may count a trade that the listed positions do not show yet.
    positions.isComplete.value = false
    return true
  }

  /** Resolves to false when it failed. */
  async function loadDashboard(silent = false): Promise<boolean> {
    const id = selectedUnitId.value
    if (id === null) return true
    const figuresThenPositions = async () => {
      if (await readFigures(id, silent)) await positions.loadPositions(true, silent ? false : undefined)
    }
    try {
      await Promise.all([figuresThenPositions(), (!silent || curve.isDue()) && curve.reloadCurve(silent)])
      return true
    } catch (error) {
      if (!silent) reportFailure(error, LOAD_FAILED)
      return false
    }
  }

  async function applyRealtimeQuotes(): Promise<void> {
    const id = selectedUnitId.value
    const symbols = quotedSymbols(positions.rows.value)
    if (id === null || !symbols.length) return
    const response = await quoteReads
      .refresh(async (signal) =>
        assertEnvelopeOk(await liveTradingApi.getQuotes(symbols, { signal, ...POLL_LIMIT }), ''),
      )
      // The next tick tries again.
      .catch(() => undefined)
    if (!response?.data) return
    const rows = (positions.rows.value = revaluePositions(positions.rows.value, response.data))
    // A filtered list summed against the whole unit would falsify its equity.
    if (!dashboard.value || !positions.isComplete.value) return
    // So would a figure that was not read, taken as 0.
    if (dashboard.value.accountMetrics.equity === undefined) return
    if (rows.some(({ positionPnl }) => positionPnl === undefined)) return

    const updatedAt = revaluationTime(response.data, dashboard.value.updatedAt)
    const capital = units.selectedUnit.value?.allocatedCapital
    dashboard.value = curve.extend(revalueDashboard(dashboard.value, rows, updatedAt, capital))
    const { equity, todayProfit, positionProfit } = dashboard.value.accountMetrics
    units.updateUnit(id, { equity, todayProfit, positionProfit, updatedAt })
  }

  return { dashboard, loadDashboard, applyRealtimeQuotes }
}
