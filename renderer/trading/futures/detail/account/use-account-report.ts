/*
 * Reads the metrics and the equity series of a strategy's account separately, so that either can
 * fail without blanking the other. Both load at once and again when the strategy or its account
 * changes; the series also follows the chosen mode. Without an account code no request is made and
 * the empty result stands.
 */
import { computed, ref, watch, type Ref } from 'vue'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { REPORT_OK_CODES, accountReportApi } from '@/renderer/trading/api/live-strategy/account-report-api'
import { accountCodeOf } from '../account-code'
import { formatAccountMoney } from '../formats'
import { useAreaData } from '../use-area-data'
import { NO_SERIES, dailySeries, minuteSeries, type EquityMode } from './equity-series'
import { NO_METRICS, accountMetrics } from './metrics'

const METRICS_FAILURE = '获取交易统计失败'

/**
 * Keeps each mode's request, parser and failure text together. `request` is a method name of
 * `accountReportApi`, which `as const` preserves as a literal type.
 */
const SERIES_SOURCES = {
  today: { request: 'getVelkoProductMinuteResultImg', toSeries: minuteSeries, failure: '获取收益图表失败' },
  history: { request: 'getVelkoProductDailyResultImg', toSeries: dailySeries, failure: '获取历史收益失败' },
} as const

/** The metrics and the equity series of the strategy's trading account. */
export function useAccountReport(strategy: Readonly<Ref<ProductStrategy | undefined>>) {
  const account = computed(() => accountCodeOf(strategy.value))
  const mode = ref<EquityMode>('today')

  const metrics = useAreaData(
    NO_METRICS,
    () => METRICS_FAILURE,
    async (options) => {
      if (!account.value) return NO_METRICS
      // Taken before the await: another strategy may be selected by the time the response comes,
      // and its product does not belong to this account's items.
      const productId = strategy.value?.productId
      const query = { account: account.value, pageNo: 1, pageSize: 10 }
      const response = await accountReportApi.getVelkoProductAccountListByAccount(query, options)
      return accountMetrics(assertEnvelopeOk(response, METRICS_FAILURE, REPORT_OK_CODES).data?.items ?? [], productId)
    },
  )

  const equity = useAreaData(
    NO_SERIES,
    () => SERIES_SOURCES[mode.value].failure,
    async (options) => {
      if (!account.value) return NO_SERIES
      // Also fixed before the await, so that minute points still meet the minute parser if the
      // mode changes meanwhile.
      const { request, toSeries, failure } = SERIES_SOURCES[mode.value]
      const response = await accountReportApi[request](account.value, options)
      return toSeries(assertEnvelopeOk(response, failure, REPORT_OK_CODES).data ?? [])
    },
  )

  // The total equity is the last value of this series, so a failed read clears it along with the
  // line.
  const series = computed(() => (equity.reads.failure ? NO_SERIES : equity.data.value))

  const id = () => strategy.value?.id
  // The id is watched too, since two strategies may share an account but differ in their product.
  watch([id, account], metrics.load, { immediate: true })
  watch([id, account, mode], equity.load, { immediate: true })

  return {
    mode,
    // Figures that could not be read again must not pass for current ones.
    metrics: computed(() => (metrics.reads.failure ? NO_METRICS : metrics.data.value)),
    series,
    seriesReads: equity.reads,
    totalEquity: computed(() => formatAccountMoney(series.value.values.at(-1))),
    refreshes: [metrics.refresh, equity.refresh],
  }
}
