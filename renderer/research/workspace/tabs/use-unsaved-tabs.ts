import { computed, onScopeDispose, shallowReactive } from 'vue'
import type { DocumentGuard, HeldText } from '@/renderer/research/documents/document/document-resource'
import { savedSoon } from '@/renderer/research/documents/shared/text-writes'
import { assetKey } from '@/renderer/research/foundation/resource-rules'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { useLifetime } from '../use-lifetime'
import { filePathOf, tabTitle, type Tab } from './tab-rules'

export type SaveChoice = 'save' | 'discard' | 'cancel'

/** What the user is about to do. Trading cannot wait for a save, and for "copying" the service must have the text. */
type Purpose = 'closing' | 'trading' | 'copying'

/** "unsaved": the user wanted to save the text, but it only stays kept until it is opened again. */
type Outcome = 'settled' | 'unsaved' | 'stays'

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
  purpose: Purpose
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
    const save = () => (question.purpose === 'trading' ? savedSoon(question.text.save()) : question.text.save())
    answer(question, !isExecuting() && (await save()) ? 'settled' : 'unsaved')
  }
  onScopeDispose(() => questions.splice(0).forEach(({ resolve }) => resolve('stays')))

  const hasUnsavedWork = (tab: Tab) => dirtyKeys.has(assetKey(tab)) || hasUnsavedText(files.get(filePathOf(tab)))

  async function ask(tab: Tab, purpose: Purpose): Promise<Outcome> {
    if (!hasUnsavedWork(tab)) return 'settled'
    // Nobody would see the question.
    if (lifetime.aborted) return 'stays'
    const path = filePathOf(tab)
    const text = path ? saves.hold(path) : guards.get(assetKey(tab))?.hold()
    if (!text) return 'settled'
    const outcome = await new Promise<Outcome>((resolve) =>
      questions.push(shallowReactive({ tab, title: tabTitle(tab), text, purpose, isSaving: false, resolve })),
    )
    text.release()
    return lifetime.aborted ? 'stays' : outcome
  }

  /** Attempts to leave that overlap share one question. */
  function answerFor(tab: Tab, purpose: Purpose): Promise<Outcome> {
    const key = assetKey(tab)
    const answer = answers.get(key) ?? ask(tab, purpose).finally(() => answers.delete(key))
    answers.set(key, answer)
    return answer
  }

  async function settle(tab: Tab, purpose: Purpose): Promise<Outcome> {
    const outcome = await answerFor(tab, purpose)
    // Nobody has to wait for the end of a run.
    const mayStayUnsaved = purpose === 'trading' || (purpose === 'closing' && isExecuting())
    if (outcome !== 'unsaved' || mayStayUnsaved) return outcome
    onRefused(tab)
    return 'stays'
  }

  /** True when the tab may close. */
  const confirmTabClose = async (tab: Tab) => (await settle(tab, 'closing')) !== 'stays'

  /** Stops at the first tab that stays. */
  async function confirmAll(tabs: readonly Tab[], purpose: Purpose): Promise<boolean> {
    const unsaved = new Set<Tab>()
    // Twice: a save that was under way may fail while the user answers about another text.
    for (const tab of [...tabs, ...tabs]) {
      const outcome = unsaved.has(tab) ? 'unsaved' : await settle(tab, purpose)
      if (outcome === 'stays') return false
      if (outcome === 'unsaved') unsaved.add(tab)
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
