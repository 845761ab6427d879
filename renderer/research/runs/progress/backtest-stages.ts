/*
 * Works out how the stages of a strategy backtest stand at a given moment. The run first decides
 * which list of stages applies; the current stage then comes from the run's own report or, failing
 * that, from its status and timings. With a current stage or a succeeded run, the states follow
 * from positions in the list; otherwise each stage is judged by its own timing.
 */
import { formatDuration } from '@/renderer/research/foundation/formats'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { StageTiming, StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { serverTime } from '@/renderer/research/foundation/server-time'
import { asRecord } from '@/renderer/research/results/records/readers'
import type { TextTriple } from '@/renderer/research/results/records/text'
import {
  currentStageState,
  elapsedOf,
  isLive,
  isTime,
  reportedStageOf,
  stateByPosition,
  timingOf,
  type RunStage,
  type StageState,
} from './stage-timing'

type Stage = readonly [key: string, label: TextTriple]

const BACKTEST_STAGES: readonly Stage[] = [
  ['task_start', ['任务开始', '任務開始', 'Task started']],
  ['queued', ['等待计算资源', '等待計算資源', 'Waiting for compute resources']],
  ['validation', ['校验策略与参数', '驗證策略與參數', 'Validating strategy and parameters']],
  ['engine_start', ['提交并启动回测引擎', '提交並啟動回測引擎', 'Starting the backtest engine']],
  ['market_init', ['加载行情并初始化账户', '載入行情並初始化帳戶', 'Loading market data and initializing account']],
  ['simulation', ['按交易日执行回测', '按交易日執行回測', 'Running the backtest by trading day']],
  ['summary', ['汇总指标与交易记录', '彙總指標與交易紀錄', 'Summarizing metrics and trades']],
  ['complete', ['回测完成', '回測完成', 'Backtest complete']],
]

const FACTOR_BUILD_STAGE: Stage = ['factor_build', ['构建因子', '建構因子', 'Building factor']]

/**
 * The factor stage goes right after `queued`, which makes nine stages instead of eight.
 */
const FACTOR_BOUND_STAGES = BACKTEST_STAGES.flatMap((stage) =>
  stage[0] === 'queued' ? [stage, FACTOR_BUILD_STAGE] : [stage],
)

/**
 * An elapsed time without a start counts as done, as in `{ elapsed_ms: 2000 }`. Once there is a
 * start, only `finished_at` ends the stage.
 */
const isDone = (timing: StageTiming) =>
  Boolean(timing.finished_at) || (!timing.started_at && elapsedOf(timing) !== undefined)
const isUnderWay = (timing: StageTiming) => Boolean(timing.started_at) && !isDone(timing)

/**
 * A report or a timing of `factor_build` is enough, even without a binding. That keeps the key in
 * the chosen list, so a run that reports it is not shown as being in an unknown stage.
 */
function isFactorBound(run: StrategyBacktest): boolean {
  const { started_at, finished_at, elapsed_ms } = timingOf(run, 'factor_build')
  return (
    [run.factor_binding, run.factor_version_snapshot].some((record) => Object.keys(asRecord(record)).length > 0) ||
    reportedStageOf(run) === 'factor_build' ||
    Boolean(started_at || finished_at || elapsed_ms != null)
  )
}

/**
 * The running stage counts up to `now`; others prefer the recorded elapsed time over finish minus
 * start. `Math.max` stops a clock difference from giving a negative time, but lets NaN through
 * when a time is missing.
 */
function durationOf(timing: StageTiming, isRunningNow: boolean, now: number): string {
  const since = (end: number) => Math.max(0, end - serverTime(timing.started_at))
  if (isRunningNow && isTime(timing.started_at) && !timing.finished_at) return formatDuration(since(now))
  return formatDuration(elapsedOf(timing) ?? since(serverTime(timing.finished_at)))
}

export function strategyStageModel(run: StrategyBacktest, now: number) {
  const { t } = useI18n()
  const factorBound = isFactorBound(run)
  const list = factorBound ? FACTOR_BOUND_STAGES : BACKTEST_STAGES
  const keys = list.map(([key]) => key)
  const reported = reportedStageOf(run)

  // Without a reported stage the timings decide, provided that they point at exactly one.
  const underWay = keys.filter((key) => isUnderWay(timingOf(run, key)))
  const inferred = !reported && underWay.length === 1 ? underWay[0] : undefined

  // A reported stage that is not in the list gives undefined here and is returned as
  // `unknownStage`; the timings are not consulted in its place.
  function findCurrentStage(): string | undefined {
    if (reported) return keys.includes(reported) ? reported : undefined
    if (!isLive(run)) return undefined
    const isWaiting = run.status === 'queued' || (run.execution_phase === 'authorizing' && underWay.includes('queued'))
    return isWaiting ? 'queued' : inferred
  }
  const currentStage = findCurrentStage()

  // Without a current stage, a failed run with `queued` done and `validation` started shows them
  // as complete and failed, and the rest as pending. Under a status that is neither live nor an
  // ending, the inferred stage stays pending too.
  function stateOf(key: string, position: number): StageState {
    if (currentStage || run.status === 'succeeded')
      return stateByPosition(run, position, keys.indexOf(currentStage ?? ''))
    if (isDone(timingOf(run, key))) return 'complete'
    const ending = currentStageState(run)
    return key === inferred && ending !== 'active' ? ending : 'pending'
  }

  const stages = list.map(([key, label], position): RunStage => ({
    key,
    label: t(...label),
    state: stateOf(key, position),
    duration: durationOf(timingOf(run, key), key === currentStage && isLive(run), now),
    isCurrent: key === currentStage && run.status !== 'succeeded',
  }))
  return { stages, currentStage, unknownStage: reported && !currentStage ? reported : undefined, factorBound }
}

export const backtestProgressTicking = (run: StrategyBacktest): boolean =>
  isLive(run) && (isTime(run.created_at) || Boolean(timingOf(run, reportedStageOf(run)).started_at))
