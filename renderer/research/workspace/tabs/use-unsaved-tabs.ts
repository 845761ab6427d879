import { computed, onScopeDispose, shallowReactive, shallowRef } from 'vue'
import type { DocumentGuard } from '@/renderer/research/documents/document/document-resource'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { useLifetime } from '../use-lifetime'
import { filePathOf, tabTitle, type Tab } from './tab-rules'

export type SaveChoice = 'save' | 'discard' | 'cancel'

interface SaveQuestion {
  title: string
  /** True when everything was saved. */
  save(): Promise<boolean>
  /** True when the tab may close. */
  resolve(mayClose: boolean): void
  discard(): void
}

/** An autosave under way usually ends within this time, which spares the user the question. */
const SAVE_PATIENCE_MS = 1000

export type UnsavedTabs = ReturnType<typeof useUnsavedTabs>

/** Knows which tabs hold unsaved work, and asks the user before one of them goes. */
export function useUnsavedTabs(files: FileDocuments, saves: FileSaves) {
  const lifetime = useLifetime()
  /** Factor and strategy tabs, by key. */
  const dirtyKeys = shallowReactive(new Set<string>())
  const guards = new Map<string, DocumentGuard>()
  /** The dialog shows the first; the others wait their turn. */
  const questions = shallowReactive<SaveQuestion[]>([])

  /** The question whose answer was to save. It stays open, so that the user can still cancel when the save hangs. */
  const saving = shallowRef<SaveQuestion>()

  async function choose(choice: SaveChoice): Promise<void> {
    const question = questions.at(0)
    if (!question || (choice !== 'cancel' && saving.value === question)) return
    let mayClose = choice === 'discard'
    if (choice === 'save') {
      saving.value = question
      mayClose = await question.save()
      if (!questions.includes(question)) return
    }
    questions.splice(questions.indexOf(question), 1)
    if (choice === 'discard') question.discard()
    question.resolve(mayClose)
  }
  onScopeDispose(() => questions.splice(0).forEach(({ resolve }) => resolve(false)))

  const hasUnsavedWork = (tab: Tab) => dirtyKeys.has(assetKey(tab)) || hasUnsavedText(files.get(filePathOf(tab)))

  /** True when the tab may close. */
  async function confirmTabClose(tab: Tab): Promise<boolean> {
    const path = filePathOf(tab)
    const running = path && saves.inFlight(path)
    if (running) await Promise.race([running, abortableDelay(SAVE_PATIENCE_MS)])
    if (lifetime.aborted) return false
    if (!hasUnsavedWork(tab)) return true

    // An autosave behind the dialog would write the text that the user is about to discard.
    if (path) saves.setPaused(path, true)
    const guard = path
      ? { save: () => saves.saveFileDocument(path), discard: () => files.discardFileDraft(path) }
      : guards.get(assetKey(tab))
    const mayClose = await new Promise<boolean>((resolve) =>
      questions.push({
        title: tabTitle(tab),
        async save() {
          if (path) saves.setPaused(path, false)
          return (await guard?.save()) === true
        },
        discard: () => guard?.discard(),
        resolve,
      }),
    )
    if (path) saves.setPaused(path, false)
    return mayClose && !lifetime.aborted
  }

  /** Stops at the first tab that the user keeps. */
  async function confirmAll(tabs: readonly Tab[]): Promise<boolean> {
    for (const tab of tabs) if (!(await confirmTabClose(tab))) return false
    return true
  }

  return {
    isDirty: computed(() => dirtyKeys.size > 0 || [...files.documents.values()].some(hasUnsavedText)),
    question: computed(() => questions.at(0)),
    isSaving: computed(() => saving.value !== undefined && saving.value === questions.at(0)),
    isDocumentDirty: (key: string) => dirtyKeys.has(key),
    setDocumentDirty: (key: string, isDirty: boolean) => void (isDirty ? dirtyKeys.add(key) : dirtyKeys.delete(key)),
    setGuard: (key: string, guard: DocumentGuard) => void guards.set(key, guard),
    forget(key: string): void {
      dirtyKeys.delete(key)
      guards.delete(key)
    },
    choose,
    hasUnsavedWork,
    confirmTabClose,
    confirmAll,
  }
}
