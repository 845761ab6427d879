/*
 * Joins the working copy, the parameter form, the factor binding, saving, runs and restores into
 * one set of actions for a document. Edits from the form and the binding pass through edit, which
 * refuses them while the document is locked. Longer actions go through state.perform, and most
 * save or check the content before they ask the service. A run's progress and outcome live in a
 * record shared by asset, so a document opened later can pick them up.
 */
import { until } from '@vueuse/core'
import { computed, proxyRefs, ref, toRef, watch } from 'vue'
import { labelled, useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import { reasonOrUnknown } from '@/renderer/research/foundation/unseen-failure'
import { mergeParameterIssues } from '@/renderer/research/results/parameters/parameter-issues'
import { errorText, jsonEqual, runIdOf } from '@/renderer/research/results/records/readers'
import { tuningWorkOf } from '@/renderer/research/runs/tuning/tuning-work'
import { notePress } from '@/renderer/utils/note-press'
import type { DocumentProps, HeldText } from '../document/document-resource'
import type { DocumentContent } from '../document/use-document-content'
import type { DocumentRuns } from '../document/use-document-runs'
import type { DocumentViews } from '../document/use-document-views'
import { useFactorBinding } from '../settings/use-factor-binding'
import { useParameterForm } from '../settings/use-parameter-form'
import { assetApiFor } from '../shared/asset-api'
import { hasText, isMlFactor } from '../shared/asset-kinds'
import { contentOf, type SavedContent, type WorkingCopy } from '../store/working-copy'
import { commandName, useActionState, type BusyAction, type RestoreTarget } from './action-state'
import { createRestore, isStoreSettled } from './restore'
import { isRestorableRun } from './run-checks'
import { runStartOf } from './run-starts'
import { isRunPossible, leftReason, runGateReason, unsavedReason, type RunGateFacts } from './run-gate'
import { useDocumentSaving } from './use-document-saving'

export type DocumentActions = ReturnType<typeof useDocumentActions>

/** Everything that changes the document, and the state that decides what may be done next. */
export function useDocumentActions(
  props: DocumentProps,
  content: DocumentContent,
  runs: DocumentRuns,
  views: DocumentViews,
) {
  const { kind, store } = content
  const { t } = useI18n()
  const dialogs = useDialogs()
  const api = assetApiFor(kind)
  const state = useActionState(
    kind,
    () => content.title,
    () => !!props.active,
  )

  // This leaves out the pending restore that isReadOnly adds. Restoring tests this one, because an
  // unconfirmed restore must remain repeatable while all else is read-only.
  const isLocked = () =>
    !!props.readOnly || content.mode !== 'live' || !!store.asset?.deleted_at || isMlFactor(store.asset)
  const isReadOnly = computed(() => isLocked() || state.pendingRestore !== null)

  // Looked up at each call, since the asset id of the content may change during the document's
  // life.
  const started = () => runStartOf(kind, content.assetId)
  /** Also what was begun before the document was closed and opened again. */
  function underWay(): BusyAction | null {
    // Applying a tuning result takes precedence when a run is under way as well.
    if (tuningWorkOf(kind, content.assetId).isApplying) return 'apply'
    return started().isUnderWay ? 'run' : null
  }
  watch(
    underWay,
    async (_, before) => {
      if (before === 'apply') {
        // A hidden document reads nothing, and a read under way may be older.
        await until(() => !!props.active && !store.loading).toBe(true)
        await store.sync()
      }
      // The state is read again because it may have changed during the wait. Until this line busy
      // keeps its old value, so after an apply the document refuses edits until the new content
      // has arrived.
      state.busy = underWay()
    },
    { immediate: true, flush: 'sync' },
  )
  watch(
    () => state.busy === 'apply' || state.pendingRestore !== null,
    (isAwaited) => (store.history.awaitsChosen = isAwaited),
    { immediate: true, flush: 'sync' },
  )
  /** In the code. Cut off, it would leave its raw letters there, so it ends before the document locks. */
  const isComposing = ref(false)
  // A composition in progress outweighs both locks, so that edit still accepts its text.
  const takesEdits = computed(() => isComposing.value || (!isReadOnly.value && state.busy !== 'apply'))

  /** The only way in which controls write to the working copy. */
  function edit(
    changes: Partial<Pick<WorkingCopy, 'code' | 'title' | 'description' | 'parameters' | 'binding'>>,
  ): void {
    // A refused edit is dropped silently, and the store keeps its former values.
    if (!takesEdits.value || !store.asset) return
    Object.assign(store, changes)
    // Until the save has succeeded, its own failure is shown in place of this.
    if (state.error === unsavedReason(t) && !store.failure) state.fail('')
  }

  // The form is given edit rather than the store, so its writes meet the same lock as typing does.
  const form = useParameterForm(content, (parameters) => edit({ parameters }))
  const binding = useFactorBinding(
    content,
    () => !!props.active,
    (binding) => edit({ binding }),
  )
  const saving = useDocumentSaving({
    content,
    state,
    // Handed over as functions so that saving reads the current value each time, not the one at
    // setup.
    isReadOnly: () => isReadOnly.value,
    isBindingIncomplete: () => binding.isIncomplete,
    onSaved: (asset) => props.onDocumentChanged?.(asset),
  })

  // An incomplete binding counts as unsaved apart from store.dirty, so clearing the store alone
  // would leave it behind.
  function discard(): void {
    store.discard()
    binding.reset()
  }

  function hold(): HeldText | undefined {
    // Nothing needs to be decided when the store is saving everything and the binding is complete.
    if (store.isSavingAll() && !binding.isIncomplete) return undefined
    const { discard, release } = store.hold()
    return {
      isOrphaned: !!store.asset?.deleted_at,
      save() {
        // A held store keeps autosave back, so the hold ends before the save begins.
        release()
        return saving.save()
      },
      discard() {
        // This calls the discard returned by store.hold above, not this method and not the outer
        // function of that name.
        discard()
        binding.reset()
      },
      release,
    }
  }

  // The rebase must come first, so that the save starts from the rebased copy. The result tells
  // whether that save succeeded.
  function overwriteConflict(): Promise<boolean> {
    store.rebase()
    return saving.save()
  }

  async function withRequestId<Result>(identity: unknown[], send: (id: string) => Promise<Result>): Promise<Result> {
    const { requestIds } = started()
    // The id belongs to the exact content of the request. A failed run at revisions 4 and 2 is
    // retried with its old id, while a save that raises the source to 5 gives a new key and thus a
    // new id.
    const key = JSON.stringify(identity)
    const id = requestIds.get(key) ?? randomUuid()
    requestIds.set(key, id)
    const result = await send(id)
    requestIds.delete(key)
    return result
  }

  async function startAssetRun(): Promise<void> {
    if (isReadOnly.value || runs.isRunActive || !content.assetId) return
    // There are three results: it throws when the document has closed, or is hidden and not ready;
    // it returns false when the visible document is not ready or a run has become active;
    // otherwise it returns true.
    const mayGoOn = (isReady: boolean) => {
      // Only the document on screen shows why it is not ready.
      if (!state.isAlive || (!isReady && !props.active)) throw new Error(leftReason(t))
      return isReady && !runs.isRunActive
    }
    // Read outside the callback, so it stays the run seen at the press even if the callback is run
    // again.
    const seenRun = runIdOf(runs.selected) ?? ''
    await state.perform('run', async () => {
      const hasActed = notePress()
      const selectedBefore = runs.selectedId
      // The defaults on display are written before the content is copied below, so that they are
      // part of what is saved and run.
      form.writeShownDefaults()
      // These are the issues as they stood at the press. They are merged with the diagnostics
      // present after the save.
      const { issues } = form
      store.contentToRun = contentOf(store)
      try {
        // The function save would wait for the busy state of a run to end, which is this very
        // start, so saveNow is called directly.
        const isSaved = await saving.saveNow()
        if (!mayGoOn(isSaved)) {
          // Without a retry: a press meant for that of the save would start a billed run.
          if (store.failure?.action === 'save') state.fail(unsavedReason(t))
          return
        }
        const found = mergeParameterIssues(issues, form.diagnostics)
        if (found.length > 0) throw new Error(found.map(({ message }) => message).join('；'))
        // A validation is requested only if the saved asset is not already marked valid.
        const isValid = store.asset?.validation?.status === 'valid' || (await store.validate())
        if (!mayGoOn(isValid)) return
      } finally {
        // Cleared on each way out, including early returns and errors, so that a later save is not
        // tied to this start.
        store.contentToRun = null
      }

      // Read after saving and validating, so the request names the revisions that were just
      // stored.
      const revisions = {
        expected_source_revision: store.sourceRevision,
        expected_config_revision: store.configRevision,
      }
      const send = () =>
        withRequestId(['run', revisions], (id) => api.run(content.assetId, { request_id: id, ...revisions }))
      const start = started()
      // Set on the shared record, so a document reopened during the request also shows itself as
      // busy.
      start.isUnderWay = true
      try {
        // An id left by a lost response can bring back the run already on screen. Its success
        // removes the id from the map, so the second send draws a new one and starts a new run.
        let run = await send()
        // The response to an earlier start was lost, and the user has seen its run: this press is for another.
        if (runIdOf(run) === seenRun) run = await send()
        // Success is always handed over through the record, and the watcher below shows it in
        // whichever document is active.
        start.outcome = { run, selectedBefore, hasActed }
      } catch (error) {
        const reason = labelled(commandName('run', kind), reasonOrUnknown(error, errorText(error)))
        // A living document shows the error through the rethrow, so the record is needed only once
        // it has closed.
        if (!state.isAlive) start.outcome = { error: reason, selectedBefore, hasActed }
        throw error
      } finally {
        start.isUnderWay = false
      }
    })
  }
  watch(
    () => (props.active && content.mode === 'live' ? started().outcome : undefined),
    (outcome) => {
      if (!outcome) return
      // Taken off the record before it is shown, so that it is shown once. The watcher fires again
      // with undefined and returns at once.
      started().outcome = undefined
      if (!outcome.run) return state.fail(outcome.error ?? '')
      runs.addStarted(outcome.run, outcome.selectedBefore)
      // The view changes only for a user who is still waiting. One who has moved on keeps the
      // present view.
      if (outcome.hasActed()) views.tellHost()
      else views.switchTo('analyses')
    },
    { immediate: true, flush: 'sync' },
  )

  /** `onSaved` also runs when a failed attempt is repeated from the document. */
  async function saveRunAsVersion(
    run: ResearchRun,
    name: string,
    description: string,
    onSaved: () => void,
  ): Promise<void> {
    await state.perform('version', async () => {
      const version = { run_id: runIdOf(run) ?? '', name: name.trim(), description }
      // The name and description are part of the key, so changing either after a failure makes a
      // new request.
      await withRequestId(['version', version.run_id, name, description], (id) =>
        api.createVersion(content.assetId, { ...version, request_id: id }),
      )
      // The version exists by now, but a closed document has no dialog or host left to update.
      if (!state.isAlive) return
      onSaved()
      // The host's lists count the versions.
      if (store.asset) props.onDocumentChanged?.(store.asset)
    })
  }

  const restore = createRestore({
    content,
    state,
    selectedRun: () => runs.selected,
    saveDocument: saving.save,
    onRestored(asset, isAwaited) {
      // The host learns of the new content in any case, while the view switches only if the user
      // is still waiting.
      props.onDocumentChanged?.(asset)
      if (isAwaited) views.switchTo('code')
    },
  })

  /** Code and parameters that no saved version holds would be gone for good. */
  function mayReplace(hasChanged: boolean): Promise<boolean> | boolean {
    // An asset without a current version, or whose modified flag is unknown, fails the strict
    // comparison and leads to the question.
    if (!store.dirty && !binding.isIncomplete && store.asset?.current_version?.modified === false) return true
    return dialogs.confirm({
      title: hasChanged
        ? t(
            '内容刚刚有更新，仍要替换？',
            '內容剛剛有更新，仍要取代？',
            'The content has just changed. Replace it anyway?',
          )
        : t('替换当前代码和参数？', '取代目前的程式碼和參數？', 'Replace the current code and parameters?'),
      description: t(
        '当前内容尚未保存为版本，替换后无法找回。',
        '目前內容尚未儲存為版本，取代後無法復原。',
        'The current content is not saved as a version and cannot be brought back.',
      ),
      confirmLabel: t('替换', '取代', 'Replace'),
      danger: true,
    })
  }

  async function restoreAssetSnapshot(target: RestoreTarget, id: string): Promise<void> {
    const { assetId } = content
    const mayRestore = () => store.asset && props.active && !isLocked() && assetId === content.assetId
    // It starts undefined, so the first pass asks. If the content is the same after the answer,
    // the loop ends. If a sync changed it meanwhile, the next pass asks again with the wording for
    // changed content.
    let asked: SavedContent | undefined
    // A repeated request was confirmed when it was sent first. An answer does not cover what came while it was awaited.
    while (mayRestore() && !state.pendingRestore && !jsonEqual(asked, contentOf(store))) {
      const hasChanged = asked !== undefined
      asked = contentOf(store)
      if (!(await mayReplace(hasChanged))) return
    }
    // Tested again because the document may have been hidden, locked or given another asset while
    // the dialog was open.
    if (mayRestore()) await restore(target, id)
  }

  const runRestorable = computed(() => {
    // Stricter than restoreAssetSnapshot: a pending restore makes this false, although that same
    // restore can still be repeated.
    const isIdle = !isReadOnly.value && !state.busy && !!props.active && isStoreSettled(store)
    return isIdle && !!store.asset && isRestorableRun(kind, runs.selected, store.asset)
  })

  async function stopAndEdit(): Promise<void> {
    try {
      await props.onStopAndEdit?.()
    } catch (error) {
      // The function passes itself as the retry, so a second failure can be retried too.
      state.fail(errorText(error), stopAndEdit)
    }
  }

  // A function rather than a stored object, so each computed value that calls it tracks the facts
  // it reads.
  const gateFacts = (): RunGateFacts => ({
    store,
    isLive: content.mode === 'live',
    isReadOnly: isReadOnly.value,
    issues: form.issues,
    areParametersConfirmed: form.isConfirmed,
    isBindingIncomplete: binding.isIncomplete,
    isRunActive: runs.isRunActive,
    isBusy: state.busy !== null,
  })
  const canRun = computed(() => isRunPossible(gateFacts()))

  const clearError = () => state.fail('')
  watch([() => props.resource.kind, () => props.resource.id], () => {
    // A pending restore names a snapshot of the former asset, and if kept it would lock the new
    // one.
    state.pendingRestore = null
    clearError()
    binding.reset()
  })
  // The host has learned of a write made elsewhere.
  watch(
    [() => props.resource.source_revision, () => props.resource.config_revision, () => props.resource.code_sha256],
    () => {
      // A read-only document skips this, which includes one whose restore is still unconfirmed.
      if (!isReadOnly.value) void store.sync()
    },
  )

  // The refs are unwrapped for readers of the result, and toRef keeps the state fields linked to
  // their source instead of copying their present values.
  return proxyRefs({
    ...saving,
    form,
    binding,
    busy: toRef(state, 'busy'),
    error: toRef(state, 'error'),
    retry: toRef(state, 'retry'),
    pendingRestore: toRef(state, 'pendingRestore'),
    isReadOnly,
    takesEdits,
    setComposing(next: boolean): void {
      isComposing.value = next
    },
    isUnsaved: computed(() => store.dirty || binding.isIncomplete),
    canRun,
    canRunNow: computed(() => canRun.value && !store.dirty && !store.loading && hasText(store.code)),
    gateReason: computed(() => (kind === 'factor' ? runGateReason(gateFacts(), t) : undefined)),
    runRestorable,
    edit,
    discard,
    hold,
    overwriteConflict,
    clearError,
    stopAndEdit,
    startAssetRun,
    saveRunAsVersion,
    restoreAssetSnapshot,
  })
}
