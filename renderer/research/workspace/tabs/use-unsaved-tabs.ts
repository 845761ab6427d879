import { computed, onScopeDispose, shallowReactive } from 'vue'
import type { DocumentGuard } from '@/renderer/research/documents/document/document-resource'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { useLifetime } from '../use-lifetime'
import { filePathOf, tabTitle, type Tab } from './tab-rules'

export type SaveChoice = 'save' | 'discard' | 'cancel'

interface SaveQuestion {
  title: string
  resolve(choice: SaveChoice): void
}

export type UnsavedTabs = ReturnType<typeof useUnsavedTabs>

/** Knows which tabs hold unsaved work, and asks the user before one of them goes. */
export function useUnsavedTabs(files: FileDocuments, saves: FileSaves) {
  const lifetime = useLifetime()
  /** Factor and strategy tabs, by key. */
  const dirtyKeys = shallowReactive(new Set<string>())
  const guards = new Map<string, DocumentGuard>()
  /** The dialog shows the first; the others wait their turn. */
  const questions = shallowReactive<SaveQuestion[]>([])

  const choose = (choice: SaveChoice) => questions.shift()?.resolve(choice)
  onScopeDispose(() => questions.splice(0).forEach(({ resolve }) => resolve('cancel')))

  const hasUnsavedWork = (tab: Tab) => dirtyKeys.has(assetKey(tab)) || hasUnsavedText(files.get(filePathOf(tab)))

  /** True when the tab may close. */
  async function confirmTabClose(tab: Tab): Promise<boolean> {
    const path = filePathOf(tab)
    if (path) await saves.inFlight(path)
    if (lifetime.aborted) return false
    if (!hasUnsavedWork(tab)) return true

    // An autosave behind the dialog would write the text that the user is about to discard.
    if (path) saves.setPaused(path, true)
    const choice = await new Promise<SaveChoice>((resolve) => questions.push({ title: tabTitle(tab), resolve }))
    if (path) saves.setPaused(path, false)
    if (lifetime.aborted || choice === 'cancel') return false
    const guard = path
      ? { save: () => saves.saveFileDocument(path), discard: () => files.discardFileDraft(path) }
      : guards.get(assetKey(tab))
    if (choice === 'save') return (await guard?.save()) === true && !lifetime.aborted
    guard?.discard()
    return true
  }

  /** Stops at the first tab that the user keeps. */
  async function confirmAll(tabs: readonly Tab[]): Promise<boolean> {
    for (const tab of tabs) if (!(await confirmTabClose(tab))) return false
    return true
  }

  return {
    isDirty: computed(() => dirtyKeys.size > 0 || [...files.documents.values()].some(hasUnsavedText)),
    question: computed(() => questions.at(0)),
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
