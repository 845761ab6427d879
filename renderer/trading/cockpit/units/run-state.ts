import type { AssetUnit, Preheating } from '@/renderer/trading/api/live-trading/records'
import { listCommandKey } from '@/renderer/trading/shared/commands/list-command-key'
import { isBusy, isHeldBack, isStopUnconfirmed, isUnderWay } from '@/renderer/trading/shared/commands/under-way'
import { isTradingSession } from '@/renderer/trading/shared/trading-session'
import { upper } from '@/renderer/trading/shared/sheets/formats'
import type { CockpitUnit } from './unit-join'

export type RunAction = 'start' | 'stop'
/** "signals" turns automatic orders off, and "mode" changes to any other mode. */
export type UnitAction = 'mode' | 'signals' | 'cash' | 'rename' | 'switch' | 'delete'

/** Names a command on a unit. A command waits only for its own kind, so a unit whose renaming hangs can be stopped. */
export const unitCommandKey = (action: UnitAction, assetUnitId: number) => `${action} unit ${assetUnitId}`

/** Names the start or stop of a unit's strategy. */
export const runCommandKey = (action: RunAction, { productStrategyId }: CockpitUnit) =>
  listCommandKey(action, productStrategyId ?? '')

export const isUnitRunning = (unit: AssetUnit) => upper(unit.runtimeStatus) === 'RUNNING'

/** It was to be stopped, but may still trade. */
export const isStopInDoubt = (unit: CockpitUnit) =>
  isUnitRunning(unit) && isStopUnconfirmed(runCommandKey('start', unit))

/** Its signals become orders without a question. */
export const ordersByItself = (unit: CockpitUnit) => isUnitRunning(unit) && unit.tradeMode === 'auto_approved'

/** A unit that runs can be stopped, also while its start still waits for a response. */
const isUnitStarting = (unit: CockpitUnit) =>
  unit.runtimeStatus === 'STARTING' || (isBusy(runCommandKey('start', unit)) && !isUnitRunning(unit))

/** While the unit still runs, a stop that hangs can be sent again. */
function isUnitStopping(unit: CockpitUnit): boolean {
  const key = runCommandKey('stop', unit)
  return unit.runtimeStatus === 'STOPPING' || (isUnitRunning(unit) ? isBusy(key) : isUnderWay(key))
}

export const isUnitBusy = (unit: CockpitUnit) => isUnitStarting(unit) || isUnitStopping(unit)

/** What a start would overtake. */
export const CHANGES: readonly UnitAction[] = ['mode', 'signals', 'switch']

/** The strategy may also be changed in its list, and a unit may be changed before its strategy is known. */
const isStartHeldBack = (unit: CockpitUnit) =>
  !offersStop(unit) &&
  ((unit.productStrategyId !== null && isHeldBack(runCommandKey('start', unit))) ||
    CHANGES.some((action) => isUnderWay(unitCommandKey(action, unit.assetUnitId))))

export const canToggleRun = (unit: CockpitUnit) => !isUnitBusy(unit) && !isStartHeldBack(unit)

const PREPARATION_LABELS: Record<string, string> = {
  failed: '数据准备失败',
  stale: '数据状态待确认',
  stopped: '已停止',
}

function preparationLabel(preheating?: Preheating): string {
  if (!preheating || (preheating.state === 'ready' && preheating.ready_for_trading === true)) return '运行中'
  return PREPARATION_LABELS[preheating.state ?? ''] ?? '数据准备中'
}

interface RunStateLabel {
  /** May end in " · " and what is wrong. */
  label: string
  tone: 'ok' | 'prep' | 'warn' | 'danger' | 'idle'
  /** The text of the start or stop button. */
  action: string
}

/** Whether the unit's button stops it. Starting and stopping are two buttons: the focus must not pass between them. */
export const offersStop = (unit: CockpitUnit): boolean => isUnitRunning(unit) || isUnitStopping(unit)

/** Between two sessions, brokers disconnect anyway. */
const isCutOff = ({ isAccountDisconnected, tradeMode }: CockpitUnit) =>
  isAccountDisconnected && tradeMode !== undefined && tradeMode !== 'signal_only' && isTradingSession(new Date())

function runningState(unit: CockpitUnit): Pick<RunStateLabel, 'label' | 'tone'> {
  const label = preparationLabel(unit.preheating)
  if (unit.preheating && unit.preheating.ready_for_trading !== true) return { label, tone: 'prep' }
  return isCutOff(unit) ? { label: `${label} · 账号未连接`, tone: 'warn' } : { label, tone: 'ok' }
}

/** An outdated state is not shown in the green of a running unit. */
export function unitRunStateLabel(unit: CockpitUnit, isOutdated = false): RunStateLabel {
  if (isUnitStopping(unit)) return { label: '停止中', tone: 'warn', action: '停止中…' }
  if (isUnitStarting(unit)) return { label: '启动中', tone: 'warn', action: '启动中…' }
  if (!isUnitRunning(unit)) {
    return { label: '已停止', tone: 'idle', action: isStartHeldBack(unit) ? '切换中…' : '启动' }
  }
  if (isStopInDoubt(unit)) return { label: '运行中 · 停止未确认', tone: 'danger', action: '停止' }
  const { label, tone } = runningState(unit)
  return { label, tone: isOutdated ? 'idle' : tone, action: '停止' }
}
