/*
 * Keeps one selection in step with the address in both directions. Props that describe the
 * requested document are watched and taken into `current`, while local changes are written out by
 * syncLibraryUrl. Moves to another document go through mayLeave, which asks while the dirty flag
 * is set and gets the unsaved text from the guard that was handed in through setGuard. select
 * skips that question, so a caller that may lose text has to go through open or await mayLeave
 * first.
 */
import { onScopeDispose, proxyRefs, shallowRef, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs } from '@/renderer/research/foundation/kit'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { currentResearchHref, navigateResearchUrl } from '@/renderer/research/foundation/urls/navigation-state'
import { jsonEqual } from '@/renderer/research/results/records/readers'
import type { DocumentGuard, HeldText } from '../document/document-resource'
import { savedSoon } from '../shared/text-writes'
import type { LibraryProps } from './library-props'
import { selectionOf, selectionUrl, type LibrarySelection } from './library-url'

/** Which document is open. It follows the URL and writes it, and never drops unsaved changes. */
export function useLibrarySelection(kind: ResearchAssetKind, props: LibraryProps) {
  const { t } = useI18n()
  const dialogs = useDialogs()
  const requested = (): LibrarySelection => ({
    id: (kind === 'factor' ? props.initialFactorId : props.initialStrategyId) ?? '',
    runId: props.initialRunId ?? '',
    tuningId: props.initialTuningId ?? '',
    factorVersionId: props.initialFactorVersionId ?? '',
    viewTab: props.initialViewTab || 'code',
  })
  // Replaced as a whole on each change. The ref is shallow, so writing to one of its fields would
  // trigger no watcher.
  const current = shallowRef(requested())
  let guard: DocumentGuard | undefined
  let isDirty = false
  let leaveQuestion: Promise<boolean> | undefined
  let isAlive = true
  onScopeDispose(() => (isAlive = false))

  function setDirty(dirty: boolean): void {
    isDirty = dirty
    props.onDirtyChange?.(dirty)
  }

  // Without held text there is nothing to ask, and leaving is allowed. Otherwise the text stays
  // held while the dialog is open and is released after either answer.
  async function ask(forTrading: boolean): Promise<boolean> {
    const text = guard?.hold()
    if (!text) return true
    const mayLeave = text.isOrphaned ? await askToDiscard(text) : await askToSave(text, forTrading)
    text.release()
    return mayLeave
  }

  async function askToDiscard(text: HeldText): Promise<boolean> {
    const isConfirmed = await dialogs.confirm({
      title: t('放弃草稿并离开？', '放棄草稿並離開？', 'Discard the draft and leave?'),
      description: t(
        '此文档已在别处删除，修改无法保存。',
        '此文件已在別處刪除，變更無法儲存。',
        'This document was deleted elsewhere, so the changes cannot be saved.',
      ),
      confirmLabel: t('放弃草稿', '放棄草稿', 'Discard draft'),
      danger: true,
    })
    if (isConfirmed) text.discard()
    return isConfirmed
  }

  /** The dialog stays during the save, so that one that hangs can be left to itself. */
  function askToSave(text: HeldText, forTrading: boolean): Promise<boolean> {
    return dialogs.confirm({
      title: t('保存修改？', '儲存變更？', 'Save changes?'),
      description: t(
        '当前文档有未保存的修改。保存后离开，或取消以继续编辑。',
        '目前文件有尚未儲存的變更。儲存後離開，或取消以繼續編輯。',
        'This document has unsaved changes. Save before leaving, or cancel to keep editing.',
      ),
      confirmLabel: t('保存并离开', '儲存並離開', 'Save and leave'),
      action: {
        // With forTrading, whatever savedSoon resolves to becomes true. Otherwise the result of
        // the save itself is passed on.
        run: () => (forTrading ? savedSoon(text.save()).then(() => true) : text.save()),
        busyLabel: t('正在保存…', '正在儲存…', 'Saving…'),
      },
    })
  }

  async function mayLeave(forTrading = false): Promise<boolean> {
    if (!isDirty) return true
    // Attempts to leave that overlap share one question.
    leaveQuestion ??= ask(forTrading).finally(() => (leaveQuestion = undefined))
    return leaveQuestion
  }

  function syncLibraryUrl(mode: 'push' | 'replace'): void {
    // open and changeView can resume after the scope has ended, because they wait for an answer.
    // By then the address belongs to another page.
    if (!isAlive) return
    navigateResearchUrl(selectionUrl(currentResearchHref(), kind, current.value), mode)
    props.onAcceptedUrlChange?.(currentResearchHref())
  }

  /** Does not ask about unsaved changes. */
  function select(id: string, mode: 'push' | 'replace' = 'push'): void {
    // The guard belongs to the document being left. Selecting the open document again keeps it, as
    // it still fits.
    if (id !== current.value.id) guard = undefined
    current.value = selectionOf(id)
    setDirty(false)
    syncLibraryUrl(mode)
  }

  async function open(id: string): Promise<boolean> {
    const isAllowed = await mayLeave()
    if (isAllowed) select(id)
    return isAllowed
  }

  async function changeView(viewTab: string, runId?: string | null, tuningId?: string | null): Promise<void> {
    const before = current.value
    // For both ids undefined means keep and null means clear: changeView('code', null) empties
    // runId but leaves tuningId as it was.
    current.value = {
      id: before.id,
      runId: runId === undefined ? before.runId : (runId ?? ''),
      tuningId: tuningId === undefined ? before.tuningId : (tuningId ?? ''),
      factorVersionId: viewTab === 'versions' ? before.factorVersionId : '',
      viewTab,
    }
    // A run may start while the user is asked: the new address would take the place of the one that they go to.
    if (!(await leaveQuestion)) syncLibraryUrl('replace')
  }

  watch(requested, async (target, _, onCleanup) => {
    // An address that was written from here comes back as props equal to `current`, and stops
    // here.
    if (jsonEqual(target, current.value)) return
    let isStale = false
    onCleanup(() => (isStale = true))
    // A change of run, tuning or tab stays within the same document and needs no question.
    const isOtherDocument = target.id !== current.value.id || target.factorVersionId !== current.value.factorVersionId
    const isAllowed = !isOtherDocument || (await mayLeave())
    // A newer target arrived during the question. Its own run decides, so this one must neither
    // accept nor restore anything.
    if (isStale) return
    // On refusal the address has already moved, so it is put back to the selection that is still
    // open, without a new history entry.
    if (isAllowed) current.value = target
    else syncLibraryUrl('replace')
  })

  return proxyRefs({
    current,
    mayLeave,
    select,
    open,
    changeView,
    setDirty,
    setGuard(ready: DocumentGuard): void {
      guard = ready
    },
    save: () => (current.value.id ? guard?.save() : undefined),
    discard: () => guard?.discard(),
  })
}
