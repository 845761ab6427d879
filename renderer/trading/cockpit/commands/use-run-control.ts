/*
 * Starts and stops the strategy behind a capital unit. Each request first takes the unit's current
 * state from `units`, asks `findStrategy` when the strategy is not known well enough, then builds
 * a command for the shared runners. The command's `check` reads the unit list again and judges the
 * outcome by the unit's run state. Stopping from the toggle passes through `stopQuestion`, which
 * `confirmStop` clears after a successful stop, while a start is sent without a question here.
 */
import { shallowReadonly, shallowRef } from 'vue'
import { getUserId } from '@/renderer/shell/auth/session'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { liveTradingApi } from '@/renderer/trading/api/live-trading-api'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { runCommand, type Command, type Outcome } from '@/renderer/trading/shared/commands/run-command'
import { runStart, tellHeldBack } from '@/renderer/trading/shared/commands/run-start'
import { toast } from '@/renderer/ui/overlays/toast'
import { canToggleRun, isUnitBusy, isUnitRunning } from '../units/run-state'
import type { CockpitUnit } from '../units/unit-join'
import { findStrategy } from './find-strategy'
import type { CommandNeeds } from './use-unit-dialog'

const unmatched = '当前资产单元未匹配到实盘策略 ID，无法执行启停'
const START_TEXTS = { unmatched, unsent: '策略未启动，请重试' }
const STOP_TEXTS = { unmatched, unsent: '停止未发出。请重试，或到“风控管理”一键急停' }

/** Starts and stops the units' strategies. */
export function useRunControl({ units, reload }: CommandNeeds) {
  const stopQuestion = shallowRef<CockpitUnit>()
  const isBusy = (unit: CockpitUnit) => isUnitBusy(units.current(unit))
  /** Nothing after a failed read. */
  const readUnit = async (id: number) => ((await units.refreshUnitList()) ? units.findUnit(id) : undefined)

  // `ends` must be built from the same strategy id as the key in `startOf`, or the stop would name
  // a different start.
  const stopOf = ({ assetUnitId }: CockpitUnit, productStrategyId: StrategyId): Command => ({
    key: listCommandKey('stop', productStrategyId),
    ends: listCommandKey('start', productStrategyId),
    subject: units.subjectOf(assetUnitId),
    send: () => liveTradingApi.stopStrategy(productStrategyId, getUserId()),
    done: () => '已提交停止请求，请等待策略停止',
    failed: '策略停止失败',
    goesOn: '策略可能仍在交易。请在“策略运行”再次停止',
    // A failed read or an unlisted unit gives undefined and so counts as not stopped.
    async check() {
      const unit = await readUnit(assetUnitId)
      // A backend that has just restarted may start the unit again.
      return unit !== undefined && !isUnitRunning(unit) && unit.runtimeStatus !== 'STARTING'
    },
    refresh: reload,
  })

  /** An accepted start may still fail: only the unit's state confirms it. */
  function startOf(unit: CockpitUnit, productStrategyId: StrategyId, isDriftAccepted: boolean): Command {
    // The error is taken before sending, so that `check` can tell an old one from a new one.
    const { assetUnitId, runtimeError: earlierError } = unit
    return {
      key: listCommandKey('start', productStrategyId),
      stoppedBy: stopOf(unit, productStrategyId),
      subject: units.subjectOf(assetUnitId),
      send: () => liveTradingApi.startStrategy(productStrategyId, getUserId(), isDriftAccepted),
      done: (message) => message || '策略已启动',
      failed: '策略启动失败',
      // Gives true when running, the error text when this start failed, and false while nothing is
      // settled. With the same error before and after, an accepted start reports it, but one
      // without a response gives false.
      async check(isAccepted) {
        const unit = await readUnit(assetUnitId)
        if (!unit || isUnitRunning(unit)) return unit !== undefined
        // Without a response, an error that was already there says nothing about this start.
        const isNews = isAccepted || unit.runtimeError !== earlierError
        return (isNews && unit.runtimeError) || false
      },
      late: { text: '启动状态确认超时，请稍后刷新查看' },
      refresh: reload,
    }
  }

  // Resolves to 'over' when nothing is sent. A start needs the trade mode as well as the strategy
  // id, whereas `stop` makes do with the id.
  async function start(held: CockpitUnit, isDriftAccepted = false): Promise<Outcome> {
    const listed = units.current(held)
    const isKnown = listed.productStrategyId && listed.tradeMode
    const unit = isKnown ? listed : await findStrategy(units, listed, START_TEXTS, false)
    // Checked after the search, because the unit may have started or become busy in the meantime.
    if (!unit?.productStrategyId || isUnitRunning(unit) || isUnitBusy(unit)) return 'over'
    if (!canToggleRun(unit)) {
      tellHeldBack()
      return 'over'
    }
    if (units.accountOf(unit)?.accountMode === 'DIRECT_CLI') {
      toast.info('该账号正在使用 AI 辅助交易，请先在账号管理中关闭 CLI，再启动资金单元。')
      return 'over'
    }
    // The callback goes through `start` again with drift accepted, so every check above runs anew
    // on the current state.
    return runStart(startOf(unit, unit.productStrategyId, isDriftAccepted), () => start(unit, true))
  }

  /** Resolves to true on success. What was known of its strategy before is enough to stop a unit. */
  async function stop(held: CockpitUnit): Promise<boolean> {
    const listed = units.current(held)
    const unit = listed.productStrategyId ? listed : await findStrategy(units, listed, STOP_TEXTS, true)
    if (!unit?.productStrategyId || isBusy(unit)) return false
    // Any other outcome gives false, which keeps the question open in `confirmStop`.
    return (await runCommand(stopOf(unit, unit.productStrategyId))) === 'done'
  }

  function requestStop(unit: CockpitUnit): void {
    if (!isBusy(unit)) stopQuestion.value = { ...unit }
  }

  return {
    stopQuestion: shallowReadonly(stopQuestion),
    isBusy,
    stop,
    // Decides by the current state, not by the unit passed in, which may be out of date.
    toggleUnitRun(unit: CockpitUnit): void {
      if (isUnitRunning(units.current(unit))) requestStop(unit)
      else void start(unit)
    },
    async confirmStop(): Promise<void> {
      const asked = stopQuestion.value
      if (!asked || !(await stop(asked))) return
      // The question may have changed during the wait: if unit 7 was asked about and 8 is now
      // shown, the question for 8 stays.
      if (stopQuestion.value?.assetUnitId === asked.assetUnitId) stopQuestion.value = undefined
    },
    cancelStop: () => (stopQuestion.value = undefined),
  }
}

export type RunControl = ReturnType<typeof useRunControl>
