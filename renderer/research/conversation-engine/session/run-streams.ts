/*
 * Follows the open session's runs through event streams and folds each event into the state. An
 * event first updates its run, then any input request or steering message, and the page hears of
 * it last. News that needs a fresh read goes to one listener, the refresh, which in turn asks for
 * streams to be opened or closed. Session copies are handed to the copy streams instead.
 */
import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import type { ConversationMessage, UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import { streamRunEvents } from '../runs/event-stream'
import type { ConversationRunEvent } from '../runs/event'
import { normalizeRun } from '../runs/normalize-run'
import { isTerminalRunStatus, type RunSource } from '@/renderer/research/foundation/records/conversation-run'
import { applyRunEvent } from '../runs/reducer/apply-run-event'
import { filledText } from '../runs/values'
import { normalizeAssetReferences, normalizeWorkspaceReferences } from '../references/reference-lists'
import type { CopyStreams } from './copy-streams'
import { errorText, type SessionCore } from './core'
import { isOpenInput, mergeInput } from './input-rules'
import type { SessionList } from './session-list'
import { isSessionOperation, isWatched } from './state'

/**
 * After these events takeInputEvent also asks for a refresh; other input events change just the
 * local state.
 */
const SETTLED_INPUT = ['user_input_cancelled', 'user_input_answered', 'user_input_delivered', 'user_input_stale']

/** The session has changed on the service, one of its runs has ended, or a stream has closed. */
type StreamNews = 'session-changed' | 'run-ended' | 'closed'

export type RunStreams = ReturnType<typeof createRunStreams>

/** Event streams of the open session's runs, at most one per run. */
export function createRunStreams(core: SessionCore, sessionList: SessionList, copyStreams: CopyStreams) {
  const { state } = core
  const streams = new Map<string, AbortController>()
  // Does nothing until onNews sets the listener; a second listener would replace the first.
  let report: (news: StreamNews) => void = () => {}

  core.onReset(() => {
    closeRunStreams(() => true)
    state.connectionFailure = null
  })

  // The entry goes before the abort, so the same run can be opened again at once.
  function closeRunStreams(isOver: (runId: string) => boolean): void {
    for (const [runId, stream] of streams) {
      if (!isOver(runId)) continue
      streams.delete(runId)
      stream.abort()
    }
  }

  /** Follows an active run, as a chat run or as a session copy. */
  function followActiveRun(active: RunSource): void {
    // The held status wins, so an older response that still calls an ended run active opens no
    // stream.
    if (isTerminalRunStatus(state.runs.get(active.id)?.status ?? active.status)) return
    if (!isSessionOperation(active)) {
      openRunStream(active.id)
      return
    }
    // Needs an open session. Any command other than fork counts as a clone, and isAwaited is
    // passed uncalled because the answer matters when the copy ends.
    copyStreams.followCopy({
      runId: active.id,
      sourceSessionId: state.session!.id,
      kind: active.command === 'fork' ? 'fork' : 'clone',
      targetSessionId: active.target_session_id,
      isAwaited: core.isUntouched,
      after: active.last_seq,
    })
  }

  function openRunStream(runId: string): void {
    const held = state.runs.get(runId)
    if (streams.has(runId) || isTerminalRunStatus(held?.status)) return
    const stream = new AbortController()
    streams.set(runId, stream)
    const { session } = state
    const isCurrent = core.captureSession()
    // Refreshes replace the session object, so the path revision is compared instead: a moved path
    // makes this stream's events obsolete.
    const isLive = () =>
      !stream.signal.aborted && isCurrent() && state.session?.path_revision === session?.path_revision

    const onEvent = (event: ConversationRunEvent) => {
      const run = state.runs.get(runId)
      if (!isLive() || isTerminalRunStatus(run?.status)) return
      // An event may arrive for a run that the state does not hold yet, so a running one is made
      // up to receive it.
      const next = applyRunEvent(run ?? normalizeRun({ id: runId, status: 'running' }), event)
      // The map is replaced because the state is shallowly reactive, and a change inside the old
      // map would go unnoticed.
      if (next !== run) state.runs = new Map(state.runs).set(runId, next)
      if (event.type.startsWith('user_input_')) takeInputEvent(event)
      if (event.type === 'steering_applied') addSteeringMessage(runId, event)
      if (isTerminalRunStatus(event.type)) endRun(runId)
      if (session) core.page.onRunEvent(event, { sessionId: session.id, runId })
    }
    const onReconnect = () => {
      if (isLive()) report('session-changed')
    }
    const onConnection = (isConnected: boolean) => {
      if (isConnected && isLive()) clearFailure(runId)
    }
    const fetchEvents = (url: string, init: RequestInit) => fetch(url, init)
    // Starts from the last sequence number held, if there is one.
    streamRunEvents(runId, onEvent, stream.signal, fetchEvents, held?.last_seq, onReconnect, onConnection)
      .catch((error) => {
        // A rejected token signs the user out, so no further error is shown.
        if (!isLive() || !isWatched(state, runId) || error instanceof UnauthorizedError) return
        state.connectionFailure = { runId, message: errorText(error) }
      })
      .finally(() => {
        // The run may have a newer stream by now. Without the comparison, the old one would remove
        // its successor's entry, and a further stream could open beside it.
        if (streams.get(runId) === stream) streams.delete(runId)
        // Checks the session rather than isLive, so an aborted stream also leads to a scheduled
        // refresh.
        if (isCurrent()) report('closed')
      })
  }

  function clearFailure(runId: string): void {
    if (state.connectionFailure?.runId === runId) state.connectionFailure = null
  }

  function endRun(runId: string): void {
    clearFailure(runId)
    report('run-ended')
    void sessionList.loadSessions()
  }

  function takeInputEvent(event: ConversationRunEvent): void {
    // A refresh compares this count before and after its read. If it goes from 4 to 5 meanwhile,
    // the inputs in that response are ignored, as they may predate this event.
    core.inputChanges++
    const input = event.user_input as UserInputRequest | undefined
    if (input?.id) {
      state.inputs = mergeInput(state.inputs, input)
      state.isHeldForInput = state.inputs.some(isOpenInput)
    }
    if (SETTLED_INPUT.includes(event.type)) report('session-changed')
  }

  /** A steering message joins the conversation once the agent has applied it. */
  function addSteeringMessage(runId: string, event: ConversationRunEvent): void {
    const content = filledText(event.text) ?? filledText(event.content) ?? filledText(event.message)
    if (!content) return
    // The substitute id is the same whenever the event is repeated: sequence 7 of run r1 gives
    // steer:r1:7, so a replay adds no second message.
    const id = filledText(event.message_id) ?? `steer:${runId}:${event.seq}`
    const workspace = normalizeWorkspaceReferences(event.workspace_references)
    const assets = normalizeAssetReferences(event.asset_references)
    // Empty lists are left out, or they would overwrite the references of a message already shown.
    const references = {
      ...(workspace.length > 0 && { workspace_references: workspace }),
      ...(assets.length > 0 && { asset_references: assets }),
    }
    // The pending prefix is ignored, so pending:m1 and m1 are one message; it keeps its own id and
    // text and gains the references.
    const isSame = (message: ConversationMessage) => withoutPending(message.id) === withoutPending(id)
    state.messages = state.messages.some(isSame)
      ? state.messages.map((message) => (isSame(message) ? { ...message, ...references } : message))
      : [
          ...state.messages,
          { id, role: 'user', content, run_id: runId, delivery_mode: 'steer', event_seq: event.seq, ...references },
        ]
  }

  return {
    followActiveRun,
    openRunStream,
    closeRunStreams,
    dismissConnectionError() {
      state.connectionFailure = null
    },
    /** For the refresh, which opens streams itself and so cannot be called by them. */
    onNews(listener: typeof report) {
      report = listener
    },
  }
}

const withoutPending = (id: string) => id.replace(/^pending:/, '')
