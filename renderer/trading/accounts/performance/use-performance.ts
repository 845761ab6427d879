import { reactive, ref, watch, type Ref } from 'vue'
import type { RequestOptions } from '@/renderer/shell/http'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { CurvePeriod } from '@/renderer/trading/api/live-trading/records'
import { performanceReviewApi as api } from '@/renderer/trading/api/performance/performance-review-api'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported, reportFailure } from '@/renderer/trading/shared/report-failure'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'
import { isTradingSession } from '@/renderer/trading/shared/trading-session'
import { joinReads } from '@/renderer/utils/use-list-state'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { POLL_MS } from '../use-account-list'
import { withFreshMetrics, withFreshUnits } from './merge-metrics'

export type PerformanceView = 'overview' | 'stages' | 'charts' | 'trades'
export type Performance = ReturnType<typeof usePerformance>

/** The performance tab's data. The sub-tab, the period and the search texts survive a change of account. */
export function usePerformance(accountId: Ref<number | null>, isOpen: () => boolean) {
  const subTab = ref<PerformanceView>('overview')
  const period = ref<CurvePeriod>('1D')
  const tradeKeyword = ref('')
  const unitList = reactive({ keyword: '', page: 1 })

  const requestCharts = (options: RequestOptions) =>
    api.getChartAnalysis(accountId.value!, undefined, 'CONTRACT', options)
  const requestStages = (options: RequestOptions) => api.getStageSummary(accountId.value!, undefined, options)

  const overview = useRecord((options) => api.getOverview(accountId.value!, options, period.value), '加载绩效失败')
  const charts = useRecord(requestCharts, '加载图表失败')
  const stages = useRecord(requestStages, '加载阶段失败')
  const trades = usePagedRecord((page, options) => {
    const keyword = tradeKeyword.value.trim() || undefined
    return api.getTradeReviews(accountId.value!, { keyword, status: 'ALL', page, pageSize: PAGE_SIZE }, options)
  }, '加载复盘失败')
  watch(tradeKeyword, trades.abort, { flush: 'sync' })

  async function loadSubTab(): Promise<void> {
    if (subTab.value === 'overview' && !charts.data.value) await charts.load('加载贡献数据失败')
    else if (subTab.value === 'charts') await Promise.all([charts.load(), stages.load()])
    else if (subTab.value === 'trades') await trades.load()
  }

  /** Side by side: a change of period replaces the read of the overview, but not the others. */
  async function loadPerformance(): Promise<void> {
    await Promise.all([!overview.data.value && overview.load(), loadSubTab()])
  }

  /** What the open sub-tab shows; it all follows the overview. */
  const reads = joinReads(
    () => {
      const own = { overview: charts, charts, stages: overview, trades }[subTab.value].reads
      return subTab.value === 'charts' ? [overview.reads, stages.reads, own] : [overview.reads, own]
    },
    () =>
      reported(
        loadPerformance().then(() => true),
        '加载绩效失败',
      ),
  )

  async function changePerformancePeriod(chosen: CurvePeriod): Promise<void> {
    if (chosen === period.value) return
    const before = period.value
    period.value = chosen
    try {
      await overview.load('切换绩效周期失败')
    } catch (error) {
      // The period that the curve on the screen has: another change may have been under way.
      period.value = overview.data.value?.equityCurve.period ?? before
      reportFailure(error, '切换绩效周期失败')
    }
  }

  const latestPoll = useLatest()

  /** The curve is never polled: it may hold thousands of points. */
  async function pollFigures(signal: AbortSignal): Promise<void> {
    const polled = subTab.value
    const options = { signal, ...POLL_LIMIT }
    const isCurrent = () => !signal.aborted && isOpen() && subTab.value === polled
    const requestMetrics = () => api.getRealtimeMetrics(accountId.value!, options)

    if (polled === 'charts') {
      const [analysis, summary] = await Promise.all([requestCharts(options), requestStages(options)])
      if (!isCurrent()) return
      charts.show(assertEnvelopeOk(analysis, '刷新贡献数据失败').data)
      stages.show(assertEnvelopeOk(summary, '刷新阶段总结失败').data)
    } else if (polled === 'stages') {
      const fresh = assertEnvelopeOk(await requestMetrics(), '刷新资金单元绩效失败').data!
      if (isCurrent() && overview.data.value) overview.show(withFreshUnits(overview.data.value, fresh))
    } else {
      const [metrics, analysis] = await Promise.all([requestMetrics(), requestCharts(options)])
      if (signal.aborted) return
      const fresh = assertEnvelopeOk(metrics, '刷新绩效失败').data!
      charts.show(assertEnvelopeOk(analysis, '刷新贡献数据失败').data)
      if (overview.data.value) overview.show(withFreshMetrics(overview.data.value, fresh))
    }
  }

  const figuresPoller = usePoller(
    async () => {
      if (!isOpen() || subTab.value === 'trades' || !isTradingSession(new Date())) return
      // The next poll retries.
      await latestPoll(pollFigures).catch(() => undefined)
    },
    POLL_MS,
    { pauseWhileHidden: true },
  )
  const tradesPoller = usePoller(() => isOpen() && subTab.value === 'trades' && trades.poll(), POLL_MS, {
    pauseWhileHidden: true,
  })

  function startPolling(): void {
    figuresPoller.start()
    tradesPoller.start()
  }

  function clear(): void {
    latestPoll.abort()
    for (const record of [overview, charts, stages, trades]) record.clear()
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
    load: loadPerformance,
    changePerformancePeriod,
    startPolling,
    clear,
  }
}
