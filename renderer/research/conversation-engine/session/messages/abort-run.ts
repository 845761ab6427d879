import { until } from '@vueuse/core'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { conversationShowing } from '../on-screen'
import { holdLine } from './turns'

const RUN_END_LIMIT_MS = 10_000

/** How often each conversation was stopped. */
const stops = new Map<string, number>()

/** Tells whether it was stopped since. What has waited until then would start another run. */
export function noteStop(sessionId: string): () => boolean {
  const before = stops.get(sessionId)
  return () => stops.get(sessionId) !== before
}

/** Stops the run, or the question for which it waits. What is written from now on goes out once it has ended. */
export function abortRun(...request: Parameters<typeof sessionsApi.abort>): Promise<unknown> {
  const [sessionId] = request
  stops.set(sessionId, (stops.get(sessionId) ?? 0) + 1)
  const aborted = sessionsApi.abort(...request)
  holdLine(
    sessionId,
    aborted.then(
      () => atRest(sessionId),
      () => {},
    ),
  )
  return aborted
}

/** Nobody sees the run end in a conversation that was left, so there the whole time passes. */
function atRest(sessionId: string): Promise<unknown> {
  const isAtRest = () => {
    const core = conversationShowing(sessionId)?.core
    return Boolean(core?.state.session) && !core?.derived.busy
  }
  return until(isAtRest).toBe(true, { timeout: RUN_END_LIMIT_MS, flush: 'pre' })
}
