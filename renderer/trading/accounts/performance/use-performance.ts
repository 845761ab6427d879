import { useEventListener } from '@vueuse/core'
import { reactive, ref, watch, type Ref } from 'vue'
import type { CurvePeriod } from '@/renderer/trading/api/live-trading/records'
import { performanceReviewApi as api } from '@/renderer/trading/api/performance/performance-review-api'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'
import { CLOSED_GAP_MS, isTradingSession } from '@/renderer/trading/shared/trading-session'
import { joinReads } from '@/renderer/utils/use-list-state'
import { measureAge } from '@/renderer/utils/steady-now'
import { usePoller } from '@/renderer/utils/use-poller'
import { POLL_MS } from '../use-account-list'
import { withFreshMetrics, withFreshUnits } from './merge-metrics'

/** The curve may hold thousands of points, so it is not read with each poll. */
const CURVE_GAP_MS = 60_000

export type PerformanceView = 'overview' | 'stages' | 'charts' | 'trades'
export type Performance = ReturnType<typeof usePerformance>

/** The performance tab's data. The sub-tab, the period and the search texts survive a change of account. */
export function usePerformance(accountId: Ref<number | null>, isOpen: () => boolean) {
  const subTab = ref<PerformanceView>('overview')
  const period = ref<CurvePeriod>('1D')
  const tradeKeyword = ref('')
  const unitList = reactive({ keyword: '', page: 1 })

  let curveAge: (() => number) | undefined
  const overview = useRecord((options) => {
    curveAge = measureAge()
    return api.getOverview(accountId.value!, options, period.value)
  }, '加载绩效失败')
  /** What of the overview changes all the time. It is laid over the last one that was read whole. */
  const metrics = useRecord((options) => api.getRealtimeMetrics(accountId.value!, options), '刷新绩效失败')
  const charts = useRecord(
    (options) => api.getChartAnalysis(accountId.value!, undefined, 'CONTRACT', options),
    '加载图表失败',
  )
  const stages = useRecord((options) => api.getStageSummary(accountId.value!, undefined, options), '加载阶段失败')
  const trades = usePagedRecord((page, options) => {
    const keyword = tradeKeyword.value.trim() || undefined
    return api.getTradeReviews(accountId.value!, { keyword, status: 'ALL', page, pageSize: PAGE_SIZE }, options)
  }, '加载复盘失败')
  watch(
    tradeKeyword,
    () => {
      // The next poll searches for it.
      trades.page.value = 1
      trades.announce()
    },
    { flush: 'sync' },
  )

  /** After a failure the period is again that of the curve on the screen: a change may have been under way. */
  async function loadOverview(before = period.value, refusal?: string): Promise<boolean> {
    try {
      return await overview.load(refusal)
    } catch (error) {
      const shown = overview.data.value?.equityCurve.period ?? before
      // A poll may still be reading the curve of the period that is given up.
      if (shown !== period.value) overview.abort()
      period.value = shown
      throw error
    }
  }

  async function loadSubTab(): Promise<void> {
    if (subTab.value === 'overview') await charts.load('加载贡献数据失败')
    else if (subTab.value === 'charts') await Promise.all([charts.load(), stages.load()])
    else if (subTab.value === 'trades') await trades.load()
  }

  /** Since all was last read between two sessions; undefined when that is due. */
  let closedAge: (() => number) | undefined
  useEventListener(document, 'visibilitychange', () => (closedAge = undefined))

  /** Side by side: a change of period replaces the read of the overview, but not the others. */
  async function load(): Promise<boolean> {
    // What is read in trading hours lacks how the session ends.
    closedAge = isTradingSession(new Date()) ? undefined : measureAge()
    await Promise.all([loadOverview(), loadSubTab()])
    return true
  }

  /** For another sub-tab or page of trades: the overview that is there stays. */
  async function loadView(): Promise<boolean> {
    await Promise.all([!overview.data.value && loadOverview(), loadSubTab()])
    return true
  }

  /** Of what the open sub-tab shows. */
  const reads = joinReads(
    () =>
      ({
        overview: [overview.reads, metrics.reads, charts.reads],
        stages: [overview.reads, metrics.reads],
        charts: [stages.reads, charts.reads],
        trades: [trades.reads],
      })[subTab.value],
    () => reported(load(), '加载绩效失败'),
  )

  async function changePerformancePeriod(chosen: CurvePeriod): Promise<void> {
    if (chosen === period.value) return
    const before = period.value
    period.value = chosen
    await reported(loadOverview(before, '切换绩效周期失败'), '切换绩效周期失败')
  }

  /** While another period loads, the curve on the screen is left alone. */
  function isCurveDue(): boolean {
    if (overview.reads.error) return !overview.reads.loading
    const isShown = subTab.value === 'overview' && overview.data.value?.equityCurve.period === period.value
    return isShown && (curveAge?.() ?? Infinity) >= CURVE_GAP_MS
  }

  async function pollMetrics(): Promise<void> {
    const merge = subTab.value === 'stages' ? withFreshUnits : withFreshMetrics
    if ((await metrics.poll()) && overview.data.value) {
      overview.amend(merge(overview.data.value, metrics.data.value!))
    }
  }

  /** Between two sessions. The overview is read for every sub-tab: a change of sub-tab keeps it. */
  async function pollClosed(): Promise<void> {
    // A failure at the end of the session would stay all night.
    metrics.clear()
    const isDue = (closedAge?.() ?? Infinity) >= CLOSED_GAP_MS
    if (isDue) closedAge = measureAge()
    const records = {
      overview: [overview, charts],
      stages: [overview],
      charts: [overview, charts, stages],
      trades: [],
    }[subTab.value]
    await Promise.all(records.filter(({ reads }) => isDue || reads.error).map(({ poll }) => poll()))
  }

  /** Each read polls by itself: one that hangs or fails holds up no other. */
  const pollOn = (views: PerformanceView[], poll: () => unknown, isNow = () => isTradingSession(new Date())) =>
    usePoller(() => isOpen() && views.includes(subTab.value) && isNow() && poll(), POLL_MS, { pauseWhileHidden: true })
  const pollers = [
    pollOn(['overview', 'stages'], pollMetrics),
    pollOn(['overview', 'charts'], charts.poll),
    pollOn(['charts'], stages.poll),
    pollOn(['overview', 'stages'], () => isCurveDue() && overview.poll()),
    pollOn(['overview', 'stages', 'charts'], pollClosed, () => !isTradingSession(new Date())),
    pollOn(['trades'], trades.poll, () => true),
  ]

  function clear(): void {
    for (const record of [overview, metrics, charts, stages, trades]) record.clear()
  }

  return {
    subTab,
    period,
    tradeKeyword,
    unitList,
    overview: overview.data,
    charts: charts.data,
    stages: stages.data,
    trades,
    reads,
    load,
    loadView,
    changePerformancePeriod,
    startPolling: () => pollers.forEach((poller) => poller.start()),
    clear,
  }
}
