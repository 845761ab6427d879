/*
 * Holds the state of the review page: account, unit, open view, contribution group and trade
 * filter. A full read goes in steps, from the account list to the overview to the open view, and
 * stops at the first failure. The overview comes before the view because it lists the units, and a
 * unit that is gone must be dropped first. Changing account or unit clears the other views at once
 * through a synchronous watcher.
 */
import { computed, reactive, ref, watch } from 'vue'
import {
  performanceReviewApi as api,
  type TradeStatusFilter,
} from '@/renderer/trading/api/performance/performance-review-api'
import type { ContributionGroup } from '@/renderer/trading/api/performance/records'
import { useAccountChoice } from '@/renderer/trading/shared/records/use-account-choice'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { joinReads } from '@/renderer/utils/use-list-state'
import type { ReviewView } from './review-texts'

/**
 * Must stay falsy: unit() turns it into undefined, and the request then goes out without a unit.
 */
export const WHOLE_ACCOUNT = 0

/** The performance of one account or of one of its capital units. Nothing here polls. */
export function useReviewPage() {
  const accounts = useAccountChoice('加载账号失败')
  const { accountId } = accounts
  const unitId = ref(WHOLE_ACCOUNT)
  const view = ref<ReviewView>('overview')
  const group = ref<ContributionGroup>('CONTRACT')
  const filter = reactive({ symbol: '', status: 'ALL' as TradeStatusFilter })

  const unit = () => unitId.value || undefined
  // Kept apart from the views below because it covers all units and so survives a change of unit.
  const overview = useRecord((options) => api.getOverview(accountId.value!, options), '加载绩效概要失败')
  const views = {
    charts: useRecord(
      (options) => api.getChartAnalysis(accountId.value!, unit(), group.value, options),
      '加载图表分析失败',
    ),
    stages: useRecord((options) => api.getStageSummary(accountId.value!, unit(), options), '加载阶段总结失败'),
    trades: usePagedRecord((page, options) => {
      // The filter is read when a page is requested, so typing sends nothing by itself. A blank
      // symbol becomes undefined.
      const symbol = filter.symbol.trim() || undefined
      return api.getTradeReviews(
        accountId.value!,
        { assetUnitId: unit(), symbol, status: filter.status, page },
        options,
      )
    }, '加载交易复盘失败'),
  }
  const units = computed(() => overview.data.value?.assetUnits ?? [])

  // One unit's figures must never stand under another's name, also when the next load fails.
  watch([accountId, unitId], () => Object.values(views).forEach((record) => record.clear()), { flush: 'sync' })

  // The overview needs no read here, since readAll loads it beforehand. Having no account also
  // counts as success.
  const readView = async () => view.value === 'overview' || accountId.value === undefined || views[view.value].load()

  async function readAll(): Promise<boolean> {
    // The list of accounts is read while it is empty; once filled, a refresh goes straight to the
    // overview.
    if (!accounts.options.value.length && !(await accounts.load())) return false
    if (accountId.value === undefined) return true
    if (!(await overview.load())) return false
    // Has to stand between the two reads: the units come from the overview just loaded, and the
    // view must ask for the corrected unit. The assignment also clears the old unit's figures
    // through the watcher.
    if (!units.value.some(({ assetUnitId }) => assetUnitId === unitId.value)) unitId.value = WHOLE_ACCOUNT
    return readView()
  }

  const run = (read: () => Promise<boolean>) => reported(read(), '加载绩效复盘失败')

  // The open view's reads are added just when it has a record of its own, as the overview is
  // already in the list.
  const reads = joinReads(
    () => [accounts.reads, overview.reads, ...(view.value === 'overview' ? [] : [views[view.value].reads])],
    () => run(readAll),
  )

  async function refresh(): Promise<void> {
    if (await run(readAll)) toast.success('绩效复盘数据已刷新')
  }

  async function chooseAccount(id: number): Promise<void> {
    if (id === accountId.value) return
    accountId.value = id
    unitId.value = WHOLE_ACCOUNT
    // The watcher clears the other views but not the overview, so the old account's overview is
    // removed here.
    overview.clear()
    await run(readAll)
  }

  // Without a unit the current one stays. Both values are set before the read, so switching view
  // and unit together sends one request.
  async function show(name: ReviewView, assetUnitId = unitId.value): Promise<void> {
    if (name === view.value && assetUnitId === unitId.value) return
    view.value = name
    unitId.value = assetUnitId
    await run(readView)
  }

  async function chooseGroup(chosen: ContributionGroup): Promise<void> {
    // The group is not watched, so changing it does not clear the charts as a change of unit does.
    group.value = chosen
    await run(readView)
  }

  return {
    accountOptions: accounts.options,
    accountPlaceholder: accounts.placeholder,
    accountId,
    units,
    unitId,
    view,
    group,
    filter,
    reads,
    overview: overview.data,
    charts: views.charts.data,
    stages: views.stages.data,
    trades: views.trades,
    load: () => run(readAll),
    refresh,
    chooseAccount,
    show,
    chooseGroup,
    // Reads the given page with the filter as it stands at that moment, without reloading the
    // overview.
    loadTrades: (page: number) => run(() => views.trades.load(page)),
  }
}
