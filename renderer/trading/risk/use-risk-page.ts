import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { isHttpRequestError } from '@/renderer/shell/http'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import type { RiskConfiguration, RiskOverview } from '@/renderer/trading/api/risk/records'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import { isStopWanted } from '@/renderer/trading/shared/commands/intents'
import { runCommand, UNCONFIRMED_STOP } from '@/renderer/trading/shared/commands/run-command'
import { isBusy, isUnconfirmed } from '@/renderer/trading/shared/commands/under-way'
import { usePagedRecord, useRecord } from '@/renderer/trading/shared/records/use-record'
import { reported } from '@/renderer/trading/shared/report-failure'
import { PAGE_SIZE } from '@/renderer/trading/shared/sheets/pager-rules'
import { toast } from '@/renderer/ui/overlays/toast'
import { usePoller } from '@/renderer/utils/use-poller'
import { configurationKey, emergencySentence, isAccountScope, scopeIdOf, scopeName } from './risk-texts'
import { changeKey } from './use-threshold-form'

const POLL_MS = 10_000
const EMERGENCY_STOP = 'emergency stop'
const UNSENT = '急停未发出：交易引擎没有响应。请再试一次；仍无响应时，请用期货公司的交易软件撤单并核对持仓。'

/** The open question of the emergency stop. Also a stop that an earlier page has sent closes it. */
const stopQuestion = shallowRef<{ knownBefore?: RiskOverview }>()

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

  onScopeDispose(() => (stopQuestion.value = undefined))
  /** The last stop has not left the client. */
  const isUnsent = ref(false)

  /** The question names only what has been read since it was opened: more strategies may run by now. */
  function askStop(): void {
    isUnsent.value = false
    stopQuestion.value = { knownBefore: overview.data.value }
    overview.load().catch(() => undefined)
  }

  const presentOverview = computed(() =>
    currentOverview.value === stopQuestion.value?.knownBefore ? undefined : currentOverview.value,
  )
  /** Stands in place of the question when the last stop may have ended nothing. */
  const stopWarning = computed(() => {
    if (isUnsent.value) return UNSENT
    const mayRun = presentOverview.value?.runningStrategyCount !== 0
    return isUnconfirmed(EMERGENCY_STOP) && mayRun ? UNCONFIRMED_STOP : undefined
  })

  async function stopAll(): Promise<void> {
    isUnsent.value = false
    await runCommand({
      key: EMERGENCY_STOP,
      ends: 'start',
      send: () =>
        liveTradingApi.stopAllAccounts(getUserId()).catch((error) => {
          isUnsent.value = isHttpRequestError(error) && error.outcome === 'not sent'
          throw error
        }),
      done: () => '全部策略停止任务已提交',
      failed: '停止全部策略失败',
      goesOn: '策略可能仍在交易。请在“风控管理”再次一键急停',
      refusal: () => (isUnsent.value ? UNSENT : undefined),
      check: async () => (await overview.load()) && overview.data.value?.runningStrategyCount === 0,
      async refresh(isDone) {
        if (!isDone) return
        // What was started since needs another stop.
        if (isStopWanted('start')) stopQuestion.value = undefined
        void loadAll(overview.load())
      },
    })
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
    stopWarning,
    stopSentence: computed(() => stopWarning.value ?? emergencySentence(presentOverview.value)),
    isStopping: computed(() => isBusy(EMERGENCY_STOP)),
    askStop,
    stopAll,
  }
}
