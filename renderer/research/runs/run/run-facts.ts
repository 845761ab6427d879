import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { localizeKnownMessage } from '@/renderer/research/foundation/messages/lookups'
import type { ResearchRun, RunBase } from '@/renderer/research/foundation/records/runs'
import { asRecord } from '@/renderer/research/results/records/readers'
import type { RunKind } from './run-api'

export const isCancelledStatus = (status: unknown): boolean => status === 'cancelled' || status === 'canceled'

export const hasRunId = (run: RunBase | undefined, id: string): boolean =>
  [run?.id, run?.run_id].some((own) => own != null && String(own) === id)

/** True for a backtest that a tuning batch ran for one of its candidates. */
export const isTuningRun = (run: RunBase): boolean =>
  (Boolean(run.purpose) && run.purpose !== 'backtest') ||
  [run, run.origin].some((source) => source?.tuning_id || source?.tuning_task_id || source?.tuning_candidate_id)

/** What the failure card shows. `backtestFallback` stands in when a backtest's error has no text. */
export function runFailure(kind: RunKind, { error }: ResearchRun, backtestFallback: string) {
  const { message, diagnostic } = asRecord(error)
  const text = [error, message].find((candidate) => typeof candidate === 'string') ?? ''
  return {
    summary:
      kind === 'factor' ? resolveErrorMessage(text, '') : (localizeKnownMessage(text) ?? text) || backtestFallback,
    diagnostic: typeof diagnostic === 'string' ? diagnostic : '',
  }
}
