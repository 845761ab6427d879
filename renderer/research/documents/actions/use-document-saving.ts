import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import type { DocumentContent } from '../document/use-document-content'
import { descriptionProblem, nameProblem } from '../shared/asset-kinds'
import type { ActionState } from './action-state'

const AUTOSAVE_DELAY_MS = 750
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
  const hasValidTexts = () => !titleError.value && !descriptionError.value

  async function save(): Promise<boolean> {
    if (isReadOnly()) return !store.dirty
    if (isBindingIncomplete()) {
      state.error = BINDING_INCOMPLETE
      return false
    }
    const isSaved = hasValidTexts() && (await store.save())
    if (isSaved && store.asset) onSaved(store.asset)
    return isSaved
  }

  const autosave = useTimeoutFn(() => void save(), AUTOSAVE_DELAY_MS, { immediate: false })
  // Edits that were held back are saved as soon as the obstacle has gone.
  const obstacles = () => [isReadOnly(), isBindingIncomplete(), state.busy === 'restore']
  watch(
    () => [store.code, store.title, store.description, store.parameters, store.binding, obstacles()],
    () => {
      autosave.stop()
      if (!isReadOnly() && state.busy !== 'restore' && store.dirty && hasValidTexts() && !store.conflict)
        autosave.start()
    },
  )
  watch(isBindingIncomplete, (isIncomplete) => {
    if (!isIncomplete && state.error === BINDING_INCOMPLETE) state.error = ''
  })

  return { save, titleError, descriptionError }
}
