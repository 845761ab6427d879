/*
 * Holds the rules shared by both stage models for reading a run's progress record and turning it
 * into stage states. Missing or malformed values become undefined, an empty string or an empty
 * record, so that callers need no checks of their own.
 */
import type { ResearchRun, StageTiming } from '@/renderer/research/foundation/records/runs'
import { asRecord } from '@/renderer/research/results/records/readers'
import { serverTime } from '@/renderer/research/foundation/server-time'
import { isCancelledStatus } from '../run/run-facts'

export type StageState = 'pending' | 'active' | 'complete' | 'failed' | 'cancelled'

export interface RunStage {
  key: string
  label: string
  state: StageState
  /** With Chinese units; see `localizeDurationUnits`. */
  duration: string
  isCurrent: boolean
}

export const isTime = (value: unknown): boolean => !Number.isNaN(serverTime(value))

export const isLive = ({ status }: ResearchRun): boolean => status === 'queued' || status === 'running'

export const timingOf = (run: ResearchRun, key: string): StageTiming => asRecord(run.progress?.stage_timings?.[key])

/**
 * Zero is a valid elapsed time, so callers must test for undefined rather than for a falsy value.
 */
export const elapsedOf = ({ elapsed_ms: ms }: StageTiming): number | undefined =>
  typeof ms === 'number' && Number.isFinite(ms) && ms >= 0 ? ms : undefined

export const reportedStageOf = ({ progress }: ResearchRun): string =>
  typeof progress?.stage === 'string' ? progress.stage.trim() : ''

/** The state of the stage that the run is in, or ended in. */
export function currentStageState({ status }: ResearchRun): StageState {
  if (status === 'failed') return 'failed'
  return isCancelledStatus(status) ? 'cancelled' : 'active'
}

/**
 * Stages before the current one count as complete even without timings. Success is tested first,
 * since `currentStageState` would call a succeeded run active. A position of -1 leaves all stages
 * pending.
 */
export function stateByPosition(run: ResearchRun, position: number, currentPosition: number): StageState {
  if (run.status === 'succeeded' || position < currentPosition) return 'complete'
  return position === currentPosition ? currentStageState(run) : 'pending'
}

/**
 * Success gives 100 whatever was reported. Otherwise 140 becomes 100, -5 becomes 0, and 99.9 is
 * rounded down to 99.
 */
export function percentOf({ status, progress }: ResearchRun): number | undefined {
  if (status === 'succeeded') return 100
  const percent = progress?.percent
  return typeof percent === 'number' && Number.isFinite(percent)
    ? Math.floor(Math.min(100, Math.max(0, percent)))
    : undefined
}
