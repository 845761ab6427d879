import type { Chart, Coordinate, DataLoaderGetBarsParams, KLineData } from 'klinecharts'
import { onScopeDispose, ref, watch } from 'vue'
import { crosshairOf } from '@/renderer/research/foundation/charts/candle-chart'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { marketApiFor } from '../api/market-api'
import type { MarketBar } from '../api/records'
import { mergeBarsByTimestamp, sortedBars } from '../bars/bar-lists'
import { barsToPush } from './bar-changes'
import { toChartBar, type ChartInputs } from './chart-inputs'
import { useNextFrame } from './use-next-frame'

const HISTORY_PAGE_BARS = 400

export interface ChartBarEvents {
  onHistory(older: MarketBar[], hasMore: boolean, nextBefore?: number): void
  onHistoryError(error: unknown): void
  /** The chart's data was reset, or a bar was appended. */
  onRefill(): void
}

/** Returns a function that puts the bar at the right end of the view back where it is now, and the crosshair, too. */
function rememberView(chart: Chart): () => void {
  const bars = chart.getDataList()
  const index = Math.max(0, Math.min(bars.length, Math.floor(chart.getVisibleRange().to)) - 1)
  const xOf = (dataIndex: number) => (chart.convertToPixel({ dataIndex }) as Coordinate).x
  const { x: pointedX, y: pointedY, paneId } = crosshairOf(chart)
  const [x, timestamp, followsNewest] = [xOf(index), bars[index]?.timestamp, index === bars.length - 1]
  return () => {
    const next = chart.getDataList()
    const nextIndex = followsNewest ? next.length - 1 : next.findIndex((bar) => bar.timestamp === timestamp)
    if (nextIndex >= 0) chart.scrollByDistance(x - xOf(nextIndex))
    if (paneId) chart.executeAction('onCrosshairChange', { x: pointedX, y: pointedY, paneId })
  }
}

/** Feeds one chart with the page's bars and pages in older ones when the user reaches the left edge. */
export function useChartBars(chart: Chart, inputs: ChartInputs, events: ChartBarEvents) {
  const { market, instrument, period } = inputs
  const { t } = useI18n()
  const controller = new AbortController()
  const isLoadingHistory = ref(false)
  const historyError = ref('')
  let bars = sortedBars(inputs.bars)
  /** Once it has read a page, the chart follows its own cursor instead of the page's. */
  let paging: Pick<ChartInputs, 'hasMore' | 'nextBefore'> = inputs
  let isResetWaiting = false
  let pushBar: ((bar: KLineData) => void) | undefined

  const more = () => ({ forward: !!paging.hasMore && period !== 'intraday', backward: false })

  function reset(): void {
    // The page in flight was asked for the old data and must land there first.
    isResetWaiting = isLoadingHistory.value
    if (isResetWaiting) return
    const restoreView = rememberView(chart)
    chart.resetData()
    restoreView()
  }

  async function readOlderBars(cursor: number, firstShown: number): Promise<MarketBar[]> {
    const { signal } = controller
    const page = await marketApiFor(market).klines(
      market,
      instrument.symbol,
      period,
      HISTORY_PAGE_BARS,
      cursor,
      signal,
      inputs.endDate,
    )
    signal.throwIfAborted()
    const nextBefore = page.next_before ?? undefined
    if (page.has_more && !(nextBefore !== undefined && nextBefore < cursor)) {
      throw new Error(t('历史分页游标无效', '歷史分頁游標無效', 'Invalid history page cursor'))
    }
    const older = sortedBars(page.bars).filter((bar) => bar.timestamp < firstShown)
    bars = mergeBarsByTimestamp(older, bars)
    paging = { hasMore: !!page.has_more, nextBefore }
    events.onHistory(older, !!page.has_more, nextBefore)
    return older
  }

  async function loadHistory(cursor: number, { timestamp, callback }: DataLoaderGetBarsParams): Promise<void> {
    isLoadingHistory.value = true
    historyError.value = ''
    let older: MarketBar[] | undefined
    try {
      older = await readOlderBars(cursor, timestamp ?? Infinity)
    } catch (error) {
      if (controller.signal.aborted) return
      historyError.value = resolveErrorMessage(
        error,
        t('历史数据读取失败', '歷史資料讀取失敗', 'Could not load history'),
      )
      events.onHistoryError(error)
    }
    // The callback may ask for the next page at once. After a failure the chart asks no more until it is reset.
    isLoadingHistory.value = false
    callback(older?.map(toChartBar) ?? [], older ? more() : false)
    if (isResetWaiting) reset()
  }

  function getBars(request: DataLoaderGetBarsParams): void {
    const { nextBefore } = paging
    if (request.type === 'init') {
      request.callback(bars.map(toChartBar), more())
      events.onRefill()
    } else if (request.type === 'forward' && more().forward && nextBefore !== undefined && !isLoadingHistory.value) {
      void loadHistory(nextBefore, request)
    } else {
      request.callback([], more())
    }
  }

  function showLatestBars(): void {
    const shown = bars
    bars = sortedBars(inputs.bars)
    const changed = barsToPush(shown, bars)
    if (!changed) return reset()
    for (const bar of changed) pushBar?.(toChartBar(bar))
    // The last-price mark has moved among the axis labels, which the chart renews only for a new range or with an axis.
    // Renewing the price axis itself would undo the scale that the reader has dragged it to.
    chart.overrideXAxis({})
    if (bars.length > shown.length) events.onRefill()
  }

  // However many ticks arrive, the chart is updated once a frame.
  watch(() => inputs.bars, useNextFrame(showLatestBars))
  onScopeDispose(() => controller.abort())
  chart.setDataLoader({
    getBars,
    subscribeBar: ({ callback }) => (pushBar = callback),
    unsubscribeBar: () => (pushBar = undefined),
  })

  return { isLoadingHistory, historyError, retryHistory: reset }
}
