/*
 * Holds the timing rules for watching a sandbox, as pure functions that read no clock themselves.
 * Callers pass the current time on the service's clock, or the time left, in milliseconds.
 */
import type { SandboxInfo } from '@/renderer/research/foundation/sandbox/sandbox-info'

const BUSY_DELAY_MS = 5000
const QUIET_DELAY_MS = 30_000
const BACKOFF_MS = [10_000, 20_000, 40_000, 60_000]
const METRICS_MAX_AGE_MS = 15_000

/**
 * Null, missing and unreadable times all come out as undefined, so callers need a single check.
 */
export function parseTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '')
  return Number.isNaN(time) ? undefined : time
}

export const isOnline = (info: SandboxInfo): boolean => info.state === 'running' || info.state === 'idle'

/** On the service's clock. */
export const idleDeadlineOf = (info: SandboxInfo | undefined): number | undefined =>
  info?.state === 'idle' ? parseTime(info.idle_deadline_at) : undefined

/**
 * Without a readable sample time the age counts as zero, and the service's own flag decides.
 */
export const areMetricsStale = ({ metrics }: SandboxInfo, serverNow: number): boolean =>
  metrics !== null && (metrics.stale || serverNow - (parseTime(metrics.sampled_at) ?? serverNow) > METRICS_MAX_AGE_MS)

export const isPrewarming = (info: SandboxInfo, serverNow: number): boolean =>
  (parseTime(info.prewarm_until) ?? serverNow) > serverNow

/** `untilDeadline` is the time left to an idle deadline that no read has seen pass yet. */
export function pollDelay(info: SandboxInfo | undefined, hasActiveRun: boolean, untilDeadline?: number): number {
  const isBusy = hasActiveRun || ['starting', 'running', 'stopping'].includes(info?.state ?? '')
  // Comes before the busy pace, so a deadline that has fallen due asks for a read at once.
  if (untilDeadline !== undefined && untilDeadline <= 0) return 0
  return isBusy ? BUSY_DELAY_MS : Math.min(QUIET_DELAY_MS, untilDeadline ?? Infinity)
}

/** Only network and server failures slow the polling down. */
export const backsOff = (status: unknown): boolean =>
  status === 0 || (typeof status === 'number' && status >= 500 && status <= 599)

/**
 * Expects at least one failure: the first waits 10 s, the fourth and later ones 60 s.
 */
export const backoffDelay = (failures: number): number => BACKOFF_MS[Math.min(failures, BACKOFF_MS.length) - 1]
