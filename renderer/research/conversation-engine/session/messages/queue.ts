import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { releaseDraftStart } from '../../drafts/composer-store'
import type { QueuedMessage } from '@/renderer/research/foundation/records/sessions'
import { appendReferences } from '../../references/message-references'
import type { BusyActions } from '../busy-actions'
import { isRefused, type SessionCore } from '../core'
import { composerPlace } from './composer'
import { changeComposer, type ComposerContent } from './composer-changes'
import type { ModelConfig } from './model-config'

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
    if (!session || core.derived.stopping || core.derived.busyAction) return false
    const isCurrent = core.capture()
    const request = { runId: null }
    state.stopRequest = request
    const isAccepted = await busyActions.runBusyAction('stop', () => sessionsApi.abort(session.id).catch(ifNothingRuns))
    if (isCurrent() && state.stopRequest === request) {
      // The stopping state now lasts until that run has ended.
      const runId = session.active_run_id
      state.stopRequest = isAccepted && runId ? { runId } : null
    }
    return isAccepted
  }

  async function changeQueue(change: (sessionId: string) => Promise<unknown>): Promise<boolean | undefined> {
    const { session } = state
    return session ? busyActions.runBusyAction('queue', () => change(session.id)) : undefined
  }

  /** Takes a waiting message back into the composer, or to the unsent messages if that is in use by then. */
  async function editQueued(message: QueuedMessage): Promise<boolean> {
    const place = composerPlace(core)
    const isWaiting = message.status === 'pending' || message.status === 'rejected'
    if (!state.session || !place || core.derived.busyAction || !isFree(state) || !isWaiting) return false
    const isCurrent = core.captureSession()
    const snapshot = snapshotOf(message)
    let isRestored = false
    const withoutIt = ({ snapshots }: ComposerContent) =>
      snapshots.filter(({ request_id }) => request_id !== message.id)

    await changeQueue(async (sessionId) => {
      // Store the text first: once the message is removed, the service no longer has it.
      changeComposer(place, (content) => ({ snapshots: [...withoutIt(content), { ...snapshot, status: 'uncertain' }] }))
      try {
        await sessionsApi.cancelQueued(sessionId, message.id)
      } catch (error) {
        if (isRefused(error)) changeComposer(place, (content) => ({ snapshots: withoutIt(content) }))
        throw error
      }
      changeComposer(place, (content) => {
        isRestored = isFree(content)
        if (isRestored) return { draft: fullText(snapshot), snapshots: withoutIt(content) }
        return { snapshots: [...withoutIt(content), snapshot] }
      })
    })
    if (!isRestored || !isCurrent()) return false
    await restoreConfig(snapshot)
    return true
  }

  async function restoreSnapshot(snapshot: MessageSnapshot): Promise<boolean> {
    if (!isFree(state) || snapshot.status === 'sending') return false
    state.draft = fullText(snapshot)
    dismissSnapshot(snapshot)
    await restoreConfig(snapshot)
    return true
  }

  const restoreConfig = ({ model_id, thinking_level }: MessageSnapshot) =>
    modelConfig.setConfig({ model_id, thinking_level })

  function dismissSnapshot(snapshot: MessageSnapshot): void {
    const place = composerPlace(core)
    if (!place || snapshot.status === 'sending') return
    if (place.draftId) releaseDraftStart(place.userId, place.draftId, snapshot.request_id)
    state.snapshots = state.snapshots.filter(({ request_id }) => request_id !== snapshot.request_id)
  }

  return {
    stop,
    cancelQueued: (id: string) => changeQueue((sessionId) => sessionsApi.cancelQueued(sessionId, id)),
    steerQueued: (id: string) => changeQueue((sessionId) => sessionsApi.steerQueued(sessionId, id)),
    resumeQueue: () => changeQueue((sessionId) => sessionsApi.resumeQueue(sessionId)),
    editQueued,
    restoreSnapshot,
    dismissSnapshot,
  }
}

const isFree = ({ draft, uploadDrafts }: ComposerContent) =>
  draft.trim() === '' && uploadDrafts.every(({ status }) => status === 'ready')

const fullText = ({ text, workspace_references, asset_references }: MessageSnapshot) =>
  appendReferences(text, workspace_references, asset_references)

/** Once removed from the queue, the message counts as unsent. */
function snapshotOf(message: QueuedMessage): MessageSnapshot {
  const { id, text, workspace_references, asset_references, model_id, thinking_level, delivery_mode, created_at } =
    message
  return {
    request_id: id,
    text,
    workspace_references,
    asset_references,
    model_id,
    delivery_mode,
    created_at,
    ...(thinking_level && { thinking_level }),
    status: 'failed',
  }
}
