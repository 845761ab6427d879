import { computed, onScopeDispose, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { RiskConfiguration, RiskOverview } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { runCommand } from '@/renderer/trading/shared/commands/run-command'
import { isBusy } from '@/renderer/trading/shared/commands/under-way'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { configurationKey, emergencySentence, isAccountScope, scopeIdOf, scopeName } from './risk-texts'
import { changeKey } from './use-threshold-form'

const POLL_MS = 10_000
const EMERGENCY_STOP = 'emergency stop'

/** The counters, thresholds and events of all accounts, and the emergency stop. The thresholds do not poll. */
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
  // The counters and the events are both today's, and must be of the same day.
  for (const { poll } of [overview, events]) usePoller(poll, POLL_MS, { pauseWhileHidden: true }).start()

  async function refresh(): Promise<void> {
    if (await load()) toast.success('风控数据已刷新')
  }

  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function toggle(row: RiskConfiguration): Promise<void> {
    const configurationEnabled = !row.configurationEnabled
    const send = isAccountScope(row)
      ? riskAlertsApi.setAccountConfigurationStatus
      : riskAlertsApi.setConfigurationStatus
    const isSame = (other: RiskConfiguration) => configurationKey(other) === configurationKey(row)
    await runCommand({
      key: changeKey(row),
      subject: { name: scopeName(row), isShown: () => !isLeft },
      send: () => send(scopeIdOf(row), configurationEnabled, getUserId()),
      done: () => (configurationEnabled ? '风控配置已启用' : '风控配置已停用'),
      failed: '更新风控配置状态失败',
      refused: '更新配置状态失败',
      async check() {
        if (!(await configurations.load())) return false
        return configurations.rows.value.some(
          (each) => isSame(each) && each.configurationEnabled === configurationEnabled,
        )
      },
      async refresh(isDone) {
        if (!isDone) return
        const list = configurations.data.value!
        const rows = list.rows.map((each) => (isSame(each) ? { ...each, configurationEnabled } : each))
        configurations.show({ ...list, rows })
        // A read from before the change would put the old state back; this one makes it stale.
        await loadAll(overview.load(), configurations.load())
      },
    })
  }

  /** The open question of the emergency stop. */
  const stopQuestion = shallowRef<{ knownBefore?: RiskOverview }>()

  /** The question names only what has been read since it was opened: more strategies may run by now. */
  function askStop(): void {
    stopQuestion.value = { knownBefore: overview.data.value }
    overview.load().catch(() => undefined)
  }

  const stopSentence = computed(() => {
    const isOld = currentOverview.value === stopQuestion.value?.knownBefore
    return emergencySentence(isOld ? undefined : currentOverview.value)
  })

  async function stopAll(): Promise<void> {
    const asked = stopQuestion.value
    const outcome = await runCommand({
      key: EMERGENCY_STOP,
      ends: 'start',
      send: () => liveTradingApi.stopAllAccounts(getUserId()),
      done: () => '全部策略停止任务已提交',
      failed: '停止全部策略失败',
      refused: '停止失败',
      check: async () => (await overview.load()) && overview.data.value?.runningStrategyCount === 0,
    })
    if (outcome !== 'done') return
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
    stopQuestion,
    stopSentence,
    isStopping: computed(() => isBusy(EMERGENCY_STOP)),
    askStop,
    stopAll,
  }
}
