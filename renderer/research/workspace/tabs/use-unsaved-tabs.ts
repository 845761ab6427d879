import { computed, onScopeDispose, shallowReactive } from 'vue'
import type { DocumentGuard, HeldText } from '@/renderer/research/documents/document/document-resource'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { useLifetime } from '../use-lifetime'
import { filePathOf, tabTitle, type Tab } from './tab-rules'

export type SaveChoice = 'save' | 'discard' | 'cancel'

/** What becomes of a tab: "kept" may close as well, but its text is not saved before the run has ended. */
type Outcome = 'settled' | 'kept' | 'stays'

export interface UnsavedTabsOptions {
  files: FileDocuments
  saves: FileSaves
  /** The agent is working in the workspace, so nothing can be saved. */
  isExecuting(): boolean
  /** The user wanted to save this tab, but it could not be. */
  onRefused(tab: Tab): void
}

interface SaveQuestion {
  tab: Tab
  title: string
  text: HeldText
  /** The user has answered "save". */
  isSaving: boolean
  resolve(outcome: Outcome): void
}

export type UnsavedTabs = ReturnType<typeof useUnsavedTabs>

/**
 * Knows which tabs hold unsaved work, and asks the user before one of them goes. What is on its way to the service needs no
 * question: its save goes on without the tab.
 */
export function useUnsavedTabs({ files, saves, isExecuting, onRefused }: UnsavedTabsOptions) {
  const lifetime = useLifetime()
  /** Factor and strategy tabs, by key. */
  const dirtyKeys = shallowReactive(new Set<string>())
  const guards = new Map<string, DocumentGuard>()
  /** The dialog shows the first; the others wait their turn. */
  const questions = shallowReactive<SaveQuestion[]>([])
  /** By tab. */
  const answers = new Map<string, Promise<Outcome>>()

  function answer(question: SaveQuestion, outcome: Outcome): void {
    if (questions.includes(question)) questions.splice(questions.indexOf(question), 1)
    question.resolve(outcome)
  }

  async function choose(choice: SaveChoice): Promise<void> {
    const question = questions.at(0)
    if (!question) return
    if (choice === 'discard') question.text.discard()
    if (choice !== 'save') return answer(question, choice === 'discard' ? 'settled' : 'stays')
    question.isSaving = true
    if (!isExecuting() && (await question.text.save())) return answer(question, 'settled')
    // Nobody has to wait for the end of a run.
    if (isExecuting()) return answer(question, 'kept')
    // Unless the user has cancelled meanwhile.
    if (questions.includes(question)) onRefused(question.tab)
    answer(question, 'stays')
  }
  onScopeDispose(() => questions.splice(0).forEach(({ resolve }) => resolve('stays')))

  const hasUnsavedWork = (tab: Tab) => dirtyKeys.has(assetKey(tab)) || hasUnsavedText(files.get(filePathOf(tab)))

  async function ask(tab: Tab): Promise<Outcome> {
    if (!hasUnsavedWork(tab)) return 'settled'
    const path = filePathOf(tab)
    const text = path ? saves.hold(path) : guards.get(assetKey(tab))?.hold()
    if (!text) return 'settled'
    const outcome = await new Promise<Outcome>((resolve) =>
      questions.push(shallowReactive({ tab, title: tabTitle(tab), text, isSaving: false, resolve })),
    )
    text.release()
    return lifetime.aborted ? 'stays' : outcome
  }

  /** Attempts to leave that overlap share one question. */
  function settle(tab: Tab): Promise<Outcome> {
    const key = assetKey(tab)
    const answer = answers.get(key) ?? ask(tab).finally(() => answers.delete(key))
    answers.set(key, answer)
    return answer
  }

  /** True when the tab may close. */
  const confirmTabClose = async (tab: Tab) => (await settle(tab)) !== 'stays'

  /** Stops at the first tab that the user keeps. With `needsSave`, the service must have the texts. */
  async function confirmAll(tabs: readonly Tab[], needsSave = false): Promise<boolean> {
    const kept = new Set<Tab>()
    // Twice: a save that was under way may fail while the user answers about another text.
    for (const tab of [...tabs, ...tabs]) {
      if (kept.has(tab)) continue
      const outcome = await settle(tab)
      if (outcome === 'kept') kept.add(tab)
      if (outcome === 'kept' && needsSave) onRefused(tab)
      if (outcome === 'stays' || (outcome === 'kept' && needsSave)) return false
    }
    return true
  }

  return {
    isDirty: computed(() => dirtyKeys.size > 0 || [...files.documents.values()].some(hasUnsavedText)),
    question: computed(() => questions.at(0)),
    isDocumentDirty: (key: string) => dirtyKeys.has(key),
    setDocumentDirty: (key: string, isDirty: boolean) => void (isDirty ? dirtyKeys.add(key) : dirtyKeys.delete(key)),
    setGuard: (key: string, guard: DocumentGuard) => void guards.set(key, guard),
    /** The tab has left the strip. */
    forget(tab: Tab): void {
      dirtyKeys.delete(assetKey(tab))
      guards.delete(assetKey(tab))
      saves.leave(filePathOf(tab))
      files.forgetHistory(filePathOf(tab))
    },
    choose,
    hasUnsavedWork,
    confirmTabClose,
    confirmAll,
  }
}
