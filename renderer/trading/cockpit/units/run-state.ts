import type { AssetUnit, Preheating } from '@/renderer/trading/api/live-trading/records'
import { upper } from '../formats'

export type RunAction = 'start' | 'stop'

/** The start or stop that this page has under way, by unit id. */
export type RunMarks = ReadonlyMap<number, RunAction>

export const isUnitRunning = (unit: AssetUnit) => upper(unit.runtimeStatus) === 'RUNNING'

const isUnitStarting = (unit: AssetUnit, marks: RunMarks) =>
  marks.get(unit.assetUnitId) === 'start' || unit.runtimeStatus === 'STARTING'

export const isUnitStopping = (unit: AssetUnit, marks: RunMarks) =>
  marks.get(unit.assetUnitId) === 'stop' || unit.runtimeStatus === 'STOPPING'

export const isUnitBusy = (unit: AssetUnit, marks: RunMarks) =>
  isUnitStarting(unit, marks) || isUnitStopping(unit, marks)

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
  label: string
  tone: 'ok' | 'prep' | 'warn' | 'idle'
  /** The text of the start or stop button. */
  action: string
}

/** An outdated state is not shown in the green of a running unit. */
export function unitRunStateLabel(unit: AssetUnit, marks: RunMarks, isOutdated = false): RunStateLabel {
  if (isUnitStopping(unit, marks)) return { label: '停止中', tone: 'warn', action: '停止中…' }
  if (isUnitStarting(unit, marks)) return { label: '启动中', tone: 'warn', action: '启动中…' }
  if (!isUnitRunning(unit)) return { label: '已停止', tone: 'idle', action: '启动' }
  const isPreparing = unit.preheating && unit.preheating.ready_for_trading !== true
  const tone = isPreparing ? 'prep' : 'ok'
  return { label: preparationLabel(unit.preheating), tone: isOutdated ? 'idle' : tone, action: '停止' }
}
