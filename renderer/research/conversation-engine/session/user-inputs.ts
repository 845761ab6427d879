/*
 * Sends the user's answer to a question, or cancels the question by aborting its run. Both
 * commands first check that the question belongs to the open session and its current path, then
 * run as a busy action. A response changes the state only if that session is still current.
 * Failures are thrown to the caller.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { askAgent } from '@/renderer/research/foundation/open-texts'
import type {
  AnsweredUserInput,
  UserInputAnswer,
  UserInputRequest,
} from '@/renderer/research/foundation/records/sessions'
import type { BusyActions } from './busy-actions'
import type { SessionCore } from './core'
import { isOpenInput, mergeInput } from './input-rules'
import { abortRun, noteStop } from './messages/abort-run'
import type { RunStreams } from './run-streams'
import { sentence } from '../sentences'

/** Answers the agent's questions, or cancels them together with their run. */
export function createUserInputs(core: SessionCore, busyActions: BusyActions, runStreams: RunStreams) {
  const { state } = core

  // A missing path and a null path count as the same.
  const isOnPath = ({ session_id, path_id }: UserInputRequest) =>
    session_id === state.session?.id && (path_id ?? null) === (state.session.current_path_id ?? null)

  async function answer(
    request: UserInputRequest,
    answers: Record<string, UserInputAnswer>,
    requestId: string,
  ): Promise<void> {
    const { session } = state
    if (!session) return
    if (!isOnPath(request)) throw new Error(sentence('questionMoved'))
    core.page.showEnd()
    // Taken before the first wait, so that the response can be matched with the session that was
    // open when the user answered.
    const isCurrent = core.captureSession()
    core.inputChanges++
    const isStopped = noteStop(session.id)
    const send = async () => {
      // The question has ended with its run.
      if (isStopped()) return
      const body = { version: request.version, request_id: requestId, answers }
      const answered = await sessionsApi.answerUserInput(session.id, request.id, body)
      // The service has the answer by now. If the user has moved to another session or path, only
      // the screen update is skipped.
      if (isCurrent() && isOnPath(request)) takeAnswer(request, answered)
    }
    // The wait for `saved` happens inside the busy action, so the page is already busy before the
    // answer is sent.
    const isDone = await askAgent((saved) =>
      busyActions.runBusyAction('answer', 'answer', () => Promise.resolve(saved).then(send), { rethrow: true }),
    )
    if (!isDone) throw new Error(state.error || sentence('answerNotMade'))
  }

  function takeAnswer(asked: UserInputRequest, { request, run_id }: AnsweredUserInput): void {
    // All four must match before any state changes, so a response about another question leaves
    // the list as it was.
    const isSame =
      request?.id === asked.id &&
      request.session_id === asked.session_id &&
      (request.path_id ?? null) === (asked.path_id ?? null) &&
      request.run_id === asked.run_id
    if (!isSame) throw new Error(sentence('answerMismatch'))
    core.inputChanges++
    state.inputs = mergeInput(state.inputs, request)
    // Worked out from the merged list, because another question may still be open.
    state.isHeldForInput = state.inputs.some(isOpenInput)
    if (run_id) runStreams.openRunStream(run_id)
  }

  async function cancelInput(request: UserInputRequest): Promise<void> {
    const { session } = state
    if (!session) return
    if (!isOnPath(request)) throw new Error(sentence('pathChanged'))
    if (core.derived.busyAction) throw new Error(sentence('operationRunning'))
    const isCurrent = core.captureSession()
    // The run that asked ends with its question.
    const stopRequest = { runId: null }
    state.stopRequest = stopRequest
    try {
      const input = { user_input_id: request.id, version: request.version }
      const isDone = await busyActions.runBusyAction('cancel-input', 'stopRun', () => abortRun(session.id, input))
      if (!isDone) throw new Error(state.error || sentence('cancelNotMade'))
    } finally {
      if (isCurrent() && state.stopRequest === stopRequest) state.stopRequest = null
    }
  }

  return { answer, cancelInput }
}
