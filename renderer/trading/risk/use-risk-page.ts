import { computed, ref, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { RiskConfiguration } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { isBusy, isLocked, runCommand } from '@/renderer/trading/shared/commands/run-command'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'
import { toast } from '@/renderer/ui/overlays/toast'
import { configurationKey, emergencySentence, isAccountScope, scopeIdOf } from './risk-texts'
import { changeKey } from './use-threshold-form'

/** The counters, thresholds and events of all accounts, and the emergency stop. Nothing here polls. */
export function useRiskPage() {
  const overview = useRecord((options) => riskAlertsApi.getAggregateOverview(undefined, options), '概览失败')
  const configurations = usePagedRecord(
    (page, options) => riskAlertsApi.listConfigurations(page, PAGE_SIZE, '', options, 'REAL_ACCOUNT'),
    '配置失败',
  )
  const events = usePagedRecord(
    (page, options) => riskAlertsApi.listAggregateEvents({ page, pageSize: PAGE_SIZE }, options),
    '事件失败',
  )

  /** After a failed read the counters stay on screen, but the emergency stop must not rely on them. */
  const currentOverview = computed(() => (overview.reads.error ? undefined : overview.data.value))

  /** Each read applies by itself; only the first failure is reported. */
  async function loadAll(...reads: Promise<boolean>[]): Promise<boolean> {
    const all = Promise.all(reads).then((applied) => applied.every(Boolean))
    return reported(all, '加载跨账号风控数据失败')
  }

  const load = () => loadAll(overview.load(), configurations.load(), events.load())

  async function refresh(): Promise<void> {
    if (await load()) toast.success('风控数据已刷新')
  }

  async function toggle(row: RiskConfiguration): Promise<void> {
    const configurationEnabled = !row.configurationEnabled
    const send = isAccountScope(row)
      ? riskAlertsApi.setAccountConfigurationStatus
      : riskAlertsApi.setConfigurationStatus
    const isSame = (other: RiskConfiguration) => configurationKey(other) === configurationKey(row)
    const response = await runCommand({
      key: changeKey(row),
      failed: '更新风控配置状态失败',
      refused: '更新配置状态失败',
      send: () => send(scopeIdOf(row), configurationEnabled, getUserId()),
      async check() {
        if (!(await configurations.load())) return false
        return configurations.rows.value.some(
          (each) => isSame(each) && each.configurationEnabled === configurationEnabled,
        )
      },
    })
    if (!response) return
    const list = configurations.data.value!
    const rows = list.rows.map((each) => (isSame(each) ? { ...each, configurationEnabled } : each))
    configurations.show({ ...list, rows })
    toast.success(configurationEnabled ? '风控配置已启用' : '风控配置已停用')
    // A read from before the change would put the old state back; this one makes it stale.
    void loadAll(overview.load(), configurations.load())
  }

  /** The open question of the emergency stop. */
  const stopQuestion = shallowRef<object>()
  const stopKey = ref('')
  const isStopping = computed(() => isLocked(stopKey.value))

  /** Waits for no other command, and after ten seconds not even for an earlier stop that hangs. */
  async function stopAll(): Promise<void> {
    if (isStopping.value) return
    const asked = stopQuestion.value
    stopKey.value = `emergency stop ${Date.now()}`
    const response = await runCommand({
      key: stopKey.value,
      failed: '停止全部策略失败',
      refused: '停止失败',
      send: () => liveTradingApi.stopAllAccounts(getUserId()),
      check: async () => (await overview.load()) && overview.data.value?.runningStrategyCount === 0,
    })
    if (!response) return
    toast.success('全部策略停止任务已提交')
    if (stopQuestion.value === asked) stopQuestion.value = undefined
    void loadAll(overview.load())
  }

  return {
    overview,
    configurations,
    events,
    load,
    refresh,
    reloadThresholds: () => loadAll(overview.load(), configurations.load()),
    turnConfigurations: (page: number) => reported(configurations.load(page), '加载风控配置失败'),
    turnEvents: (page: number) => reported(events.load(page), '加载风控事件失败'),
    isChanging: (row: RiskConfiguration) => isBusy(changeKey(row)),
    toggle,
    runningCount: computed(() => currentOverview.value?.runningStrategyCount),
    stopSentence: computed(() => emergencySentence(currentOverview.value, configurations.rows.value)),
    stopQuestion,
    isStopping,
    stopAll,
  }
}
