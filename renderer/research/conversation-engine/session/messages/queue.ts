import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { releaseDraftStart } from '../../drafts/composer-store'
import type { QueuedMessage } from '@/renderer/research/foundation/records/sessions'
import { appendReferences } from '../../references/message-references'
import type { SessionCore } from '../core'
import { withSnapshot } from './delivery'

/** Queued messages, and unsent ones awaiting the user's decision. */
export function createQueue(core: SessionCore) {
  const { state } = core

  core.onReset(() => (state.stopRequest = null))

  async function stop(): Promise<boolean> {
    const { session } = state
    if (!session || core.derived.stopping || state.busyAction) return false
    const isCurrent = core.capture()
    const request = (state.stopRequest = { runId: null })
    const isAccepted = await core.operations.runBusyAction('stop', () => sessionsApi.abort(session.id))
    if (isCurrent() && state.stopRequest === request) {
      // The stopping state now lasts until that run has ended.
      const runId = session.active_run_id
      state.stopRequest = isAccepted && runId ? { runId } : null
    }
    return isAccepted
  }

  async function changeQueue(change: (sessionId: string) => Promise<unknown>): Promise<boolean | undefined> {
    const { session } = state
    return session ? core.operations.runBusyAction('queue', () => change(session.id)) : undefined
  }

  const isComposerFree = () => state.draft.trim() === '' && state.uploadDrafts.every(({ status }) => status === 'ready')

  async function editQueued(message: QueuedMessage): Promise<boolean> {
    const place = core.operations.composerPlace()
    const { session } = state
    const isWaiting = message.status === 'pending' || message.status === 'rejected'
    if (!session || !place || !isComposerFree() || !isWaiting) return false
    const isCurrent = core.captureSession()
    const isSameAccount = core.captureAccount()
    const edits = core.operations.draftEdits()
    const isRemoved = await changeQueue((sessionId) => sessionsApi.cancelQueued(sessionId, message.id))
    if (!isRemoved || !isSameAccount()) return false

    const snapshot = snapshotOf(message)
    const isSamePath = isCurrent() && state.session?.path_revision === session.path_revision
    if (isSamePath && edits === core.operations.draftEdits() && isComposerFree()) return restoreSnapshot(snapshot)
    core.operations.changeSnapshots(place, (snapshots) => withSnapshot(snapshots, snapshot))
    return false
  }

  async function restoreSnapshot(snapshot: MessageSnapshot): Promise<boolean> {
    if (!isComposerFree() || snapshot.status === 'sending') return false
    state.draft = appendReferences(snapshot.text, snapshot.workspace_references, snapshot.asset_references)
    dismissSnapshot(snapshot)
    await core.operations.setConfig({ model_id: snapshot.model_id, thinking_level: snapshot.thinking_level })
    return true
  }

  function dismissSnapshot(snapshot: MessageSnapshot): void {
    const place = core.operations.composerPlace()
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

/** Once removed from the queue, the message counts as unsent. */
function snapshotOf(message: QueuedMessage): MessageSnapshot {
  const { id, text, workspace_references, asset_references, model_id, thinking_level, delivery_mode, created_at } =
    message
  return {
    request_id: id,
    ...{ text, workspace_references, asset_references, model_id, delivery_mode, created_at },
    ...(thinking_level && { thinking_level }),
    status: 'failed',
  }
}
