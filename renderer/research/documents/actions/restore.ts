/*
 * Puts a saved version or an earlier run back into a document. The returned function guards the
 * entry, then hands over to attempt, which prepares a request or takes up the unconfirmed one,
 * sends it and sorts any failure. The request is kept in state.pendingRestore, so a retry carries
 * the same request id and revisions. Factor versions save the draft first, while the other
 * restores demand a settled store.
 */
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { assetIdOf, errorText, runIdOf } from '@/renderer/research/results/records/readers'
import { notePress } from '@/renderer/utils/note-press'
import type { DocumentContent } from '../document/use-document-content'
import { assetApiFor, httpStatusOf, isUncertainStatus } from '../shared/asset-api'
import { hasText } from '../shared/asset-kinds'
import { hasSameRevisions, type WorkingCopy } from '../store/working-copy'
import type { ActionState, PendingRestore, RestoreTarget } from './action-state'
import { isRestorableRun } from './run-checks'

const UNCONFIRMED = '上次恢复结果尚未确认，请重试同一快照。'

/**
 * The dirty flag is not tested, so unsaved edits alone do not make a store unsettled.
 */
export const isStoreSettled = (store: WorkingCopy): boolean =>
  !store.loading && !store.saving && !store.hasPendingSource && !store.conflict && !store.failure

export interface RestoreOptions {
  content: Pick<DocumentContent, 'kind' | 'assetId' | 'store'>
  state: ActionState
  selectedRun(): ResearchRun | undefined
  saveDocument(): Promise<boolean>
  /** `isAwaited` is false when the user has gone on with something else meanwhile. */
  onRestored(asset: ResearchAsset, isAwaited: boolean): void
}

/** Replaces the document's source and configuration with those of a saved version or a finished run. */
export function createRestore({ content, state, selectedRun, saveDocument, onRestored }: RestoreOptions) {
  const { kind, store } = content
  const api = assetApiFor(kind)

  async function prepare(target: RestoreTarget, id: string): Promise<PendingRestore> {
    if (kind === 'factor' && target === 'version') {
      if (store.conflict || !(await saveDocument()))
        throw new Error('当前草稿尚未保存或存在冲突，请先完成保存后再回退。')
    } else if (!isStoreSettled(store)) {
      throw new Error('源码或配置尚未同步，或存在保存冲突。请完成同步后重试覆盖。')
    }
    // The revisions sent below come from the store, so they must agree with the asset it holds.
    if (!store.asset || !hasSameRevisions(store, store.asset)) throw new Error('当前配置尚未同步，暂时不能恢复。')
    const run = selectedRun()
    // The run is looked up by selection, not by id, so a selection that has changed since the
    // press is refused here.
    if (target === 'run' && (runIdOf(run) !== id || !isRestorableRun(kind, run, store.asset))) {
      throw new Error('所选运行快照尚未完整加载，或不属于当前资产。')
    }
    const revisions = { expected_source_revision: store.sourceRevision, expected_config_revision: store.configRevision }
    return { target, id, request: { request_id: randomUuid(), ...revisions } }
  }

  function adoptRestoredRun(restored: ResearchAsset | undefined): void {
    if (!restored || assetIdOf(restored) !== content.assetId || !hasText(restored.code)) {
      throw new Error('恢复响应未包含有效源码。')
    }
    // These are read before the snapshot is accepted. With a baseline title of A and a typed title
    // of B, B is written back afterwards, while an untouched title follows the snapshot.
    const { title, description, baselineConfig } = store
    store.acceptSnapshot(restored)
    // A run has no name of its own to restore, so an unsaved renaming survives.
    if (title !== baselineConfig?.title) store.title = title
    if (description !== baselineConfig?.description) store.description = description
  }

  async function send({ target, id, request }: PendingRestore): Promise<void> {
    const restored = await (target === 'run' ? api.restoreRun : api.restoreVersion)(content.assetId, id, request)
    if (!state.isAlive) return
    // Say the request expected source 4 and config 2, and the store now holds 5 and 2. That passes
    // for a run if the response also carries 5 and 2, and counts as a foreign change otherwise.
    const isUnmoved =
      store.sourceRevision === request.expected_source_revision &&
      store.configRevision === request.expected_config_revision
    // A poll may have brought the restored asset before this response. After a version, the asset is read again anyway.
    const hasMoved = target === 'run' && !isUnmoved && !(restored && hasSameRevisions(store, restored))
    // The 409 is raised locally so that attempt treats it like a conflict reported by the service
    // and syncs the store.
    if (hasMoved || store.saving || store.hasPendingSource) {
      throw new ApiError('当前资产在恢复过程中已更新，请刷新后重试。', 409, undefined)
    }
    if (target === 'run') adoptRestoredRun(restored)
    else await store.load()
  }

  async function attempt(target: RestoreTarget, id: string): Promise<void> {
    const hasActed = notePress()
    // When prepare throws, nothing has been stored, so the next attempt begins afresh with a new
    // id.
    const pending = state.pendingRestore ?? (await prepare(target, id))
    state.pendingRestore = pending
    try {
      await send(pending)
    } catch (error) {
      const status = httpStatusOf(error)
      // The outcome is unknown, so the pending request stays and only the same snapshot may be
      // asked for again.
      if (isUncertainStatus(status)) throw new Error(`${errorText(error)} ${UNCONFIRMED}`, { cause: error })
      // The failure is definite here. Clearing the request lets the next attempt read current
      // revisions.
      state.pendingRestore = null
      if (status === 409 && state.isAlive) await store.sync()
      throw error
    }
    state.pendingRestore = null
    if (state.isAlive && store.asset) onRestored(store.asset, !hasActed())
  }

  return async function restoreAssetSnapshot(target: RestoreTarget, id: string): Promise<void> {
    const pending = state.pendingRestore
    if (state.busy) return
    if (pending && (pending.target !== target || pending.id !== id)) state.fail(UNCONFIRMED)
    else await state.perform('restore', () => attempt(target, id))
  }
}
