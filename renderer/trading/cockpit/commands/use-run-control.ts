import { promiseTimeout } from '@vueuse/core'
import { onScopeDispose, shallowReactive, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { reportFailure } from '@/renderer/trading/shared/report-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { isUnitBusy, isUnitRunning, type RunAction } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import type { Cockpit } from '../use-cockpit'

const START_LOOKS = 30
const START_LOOK_GAP_MS = 1000
const FAILED = { start: '策略启动失败', stop: '策略停止失败' }

/** Starts and stops the units' strategies. */
export function useRunControl({ units, reload, loadDashboard }: Pick<Cockpit, 'units' | 'reload' | 'loadDashboard'>) {
  const marks = shallowReactive(new Map<number, RunAction>())
  const stopQuestion = shallowRef<CockpitUnit>()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  const isBusy = (unit: CockpitUnit) => isUnitBusy(units.current(unit), marks)

  /** An accepted start may still fail: only the unit's state confirms it. False when the page was left first. */
  async function waitForUnitRunning(assetUnitId: number): Promise<boolean> {
    for (let look = 0; look < START_LOOKS; look++) {
      if (!isOpen) return false
      const isFresh = await units.loadCockpit(true)
      const unit = units.findUnit(assetUnitId)
      if (unit && isUnitRunning(unit)) return true
      // After a failed load the error may be that of an earlier run.
      if (isFresh && isOpen && unit?.runtimeError) throw new Error(unit.runtimeError)
      await promiseTimeout(START_LOOK_GAP_MS)
    }
    throw new Error('启动状态确认超时，请稍后刷新查看')
  }

  async function start(assetUnitId: number, productStrategyId: StrategyId): Promise<void> {
    const response = await liveTradingApi.startStrategy(productStrategyId, getUserId())
    const { message } = assertEnvelopeOk(response, FAILED.start)
    if (!(await waitForUnitRunning(assetUnitId))) return
    await loadDashboard(true)
    toast.success(message || '策略已启动')
  }

  async function stop(productStrategyId: StrategyId): Promise<void> {
    assertEnvelopeOk(await liveTradingApi.stopStrategy(productStrategyId, getUserId()), FAILED.stop)
    await reload()
    toast.success('已提交停止请求，请等待策略停止')
  }

  /** Resolves to true on success. */
  async function runStartStop(action: RunAction, held: CockpitUnit): Promise<boolean> {
    const unit = units.current(held)
    const { assetUnitId, productStrategyId } = unit
    if (!productStrategyId) {
      toast.warning('当前资产单元未匹配到实盘策略 ID，无法执行启停')
      return false
    }
    if (isBusy(unit)) return false
    if (action === 'start' && units.accountOf(unit)?.accountMode === 'DIRECT_CLI') {
      toast.info('该账号正在使用 AI 辅助交易，请先在账号管理中关闭 CLI，再启动资金单元。')
      return false
    }
    marks.set(assetUnitId, action)
    try {
      await (action === 'start' ? start(assetUnitId, productStrategyId) : stop(productStrategyId))
      return true
    } catch (error) {
      reportFailure(error, FAILED[action])
      if (isOpen) await units.loadCockpit(true)
      return false
    } finally {
      marks.delete(assetUnitId)
    }
  }

  function requestStop(unit: CockpitUnit): void {
    if (!isBusy(unit)) stopQuestion.value = unit
  }

  return {
    marks,
    stopQuestion,
    isBusy,
    runStartStop,
    toggleUnitRun(unit: CockpitUnit): void {
      if (isUnitRunning(units.current(unit))) requestStop(unit)
      else void runStartStop('start', unit)
    },
    async confirmStop(): Promise<void> {
      if (stopQuestion.value && (await runStartStop('stop', stopQuestion.value))) stopQuestion.value = undefined
    },
    cancelStop: () => (stopQuestion.value = undefined),
  }
}

export type RunControl = ReturnType<typeof useRunControl>
