import { effectScope, onScopeDispose, watch } from 'vue'
import type { ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { readUnsavedText, unsavedTextsCameLate } from '@/renderer/research/foundation/unsaved-texts'
import { assetIdOf, errorText, jsonEqual } from '@/renderer/research/results/records/readers'
import { createVisibilityPoller } from '@/renderer/utils/visibility-poller'
import type { HeldText } from '../document/document-resource'
import type { EditHistory } from '../editor/editor-pane'
import { assetApiFor, httpStatusOf } from '../shared/asset-api'
import { followSave, takeBack, takeOver } from '../shared/text-writes'
import { createAssetSaver } from './asset-saver'
import { draftOf, keepDraft, openDeleted, openWith } from './kept-draft'
import { restoreContent, sentSince } from './restore-content'
import {
  configOf,
  createWorkingCopy,
  emptyContent,
  hasSameRevisions,
  isBeingChecked,
  isOlderThanCopy,
  meetSnapshot,
  rebaseEdits,
  rebaseOn,
  replaceWith,
  revertToBaseline,
  type SavedContent,
} from './working-copy'

const POLL_INTERVAL_MS = { factor: 2000, strategy: 5000 }
/** While the service checks an edit: nothing can run before. */
const CHECK_INTERVAL_MS = 1000
const RECONCILE_EVENT = 'yune-workspace-reconcile'

/** The working copy of one factor or strategy. It never saves by itself; a disabled store neither reads nor polls. */
export function useAssetEditor(kind: ResearchAssetKind, assetId: () => string, enabled: () => boolean = () => true) {
  const api = assetApiFor(kind)
  const copy = createWorkingCopy()
  const history: EditHistory = {}
  /** Every load begins a generation, which makes all earlier requests stale. */
  let generation = new AbortController()
  let saver = createAssetSaver(kind, assetId(), copy, generation.signal)
  const keptPlace = () => `${kind}:${assetId()}`
  /** A save may go on without the document, and what is kept shows how far it has come. */
  const keeping = effectScope(true)
  keeping.run(() => keepDraft(copy, keptPlace))

  async function load(): Promise<void> {
    const id = assetId()
    generation.abort()
    generation = new AbortController()
    const { signal } = generation
    saver = createAssetSaver(kind, id, copy, signal)
    copy.saving = false
    copy.loading = id !== '' && enabled()
    if (!copy.loading) return
    copy.failure = null
    try {
      await takeOver(keptPlace(), signal)
      const snapshot = await api.getSource(id)
      // A later load is meant to replace the user's changes. The draft is read last: opening without it gives up what is
      // kept by then.
      const draft = copy.asset ? undefined : await readUnsavedText(keptPlace())
      if (signal.aborted || !enabled()) return
      openWith(copy, snapshot, draft)
      history.chosen = copy.code
      if (!draft) void showLateDraft(signal)
    } catch (error) {
      // Deleted elsewhere: what the user had typed can still be read.
      const isGone = httpStatusOf(error) === 404 && !copy.asset
      const draft = isGone ? await readUnsavedText(keptPlace()) : undefined
      if (!signal.aborted && !openDeleted(copy, id, draft)) copy.failure = { action: 'load', text: errorText(error) }
    } finally {
      if (!signal.aborted) copy.loading = false
    }
  }

  async function showLateDraft(signal: AbortSignal): Promise<void> {
    const draft = (await unsavedTextsCameLate()) && (await readUnsavedText(keptPlace()))
    if (draft && !signal.aborted && copy.asset && !copy.dirty) openWith(copy, copy.asset, draft)
  }

  const isIdle = () => enabled() && !copy.loading && !copy.saving && !copy.hasPendingSource

  /** Undefined when a save or a load has overtaken the read. */
  async function readInBackground(read: (id: string) => Promise<ResearchAsset>): Promise<ResearchAsset | undefined> {
    if (!assetId() || !isIdle()) return undefined
    const { signal } = generation
    const passCount = saver.passCount()
    const record = await read(assetId()).catch((error: unknown) => {
      // A deleted strategy is no longer served, so that its record cannot tell.
      const isGone = httpStatusOf(error) === 404 && !signal.aborted && copy.asset
      if (isGone) copy.asset = { ...isGone, deleted_at: isGone.deleted_at ?? new Date().toISOString() }
      throw error
    })
    const isStale = signal.aborted || passCount !== saver.passCount() || !isIdle() || isOlderThanCopy(copy, record)
    return isStale ? undefined : record
  }

  /** Adopts a write made elsewhere, or holds it as a conflict when the working copy has changes. */
  async function sync(): Promise<void> {
    const { signal } = generation
    try {
      const snapshot = await readInBackground(api.getSource)
      if (!snapshot) return
      meetSnapshot(copy, snapshot)
      if (history.awaitsChosen) history.chosen = copy.code
      const action = copy.failure?.action
      if (action === 'sync' || (action === 'save' && !copy.dirty)) copy.failure = null
    } catch (error) {
      // A failed save matters more, and a retry of it settles both.
      if (!signal.aborted) copy.failure ??= { action: 'sync', text: errorText(error) }
    }
  }

  /** Reads the small record; the source only when a revision has moved. Failures are ignored. */
  async function poll(signal: AbortSignal): Promise<void> {
    const record = copy.asset && (await readInBackground(api.poll).catch(() => undefined))
    if (!record || signal.aborted) return
    if (!hasSameRevisions(copy, record) || copy.failure?.action === 'sync') await sync()
    else copy.asset = { ...record, code: copy.baselineCode }
  }

  function revert(): void {
    if (copy.conflict) rebaseOn(copy, copy.conflict)
    revertToBaseline(copy)
    history.chosen = copy.code
    copy.failure = null
  }

  const savedContent = (): SavedContent => ({
    code: copy.baselineCode,
    config: configOf(copy.baselineConfig ?? copy),
  })

  /** How to discard the changes that the service does not have now, also should it get them until then. */
  function discardFromNow(): () => void {
    // What was sent before a newer version was written cannot arrive any more.
    if (copy.conflict) return revert
    const before = savedContent()
    return () => discardSince(before)
  }

  /** For a question about the changes. */
  function hold(): Pick<HeldText, 'discard' | 'release'> {
    const [id, isAskedAlready, discard] = [assetId(), copy.held, discardFromNow()]
    copy.held = true
    return {
      // Another document may have been opened behind the question.
      discard: () => void (id === assetId() && discard()),
      release() {
        if (!isAskedAlready) copy.held = false
      },
    }
  }

  /** Discards all changes since the service had this content, also those that it has got or may still get. */
  function discardSince(before: SavedContent): void {
    const sent = sentSince(before, copy)
    if (!sent) return revert()
    const id = assetId()
    const draft = { ...draftOf(copy), code: before.code, ...before.config }
    const save = saver.running()
    Object.assign(copy, emptyContent())
    // The user may type the same again, which would pass for what was discarded and arrives late.
    const isTypedAgain = () =>
      id === assetId() &&
      ((copy.sourceDirty && sent.codes.includes(copy.code)) ||
        (copy.metadataDirty && sent.configs.some((config) => jsonEqual(config, configOf(copy)))))
    const typing = new AbortController()
    watch(isTypedAgain, () => typing.abort(), { once: true })
    takeBack(keptPlace(), draft, async (signal) => {
      await save
      await restoreContent(kind, id, before, sent, AbortSignal.any([signal, typing.signal]))
    })
    // Shows what the service has then.
    void load()
  }

  /** Keeps the user's edits; the next save overwrites them in the conflicting version. */
  function rebase(): void {
    if (!copy.conflict) return
    rebaseEdits(copy, copy.conflict)
    copy.failure = null
  }

  function acceptSnapshot(snapshot: ResearchAsset): void {
    if (assetIdOf(snapshot) !== assetId()) return
    replaceWith(copy, snapshot)
    history.chosen = copy.code
  }

  watch(
    [assetId, enabled],
    ([id, isEnabled], [previousId], onCleanup) => {
      if (id !== previousId) {
        Object.assign(copy, emptyContent())
        void load()
      } else if (!isEnabled) copy.loading = false
      else void (copy.asset ? sync() : load())

      if (!id || !isEnabled) return
      const delay = () => (isBeingChecked(copy) ? CHECK_INTERVAL_MS : POLL_INTERVAL_MS[kind])
      const poller = createVisibilityPoller({ read: poll, delay, immediate: false })
      const stopWatching = watch(() => isBeingChecked(copy), poller.reschedule)
      window.addEventListener(RECONCILE_EVENT, poller.invalidate)
      onCleanup(() => {
        stopWatching()
        poller.dispose()
        window.removeEventListener(RECONCILE_EVENT, poller.invalidate)
      })
    },
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => {
    copy.contentToRun = null
    const end = () => {
      generation.abort()
      keeping.stop()
    }
    // It may have failed since the user left.
    const save = saver.running() ?? (copy.dirty && Promise.resolve(false))
    if (save) followSave(keptPlace(), copy.title, save.finally(end), { stop: end })
    else end()
  })

  const save = () => saver.save()
  const validate = () => saver.validate()
  const isSavingAll = () => saver.isSavingAll()
  /** Repeats the action that failed. */
  const retry = () => copy.failure && { load, sync, save, validate }[copy.failure.action]()
  return Object.assign(copy, {
    history,
    load,
    save,
    validate,
    isSavingAll,
    sync,
    retry,
    hold,
    discard: () => discardFromNow()(),
    rebase,
    acceptSnapshot,
  })
}
