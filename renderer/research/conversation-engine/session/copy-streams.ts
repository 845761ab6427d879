import { isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'
import type { ConversationRunEvent } from '../runs/event'
import { streamRunEvents } from '../runs/event-stream'
import { filledText } from '../runs/values'
import { sentence } from '../sentences'
import type { SessionOperationKind } from './contract'
import type { SessionCore } from './core'
import { isOperationOpen } from './state'

/** The run in which the service copies or branches a session. */
export interface CopyRun {
  runId: string
  sourceSessionId: string
  kind: SessionOperationKind
  targetSessionId?: string
  /** Returns false once the user has moved on since the copy started. */
  isAwaited: () => boolean
  after?: number
}

/** A copy whose run has ended, with its last event. */
export interface EndedCopy extends CopyRun {
  end: ConversationRunEvent
  /** Returns false once its outcome no longer matters to this page. */
  isLive: () => boolean
}

export type CopyStreams = ReturnType<typeof createCopyStreams>

/** Event streams of the session copies in progress. They stay open while the user looks at another conversation. */
export function createCopyStreams(core: SessionCore) {
  const { state } = core
  const streams = new Map<string, AbortController>()
  const finished = new Set<string>()
  let reportEnd: (copy: EndedCopy) => Promise<void> = async () => {}

  core.onClear(() => {
    closeCopyStreams()
    finished.clear()
  })

  function closeCopyStreams(): void {
    for (const stream of streams.values()) stream.abort()
    streams.clear()
  }

  function followCopy(copy: CopyRun): void {
    const { runId } = copy
    if (streams.has(runId) || finished.has(runId) || !core.userId) return
    const stream = new AbortController()
    streams.set(runId, stream)
    void follow(copy, stream).finally(() => {
      if (streams.get(runId) === stream) streams.delete(runId)
    })
  }

  /** Follows the copy on the page again. Nothing happens while the service has not accepted it yet. */
  function followCopyAgain(): void {
    const copy = state.operationProgress
    if (!copy?.runId || !isOperationOpen(copy)) return
    const { runId, sourceSessionId, kind } = copy
    followCopy({ runId, sourceSessionId, kind, isAwaited: core.isUntouched })
  }

  async function follow(copy: CopyRun, stream: AbortController): Promise<void> {
    const { runId, sourceSessionId, kind, after } = copy
    const isLive = () => core.isTokenCurrent && !stream.signal.aborted
    const progress = { sourceSessionId, runId, kind }
    let { targetSessionId } = copy
    let end: ConversationRunEvent | undefined
    state.operationProgress = { ...progress, state: 'running' }

    const onEvent = (event: ConversationRunEvent) => {
      if (event.type === 'command_result') targetSessionId = filledText(event.target_session_id) ?? targetSessionId
      if (isTerminalRunStatus(event.type)) end = event
    }
    const fetchEvents = (url: string, init: RequestInit) => fetch(url, init)
    try {
      await streamRunEvents(runId, onEvent, stream.signal, fetchEvents, after)
    } catch {
      if (isLive() && state.operationProgress?.runId === runId) {
        state.operationProgress = { ...progress, state: 'unavailable', error: sentence('operationLineLost') }
      }
    }
    if (!end || !isLive()) return
    finished.add(runId)
    await reportEnd({ ...copy, targetSessionId, end, isLive })
  }

  return {
    followCopy,
    followCopyAgain,
    closeCopyStreams,
    /** For the session copies, which open the new session. That may follow another copy, so streams cannot call them. */
    onEnd(listener: typeof reportEnd) {
      reportEnd = listener
    },
  }
}
