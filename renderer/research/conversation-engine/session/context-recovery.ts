/*
 * Brings the open session's model context back into use: it reads the context, starts a job unless
 * one is already at work, polls until the job ends, then reads the context again and refreshes the
 * session. `state.contextWorking` admits one action at a time. The guard from
 * `core.captureSession()` is asked again before state is written after an await, so a late
 * response cannot change another session's state.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ContextJob, SessionContext } from '@/renderer/research/foundation/records/sessions'
import { errorText, type SessionCore } from './core'
import type { Refreshing } from './refreshing'
import { sentence } from '../sentences'

const POLL_MS = 1000

/** A session's model context can be lost; this starts the service's restore job and polls it. */
export function createContextRecovery(core: SessionCore, refreshing: Refreshing) {
  const { state } = core

  core.onReset(() => {
    state.contextWorking = false
  })

  async function contextAction(kind: 'ensure' | 'restore'): Promise<SessionContext | null> {
    const { session } = state
    if (!session || state.contextWorking) return null
    const isCurrent = core.captureSession()
    state.contextWorking = true
    state.error = ''
    try {
      const context = await sessionsApi.sessionContext(session.id)
      if (!isCurrent()) return null
      state.context = context
      // A job already at work is followed, whichever kind was asked for, so no second one starts
      // beside it.
      let job = isAtWork(context.job) ? context.job : await startJob(kind, session.id, context.revision)
      while (isCurrent() && isAtWork(job)) {
        state.context = { ...state.context, state: 'recovering', job }
        await new Promise((next) => setTimeout(next, POLL_MS))
        if (!isCurrent()) return null
        job = await sessionsApi.sessionContextJob(job.id)
      }
      if (!isCurrent()) return null
      const result = await sessionsApi.sessionContext(session.id)
      if (!isCurrent()) return null
      // Stored before a failed job throws, so the catch block judges the context that the service
      // reports last.
      state.context = result
      if (job?.status === 'failed') throw new Error(failureOf(job))
      await refreshing.refresh(true)
      return result
    } catch (error) {
      if (!isCurrent()) return null
      state.error = errorText(error)
      // The user has moved on, so stop polling.
      if (state.context?.state === 'recovering') state.context = { ...state.context, state: 'unavailable', job: null }
      return null
    } finally {
      // A stale action leaves the flag alone, since by now it may belong to an action of another
      // session.
      if (isCurrent()) state.contextWorking = false
    }
  }

  return { contextAction, recoverContext: () => contextAction('restore') }
}

/**
 * An unknown status counts as at work and keeps the polling going; a missing job does not.
 */
const isAtWork = (job: ContextJob | null | undefined): job is ContextJob =>
  Boolean(job) && job!.status !== 'completed' && job!.status !== 'failed'

function startJob(kind: 'ensure' | 'restore', sessionId: string, revision: number): Promise<ContextJob> {
  const start = kind === 'ensure' ? sessionsApi.ensureSessionContext : sessionsApi.restoreSessionContext
  return start(sessionId, { request_id: randomUuid(), expected_revision: revision })
}

const failureOf = ({ error, reason }: ContextJob): string =>
  (typeof error === 'string' ? error : error?.message) || reason || sentence('contextNotRestored')
