/*
 * Works out the stages of a factor analysis: state, duration and which one is current. The current
 * stage comes from the status and the run's report, and the states follow from its position in the
 * fixed list. Unlike for a backtest, timings are not used to infer a stage that is under way. The
 * first stage stands for the wait in the queue and is timed from the run's creation.
 */
import { formatDuration } from '@/renderer/research/foundation/formats'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { FactorAnalysis, StageTiming } from '@/renderer/research/foundation/records/runs'
import { serverTime } from '@/renderer/research/foundation/server-time'
import { asRecord } from '@/renderer/research/results/records/readers'
import type { TextTriple } from '@/renderer/research/results/records/text'
import { isCancelledStatus } from '../run/run-facts'
import { elapsedOf, isLive, isTime, reportedStageOf, stateByPosition, timingOf, type RunStage } from './stage-timing'

const FACTOR_STAGES: readonly (readonly [key: string, label: TextTriple])[] = [
  ['task_start', ['任务排队', '任務排隊', 'Queued']],
  ['factor_build', ['构建因子', '建構因子', 'Building factor']],
  ['market_data', ['对齐行情', '對齊行情', 'Loading market data']],
  ['clean', ['清洗标准化', '清洗標準化', 'Cleaning and normalizing']],
  ['returns', ['计算收益', '計算收益', 'Calculating returns']],
  ['grouping', ['因子分组', '因子分組', 'Grouping factors']],
  ['analysis', ['收益与 IC', '收益與 IC', 'Returns and IC']],
  ['summary', ['汇总图表', '彙總圖表', 'Preparing charts']],
  ['complete', ['分析完成', '分析完成', 'Analysis complete']],
]

const STAGE_KEYS = FACTOR_STAGES.map(([key]) => key)

const isUnderWay = (timing: StageTiming) => isTime(timing.started_at) && !isTime(timing.finished_at)

/**
 * The status comes first: a queued run is in `task_start` whatever stage it reports. An unlisted
 * stage gives undefined.
 */
function currentFactorStage(run: FactorAnalysis): string | undefined {
  const { status } = run
  const reported = reportedStageOf(run)
  if (status === 'queued' || (status === 'running' && run.execution_phase === 'authorizing' && !reported))
    return 'task_start'
  if (reported) return STAGE_KEYS.includes(reported) ? reported : undefined

  const hasEnded = status === 'succeeded' || status === 'failed' || isCancelledStatus(status)
  const timings = Object.values(asRecord(run.progress?.stage_timings))
  // A run that ended with no start time, neither its own nor a stage's, never left the queue, so
  // it ended in `task_start`. With a start time but no report, the place where it ended stays
  // unknown.
  const hasStarted = [run, ...timings].some((record) => isTime(asRecord(record).started_at))
  return hasEnded && !hasStarted ? 'task_start' : undefined
}

/** The wait in the queue has no timing of its own: it lasts until the factor starts building. */
function queueEnd(run: FactorAnalysis, now: number): number {
  const buildStart = timingOf(run, 'factor_build').started_at
  if (isTime(buildStart)) return serverTime(buildStart)
  // NaN means that the end of the wait is not known, as when a later stage is reported without a
  // build start.
  if (currentFactorStage(run) !== 'task_start') return NaN
  return isLive(run) ? now : serverTime(run.finished_at)
}

/**
 * A run created at 0 s and still queued at 75 s gives 75 s for `task_start`. A later stage counts
 * up to `now` only while the run reports it and it is under way; after that its recorded elapsed
 * time takes precedence over finish minus start.
 */
function factorStageDuration(key: string, run: FactorAnalysis, now: number): string {
  if (key === 'task_start') return formatDuration(queueEnd(run, now) - serverTime(run.created_at))
  const timing = timingOf(run, key)
  const start = serverTime(timing.started_at)
  if (isLive(run) && reportedStageOf(run) === key && isUnderWay(timing)) return formatDuration(now - start)
  return formatDuration(elapsedOf(timing) ?? serverTime(timing.finished_at) - start)
}

export function factorStages(run: FactorAnalysis, now: number): RunStage[] {
  const { t } = useI18n()
  // With no current stage the position is -1, which no stage has: all are pending, or all complete
  // if the run succeeded.
  const currentPosition = STAGE_KEYS.indexOf(currentFactorStage(run) ?? '')
  return FACTOR_STAGES.map(([key, label], position) => ({
    key,
    label: t(...label),
    state: stateByPosition(run, position, currentPosition),
    duration: factorStageDuration(key, run, now),
    isCurrent: position === currentPosition && run.status !== 'succeeded',
  }))
}

/**
 * Tells whether a figure still changes with time. Without a readable creation time, the current
 * stage must have a start to count from.
 */
export const factorProgressTicking = (run: FactorAnalysis): boolean =>
  isLive(run) && (isTime(run.created_at) || isUnderWay(timingOf(run, currentFactorStage(run) ?? '')))
