import { computed, shallowRef, watch } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AssetUnitDashboard } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'
import { useLatest } from '@/renderer/utils/use-latest'
import { hasSameLots, lotsOf } from '../positions/lots'
import type { Positions } from '../positions/use-positions'
import type { Units } from '../units/use-units'
import { quotedSymbols, revaluationTime, revalueDashboard, revaluePositions } from './mark-to-market'
import type { Curve } from './use-curve'

const LOAD_FAILED = '加载实盘驾驶舱失败'

/** The unit at one moment. */
interface Snapshot {
  figures: AssetUnitDashboard
  /** The positions that the figures count, once they have been read. No other list may revalue the figures. */
  countedPositions?: readonly UnitPosition[]
}

/** The selected unit's figures: loaded from the backend, and marked to market in between. */
export function useDashboard(units: Units, positions: Positions, curve: Curve) {
  const { selectedUnitId } = units
  const snapshot = shallowRef<Snapshot>()
  const loads = useLatest()
  const quoteReads = useLatest()
  const figuresFreshness = useFreshness()
  const quotesFreshness = useFreshness()

  watch(
    selectedUnitId,
    () => {
      loads.abort()
      quoteReads.abort()
      figuresFreshness.clear()
      quotesFreshness.clear()
      snapshot.value = undefined
    },
    { flush: 'sync' },
  )

  async function readSnapshot(id: number, silent: boolean, attempts = 3): Promise<void> {
    const response = await figuresFreshness.track(
      loads.refresh(async (signal) =>
        assertEnvelopeOk(await liveTradingApi.getDashboard(id, { signal, ...(silent && POLL_LIMIT) }), LOAD_FAILED),
      ),
    )
    if (!response) return
    const figures = response.data!
    const own: Snapshot = { figures }
    snapshot.value = own
    const countedPositions = await positions.loadAllPositions(false)
    // Newer figures may have come meanwhile.
    if (!countedPositions || snapshot.value !== own) return
    if (hasSameLots(figures, countedPositions)) snapshot.value = { figures, countedPositions }
    // A trade came between the two reads.
    else if (attempts > 1) await readSnapshot(id, silent, attempts - 1)
  }

  /** Resolves to false when it failed. */
  async function loadDashboard(silent = false): Promise<boolean> {
    const id = selectedUnitId.value
    if (id === null) return true
    try {
      await Promise.all([readSnapshot(id, silent), (!silent || curve.isDue()) && curve.reloadCurve(silent)])
      return true
    } catch (error) {
      if (!silent) reportFailure(error, LOAD_FAILED)
      return false
    }
  }

  // A trade shows in the positions first. Until the figures count it, they keep to the positions from before it.
  watch(positions.all, (read) => {
    const counted = snapshot.value?.countedPositions
    if (read && counted && lotsOf(read) !== lotsOf(counted)) void loadDashboard(true)
  })

  async function applyRealtimeQuotes(): Promise<void> {
    const symbols = quotedSymbols([...positions.rows.value, ...(snapshot.value?.countedPositions ?? [])])
    if (!symbols.length) return quotesFreshness.clear()
    const response = await quotesFreshness
      .track(
        quoteReads.refresh(async (signal) =>
          assertEnvelopeOk(await liveTradingApi.getQuotes(symbols, { signal, ...POLL_LIMIT }), ''),
        ),
      )
      // The next tick tries again.
      .catch(() => undefined)
    if (!response?.data) return
    positions.revalue(response.data)

    if (!snapshot.value?.countedPositions) return
    const { figures } = snapshot.value
    const countedPositions = revaluePositions(snapshot.value.countedPositions, response.data)
    // A figure that was not read, taken as 0, would falsify the unit's equity.
    if (figures.accountMetrics.equity === undefined) return
    if (countedPositions.some(({ positionPnl }) => positionPnl === undefined)) return
    const updatedAt = revaluationTime(response.data, figures.updatedAt)
    const capital = units.selectedUnit.value?.allocatedCapital
    const revalued = revalueDashboard(figures, countedPositions, updatedAt, capital)
    snapshot.value = { figures: curve.extend(revalued), countedPositions }
  }

  return {
    dashboard: computed(() => snapshot.value?.figures),
    warning: computed(() => figuresFreshness.warning.value || quotesFreshness.warning.value),
    loadDashboard,
    applyRealtimeQuotes,
  }
}
