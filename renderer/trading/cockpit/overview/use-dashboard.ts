import { computed, shallowRef, watch } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { UnitPosition } from '@/renderer/trading/api/live-trading/activity-records'
import type { AssetUnitDashboard, LiveTradingQuote, UnitTradeMode } from '@/renderer/trading/api/live-trading/records'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { useFreshness } from '@/renderer/trading/shared/use-freshness'
import { useLatest } from '@/renderer/utils/use-latest'
import { hasSameLots, lotsOf } from '../positions/lots'
import type { Positions } from '../positions/use-positions'
import { REFRESH_MS, RELOAD_MS } from '../poll-times'
import type { Units } from '../units/use-units'
import { quotedSymbols, revaluationTime, revalueDashboard, revaluePositions, withDrawdown } from './mark-to-market'
import type { Curve } from './use-curve'

const LOAD_FAILED = '加载实盘驾驶舱失败'

/** The unit at one moment. */
interface Snapshot {
  figures: AssetUnitDashboard
  /** When the figures were requested, if known by then: automatic orders begin a new net asset value. */
  tradeMode?: UnitTradeMode
  /** The positions that the figures count, once they have been read. No other list may revalue the figures. */
  countedPositions?: readonly UnitPosition[]
}

/** The selected unit's figures: loaded from the backend, and marked to market in between. */
export function useDashboard(units: Units, positions: Positions, curve: Curve) {
  const { selectedUnitId } = units
  const snapshot = shallowRef<Snapshot>()
  const loads = useLatest()
  const quoteReads = useLatest()
  const figuresFreshness = useFreshness('单元指标', RELOAD_MS)
  const quotesFreshness = useFreshness('行情', REFRESH_MS)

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

  /** Resolves to nothing when the read is stale. */
  function readFigures(id: number, silent: boolean): Promise<AssetUnitDashboard | undefined> {
    const read = async (signal: AbortSignal) => {
      const response = await liveTradingApi.getDashboard(id, { signal, ...(silent && POLL_LIMIT) })
      return assertEnvelopeOk(response, LOAD_FAILED).data!
    }
    return figuresFreshness.track(loads.refresh(read))
  }

  async function showFigures(id: number, silent: boolean): Promise<Snapshot | undefined> {
    const tradeMode = units.selectedUnit.value?.tradeMode
    const figures = await readFigures(id, silent)
    if (figures) snapshot.value = { figures, tradeMode }
    return figures && snapshot.value
  }

  async function readSnapshot(id: number, silent: boolean, attempts = 3): Promise<void> {
    // Neither waits for the other, which may hang or fail.
    const [own, countedPositions] = await Promise.all([showFigures(id, silent), positions.loadPositions(true, false)])
    // Newer figures may have come meanwhile.
    if (!own || !countedPositions || snapshot.value !== own) return
    if (hasSameLots(own.figures, countedPositions)) {
      snapshot.value = { ...own, countedPositions }
      return
    }
    // A trade came between the two reads.
    if (attempts > 1) await readSnapshot(id, silent, attempts - 1)
  }

  /** Resolves to false when it failed. */
  async function loadDashboard(silent = false): Promise<boolean> {
    const id = selectedUnitId.value
    if (id === null) return true
    try {
      const reads = [readSnapshot(id, silent)]
      if (!silent) reads.push(curve.reloadCurve())
      await Promise.all(reads)
      return true
    } catch (error) {
      if (!silent) reportFailure(error, LOAD_FAILED)
      return false
    }
  }

  // A trade shows in the positions first. Until the figures count it, they keep to the positions from before it.
  const heldLots = computed(() => positions.all.value && lotsOf(positions.all.value))
  watch(heldLots, (held) => {
    const counted = snapshot.value?.countedPositions
    if (held !== undefined && counted && held !== lotsOf(counted)) void loadDashboard(true)
  })

  /** Resolves to nothing when the read is stale or has failed; the next tick tries again. */
  async function readQuotes(symbols: string[]) {
    const read = async (signal: AbortSignal) =>
      assertEnvelopeOk(await liveTradingApi.getQuotes(symbols, { signal, ...POLL_LIMIT }), '')
    const response = await quotesFreshness.track(quoteReads.refresh(read)).catch(() => undefined)
    return response?.data
  }

  /** Marks the figures to market, by the positions that they count. */
  function revalueFigures(quotes: LiveTradingQuote[]): void {
    if (!snapshot.value?.countedPositions) return
    const { figures, tradeMode } = snapshot.value
    const countedPositions = revaluePositions(snapshot.value.countedPositions, quotes)
    // A figure that was not read, taken as 0, would falsify the unit's equity.
    const { equity, positionProfit } = figures.accountMetrics
    if (equity === undefined || positionProfit === undefined) return
    if (countedPositions.some(({ positionPnl }) => positionPnl === undefined)) return
    const updatedAt = revaluationTime(quotes, figures.updatedAt)
    const unit = units.selectedUnit.value
    const revalued = revalueDashboard(figures, countedPositions, updatedAt, unit?.allocatedCapital)
    snapshot.value = { figures: revalued, tradeMode, countedPositions }
    if (!tradeMode || tradeMode === unit?.tradeMode) curve.extend(revalued)
  }

  async function applyRealtimeQuotes(): Promise<void> {
    const countedPositions = snapshot.value?.countedPositions ?? []
    const symbols = quotedSymbols([...positions.rows.value, ...countedPositions])
    if (!symbols.length) return quotesFreshness.clear()
    const quotes = await readQuotes(symbols)
    if (!quotes) return
    positions.revalue(quotes)
    revalueFigures(quotes)
  }

  return {
    dashboard: computed(() => snapshot.value && withDrawdown(snapshot.value.figures, curve.drawdown.value)),
    freshness: [figuresFreshness, positions.freshness, quotesFreshness],
    loadDashboard,
    applyRealtimeQuotes,
  }
}
