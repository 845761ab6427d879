/*
 * Turns each click on a run's rating into a displayed value and a queued request. The click is put
 * in `pending` and `state.feedback` before its request joins the run's chain, and ratings read
 * from the service later pass through withPendingRatings, which lays the pending ones over them
 * until both agree.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { Rating } from '@/renderer/research/foundation/records/sessions'
import { errorText, type SessionCore } from './core'

export type Feedback = ReturnType<typeof createFeedback>

/** Run ratings: shown optimistically, saved in click order. */
export function createFeedback(core: SessionCore) {
  const { state } = core
  const chains = new Map<string, Promise<void>>()
  // Number of the latest click for each run: if click 1 fails after click 2 was made, its failure
  // must not undo what click 2 shows.
  const clicks = new Map<string, number>()
  /** Ratings that the service has not confirmed yet; null clears a rating. */
  const pending = new Map<string, Rating | null>()

  core.onReset(() => pending.clear())
  core.onClear(() => chains.clear())

  function show(runId: string, rating: Rating | null): void {
    state.feedback = withRating(new Map(state.feedback), runId, rating)
  }

  async function sendFeedback(runId: string, clicked: Rating): Promise<void> {
    const { session } = state
    if (!session) return
    const isCurrent = core.captureSession()
    const click = (clicks.get(runId) ?? 0) + 1
    clicks.set(runId, click)
    const previous = state.feedback.get(runId) ?? null
    // Clicking the rating already shown clears it.
    const rating = previous === clicked ? null : clicked
    pending.set(runId, rating)
    show(runId, rating)

    const save = async () => {
      // A save may wait behind earlier ones; after a change of account it must not go out under
      // the new token.
      if (!core.isTokenCurrent) return
      try {
        await sessionsApi.feedback(session.id, { run_id: runId, rating })
      } catch (error) {
        if (!isCurrent() || clicks.get(runId) !== click) return
        pending.set(runId, previous)
        show(runId, previous)
        state.error = errorText(error)
      }
    }
    const saved = (chains.get(runId) ?? Promise.resolve()).then(save)
    chains.set(runId, saved)
    await saved
  }

  /** The service's ratings merged with the pending ones. */
  function withPendingRatings(ratings: Map<string, Rating>): Map<string, Rating> {
    for (const [runId, rating] of pending) {
      // A missing rating counts as null, so a pending removal is confirmed once the service no
      // longer lists the run.
      if ((ratings.get(runId) ?? null) === rating) pending.delete(runId)
      else withRating(ratings, runId, rating)
    }
    return ratings
  }

  return { sendFeedback, withPendingRatings }
}

function withRating(ratings: Map<string, Rating>, runId: string, rating: Rating | null): Map<string, Rating> {
  if (rating) ratings.set(runId, rating)
  else ratings.delete(runId)
  return ratings
}
