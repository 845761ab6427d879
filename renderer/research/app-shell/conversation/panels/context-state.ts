/*
 * Tells whether a context job is still in progress and reduces the possible sources of a context
 * failure to one message.
 */
import type { ContextJob, SessionContext } from '@/renderer/research/foundation/records/sessions'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'

const ACTIVE_JOB = ['pending', 'running', 'queued', 'retry', 'retryable']

export const isJobActive = (job: ContextJob | null | undefined): boolean =>
  Boolean(job) && ACTIVE_JOB.includes(job!.status)

/** Why the conversation's context is unavailable. */
export function contextFailure({ job, reason }: SessionContext, error: string): string {
  if (error) return error
  const failure = job?.error
  // The job's error may be an object or a bare code. A null one also has typeof 'object', so the
  // truthiness check sends it to the second form.
  const { code, message } = typeof failure === 'object' && failure ? failure : { code: failure, message: undefined }
  return runErrorMessage(job?.error_code || code || job?.reason || reason, message)
}
