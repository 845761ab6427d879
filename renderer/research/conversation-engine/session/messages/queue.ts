import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import type { ComposerPlace, MessageSnapshot } from '../../drafts/composer-draft'
import { changeComposer, composerAt } from '../../drafts/composer-store'
import type { QueuedMessage } from '@/renderer/research/foundation/records/sessions'
import { appendReferences } from '../../references/message-references'
import type { BusyActions } from '../busy-actions'
import { conversationShowing } from '../on-screen'
import { isRunning, type SessionState } from '../state'
import type { SessionCore } from '../core'
import { sentence, type SentenceName } from '../../sentences'
import { abortRun } from './abort-run'
import { isModelRefused, newMessage } from './message-rules'
import type { ModelConfig } from './model-config'
import { sentAfter } from './read-back'

/** The run has ended by itself, or by a stop whose response was lost. */
function ifNothingRuns(error: unknown): void {
  if (!(error instanceof ApiError) || errorCodeOf(error.payload) !== 'session_no_active_run') throw error
}

/** Queued messages, and unsent ones awaiting the user's decision. */
export function createQueue(core: SessionCore, busyActions: BusyActions, modelConfig: ModelConfig) {
  const { state } = core

  core.onReset(() => {
    state.stopRequest = null
  })

  async function stop(): Promise<boolean> {
    const { session } = state
    if (!session || core.derived.stopping) return false
    const isCurrent = core.capture()
    const request = { runId: null }
    state.stopRequest = request
    // What waits here would start another run.
    state.snapshots = state.snapshots.map((snapshot) =>
      snapshot.status === 'waiting' ? { ...snapshot, status: 'failed', error: sentence('notSent') } : snapshot,
    )
    const abort = () => abortRun(session.id).catch(ifNothingRuns)
    const runId = session.active_run_id
    const isDone = () => state.session?.active_run_id !== runId || !isRunning(state.runs.get(runId ?? ''))
    const isAccepted = await busyActions.runBusyAction('stop', 'stopRun', abort, { isUrgent: true, isDone })
    if (isCurrent() && state.stopRequest === request) {
      // The stopping state now lasts until that run has ended.
      state.stopRequest = isAccepted && runId ? { runId } : null
    }
    return isAccepted
  }

  async function changeQueue(
    command: SentenceName,
    change: (sessionId: string) => Promise<unknown>,
    isDone?: () => boolean,
  ): Promise<boolean | undefined> {
    const { session } = state
    return session ? busyActions.runBusyAction('queue', command, () => change(session.id), { isDone }) : undefined
  }

  const queued = (id: string) => state.queue.messages.find((message) => message.id === id)

  /** The service does not have it yet. */
  const waiting = (id: string) =>
    state.snapshots.find(({ request_id, status }) => request_id === id && status === 'waiting')

  /** Takes a waiting message back into the composer, or to the unsent messages if that is in use by then. */
  async function editQueued(message: QueuedMessage): Promise<boolean> {
    const unsent = waiting(message.id)
    if (unsent) return restoreSnapshot(unsent)
    const { composerPlace: place } = core
    const isWaiting = message.status === 'pending' || message.status === 'rejected'
    if (!state.session || !place || core.derived.busyAction || !isFree(place) || !isWaiting) return false
    const isCurrent = core.captureSession()
    const copy = copyOf(message, state)
    let isRestored = false

    await changeQueue('editQueued', async (sessionId) => {
      // Store the text first: once the message is removed, the service no longer has it. If the removal fails, only the
      // conversation can tell whether the message has begun, is still queued or was removed by an earlier attempt.
      changeComposer(place, ({ snapshots }) => ({ snapshots: [...withoutCopy(snapshots, message.id), copy] }))
      await removeQueued(sessionId, message.id)
      changeComposer(place, (content) => {
        const snapshots = withoutCopy(content.snapshots, message.id)
        // A read has shown before the response that it is removed, and the user has dealt with it.
        if (snapshots.length === content.snapshots.length) return {}
        isRestored = isFree(place)
        return isRestored
          ? { draft: fullText(copy), snapshots }
          : { snapshots: [...snapshots, { ...copy, status: 'failed' }] }
      })
    })
    if (!isRestored || !isCurrent()) return false
    await restoreConfig(copy)
    return true
  }

  async function cancelQueued(messageId: string): Promise<boolean | undefined> {
    const unsent = waiting(messageId)
    if (unsent) {
      dismissSnapshot(unsent)
      return true
    }
    const { composerPlace: place } = core
    const isRemoved = await changeQueue(
      'cancelQueued',
      (sessionId) => removeQueued(sessionId, messageId),
      () => !queued(messageId),
    )
    // It may have been taken back before, without a response.
    if (isRemoved) changeComposer(place, ({ snapshots }) => ({ snapshots: withoutCopy(snapshots, messageId) }))
    return isRemoved
  }

  async function restoreSnapshot(snapshot: MessageSnapshot): Promise<boolean> {
    const isUnknown = snapshot.queue_id !== undefined && snapshot.status === 'uncertain'
    if (!isFree(core.composerPlace) || snapshot.status === 'sending' || isUnknown) return false
    state.draft = fullText(snapshot)
    dismissSnapshot(snapshot)
    await restoreConfig(snapshot)
    return true
  }

  function keepText(text: string, reason: string): void {
    if (isFree(core.composerPlace)) {
      state.draft = text
      state.error = reason
      return
    }
    const message: MessageSnapshot = {
      ...newMessage(text, state.config),
      delivery_mode: 'queue',
      status: 'failed',
      displaced: true,
      error: reason,
    }
    state.snapshots = [...state.snapshots, message]
  }

  /** Its model may no longer be offered. */
  async function restoreConfig({ model_id, thinking_level }: MessageSnapshot): Promise<void> {
    if (state.models.some(({ id }) => id === model_id)) await modelConfig.setConfig({ model_id, thinking_level })
  }

  function dismissSnapshot(snapshot: MessageSnapshot): void {
    if (snapshot.status === 'sending') return
    state.snapshots = state.snapshots.filter(({ request_id }) => request_id !== snapshot.request_id)
  }

  return {
    stop,
    cancelQueued,
    steerQueued: (id: string) =>
      changeQueue(
        'steerQueued',
        (sessionId) => sessionsApi.steerQueued(sessionId, id),
        () => queued(id)?.delivery_mode !== 'queue',
      ),
    resumeQueue: () => changeQueue('resumeQueue', (sessionId) => sessionsApi.resumeQueue(sessionId)),
    editQueued,
    restoreSnapshot,
    dismissSnapshot,
    keepText,
  }
}

/** Nothing is being written there. */
function isFree(place: ComposerPlace | null): boolean {
  const { draft, workspace_uploads } = composerAt(place)
  return draft.trim() === '' && workspace_uploads.every(({ status }) => status === 'ready')
}

const fullText = ({ text, workspace_references, asset_references }: MessageSnapshot) =>
  appendReferences(text, workspace_references, asset_references)

/** It also leaves the screen at once, because the next read may fail. */
async function removeQueued(sessionId: string, messageId: string): Promise<void> {
  await sessionsApi.cancelQueued(sessionId, messageId)
  const state = conversationShowing(sessionId)?.core.state
  if (state) state.queue = { ...state.queue, messages: state.queue.messages.filter(({ id }) => id !== messageId) }
}

const withoutCopy = (snapshots: readonly MessageSnapshot[], messageId: string) =>
  snapshots.filter(({ queue_id }) => queue_id !== messageId)

/** Whether the message has been taken back or has begun is unknown until the service says so, or has been read. */
function copyOf(message: QueuedMessage, state: SessionState): MessageSnapshot {
  const { id, text, workspace_references, asset_references, thinking_level, delivery_mode, created_at } = message
  const messages = state.queue.messages.filter((queued) => queued.id !== id)
  return {
    request_id: randomUuid(),
    queue_id: id,
    text,
    workspace_references,
    asset_references,
    model_id: isModelRefused(runErrorMessage(message.error_code)) ? '' : message.model_id,
    delivery_mode,
    created_at,
    ...(thinking_level && { thinking_level }),
    sent_after: sentAfter(text, { ...state, queue: { ...state.queue, messages } }),
    status: 'uncertain',
  }
}
