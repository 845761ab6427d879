import { computed, onScopeDispose, shallowReactive } from 'vue'
import type { DocumentGuard, HeldText } from '@/renderer/research/documents/document/document-resource'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { useLifetime } from '../use-lifetime'
import { filePathOf, tabTitle, type Tab } from './tab-rules'

export type SaveChoice = 'save' | 'discard' | 'cancel'

interface SaveQuestion {
  tab: Tab
  title: string
  text: HeldText
  /** The user has answered "save". */
  isSaving: boolean
  /** True when the tab may close. */
  resolve(mayClose: boolean): void
}

export type UnsavedTabs = ReturnType<typeof useUnsavedTabs>

/**
 * Knows which tabs hold unsaved work, and asks the user before one of them goes. What is on its way to the service needs no
 * question: its save goes on without the tab. `onRefused` gets the tab that the user wanted to save, but that could not be.
 */
export function useUnsavedTabs(files: FileDocuments, saves: FileSaves, onRefused: (tab: Tab) => void) {
  const lifetime = useLifetime()
  /** Factor and strategy tabs, by key. */
  const dirtyKeys = shallowReactive(new Set<string>())
  const guards = new Map<string, DocumentGuard>()
  /** The dialog shows the first; the others wait their turn. */
  const questions = shallowReactive<SaveQuestion[]>([])
  /** By tab. */
  const answers = new Map<string, Promise<boolean>>()

  function answer(question: SaveQuestion, mayClose: boolean): void {
    if (questions.includes(question)) questions.splice(questions.indexOf(question), 1)
    question.resolve(mayClose)
  }

  async function choose(choice: SaveChoice): Promise<void> {
    const question = questions.at(0)
    if (!question) return
    if (choice === 'discard') question.text.discard()
    if (choice !== 'save') return answer(question, choice === 'discard')
    question.isSaving = true
    const isSaved = await question.text.save()
    // Unless the user has cancelled meanwhile.
    if (!isSaved && questions.includes(question)) onRefused(question.tab)
    answer(question, isSaved)
  }
  onScopeDispose(() => questions.splice(0).forEach(({ resolve }) => resolve(false)))

  const hasUnsavedWork = (tab: Tab) => dirtyKeys.has(assetKey(tab)) || hasUnsavedText(files.get(filePathOf(tab)))

  async function ask(tab: Tab): Promise<boolean> {
    if (!hasUnsavedWork(tab)) return true
    const path = filePathOf(tab)
    const text = path ? saves.hold(path) : guards.get(assetKey(tab))?.hold()
    if (!text) return true
    const mayClose = await new Promise<boolean>((resolve) =>
      questions.push(shallowReactive({ tab, title: tabTitle(tab), text, isSaving: false, resolve })),
    )
    text.release()
    return mayClose && !lifetime.aborted
  }

  /** True when the tab may close. Attempts to leave that overlap share one question. */
  function confirmTabClose(tab: Tab): Promise<boolean> {
    const key = assetKey(tab)
    const answer = answers.get(key) ?? ask(tab).finally(() => answers.delete(key))
    answers.set(key, answer)
    return answer
  }

  /** Stops at the first tab that the user keeps. */
  async function confirmAll(tabs: readonly Tab[]): Promise<boolean> {
    // Twice: a save that was under way may fail while the user answers about another text.
    for (const tab of [...tabs, ...tabs]) if (!(await confirmTabClose(tab))) return false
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
