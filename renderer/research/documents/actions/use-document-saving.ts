import { until, useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, watch } from 'vue'
import { labelled, useI18n } from '@/renderer/research/foundation/i18n'
import { isAgentAsked, saveForAgent } from '@/renderer/research/foundation/open-texts'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { DocumentContent } from '../document/use-document-content'
import { toast } from '@/renderer/ui/overlays/toast'
import { descriptionProblem, nameProblem } from '../shared/asset-kinds'
import { retryDelay } from '../shared/retry-delay'
import { contentOf } from '../store/working-copy'
import type { ActionState } from './action-state'

const AUTOSAVE_DELAY_MS = 750
/** A start may hang. It names its revisions, so the service never runs what is saved after it. */
const START_PATIENCE_MS = 10_000
const BINDING_INCOMPLETE = '请选择已保存的命名因子版本后再保存。'

export interface SavingOptions {
  content: Pick<DocumentContent, 'kind' | 'store'>
  state: ActionState
  isReadOnly(): boolean
  isBindingIncomplete(): boolean
  onSaved(asset: ResearchAsset): void
}

/** Saves the document on request, and by itself shortly after the last edit. */
export function useDocumentSaving({ content, state, isReadOnly, isBindingIncomplete, onSaved }: SavingOptions) {
  const { kind, store } = content
  const { t } = useI18n()
  const titleError = computed(() => store.asset && nameProblem(kind, store.title, t))
  const descriptionError = computed(() => descriptionProblem(kind, store.description, t))
  const isStarting = () => state.busy === 'run'
  let failures = 0

  /** A run's start takes the document as it was at the press, so what was typed since is saved after it. */
  async function save(): Promise<boolean> {
    if (isStarting()) await until(isStarting).toBe(false, { timeout: START_PATIENCE_MS })
    // The agent may as well have what the user saves before it begins.
    else store.contentToRun = null
    return state.isAlive && saveNow()
  }

  async function saveNow(): Promise<boolean> {
    if (isReadOnly()) return !store.dirty
    if (isBindingIncomplete()) {
      state.fail(BINDING_INCOMPLETE)
      return false
    }
    retry.stop()
    const isSaved = await store.save()
    if (isSaved && store.asset) onSaved(store.asset)
    failures = store.failure ? failures + 1 : 0
    if (store.failure && state.isAlive) retry.start()
    return isSaved
  }

  const autosave = useTimeoutFn(() => void save(), AUTOSAVE_DELAY_MS, { immediate: false })
  const retry = useTimeoutFn(
    () => {
      if (mayAutosave()) void save()
    },
    () => retryDelay(failures),
    { immediate: false },
  )
  const isLocked = () => isReadOnly() || store.held || state.busy === 'restore'
  const isHeldBack = () => isLocked() || isStarting() || isAgentAsked()
  const mayAutosave = () => !isHeldBack() && store.dirty && !store.conflict
  // Edits that were held back are saved as soon as the obstacle has gone.
  watch(
    () => [
      [store.code, store.title, store.description, store.parameters, store.binding],
      [isHeldBack(), isBindingIncomplete(), store.conflict, store.dirty],
    ],
    () => {
      autosave.stop()
      if (mayAutosave()) autosave.start()
    },
  )
  watch(isBindingIncomplete, (isIncomplete) => {
    if (!isIncomplete && state.error === BINDING_INCOMPLETE) state.fail('')
  })
  // Unlike the rest, a factor without its version is not kept.
  onScopeDispose(() => {
    if (isBindingIncomplete()) toast.error(labelled(store.title, BINDING_INCOMPLETE))
  })

  saveForAgent(() => {
    if (isLocked() || !store.dirty || store.conflict) return undefined
    const content = contentOf(store)
    const saved = save()
    if (!isStarting()) store.contentToRun = content
    return saved.finally(() => {
      if (store.contentToRun === content) store.contentToRun = null
    })
  })

  return { save, saveNow, titleError, descriptionError }
}
