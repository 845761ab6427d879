/*
 * Turns run records into the plain rows that a history picker can render, in the order the runs
 * came in. Each row carries the date and status as ready text, plus their joined description and a
 * small state word for the dot. Nothing is cached, so a changed list or locale needs a fresh call.
 */
import { formatServerDateTime } from '@/renderer/research/foundation/formats'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { runStatusLabel } from '@/renderer/research/results/records/labels'
import { isActiveRunStatus, runIdOf } from '@/renderer/research/results/records/readers'
import { displayText } from '@/renderer/research/results/records/text'
import type { RunKind } from './run-api'
import { isCancelledStatus } from './run-facts'

function dateText(kind: RunKind, { created_at: createdAt, id }: ResearchRun, locale: string): string {
  // Used when no date can be formatted: a factor run then shows at most the first 12 characters of
  // its id.
  const otherwise = kind === 'strategy' ? displayText(createdAt) : String(id ?? '').slice(0, 12)
  return formatServerDateTime(createdAt, locale) ?? otherwise
}

function dotState(kind: RunKind, status: string | undefined): string {
  if (status === 'succeeded' || status === 'failed') return status
  if (isActiveRunStatus(status)) return 'running'
  // A status that is neither finished nor active reads as cancelled for a factor run, but as
  // queued for a backtest.
  return kind === 'factor' || isCancelledStatus(status) ? 'cancelled' : 'queued'
}

/** What the history picker shows of each run. */
export function historyEntries(kind: RunKind, runs: readonly ResearchRun[], locale: string) {
  const separator = kind === 'factor' && locale !== 'en' ? '，' : ' · '
  return runs.map((run) => {
    const date = dateText(kind, run, locale)
    const status = runStatusLabel(run.status, locale)
    return {
      id: runIdOf(run) ?? '',
      date,
      status,
      state: dotState(kind, run.status),
      description: date + separator + status,
    }
  })
}
