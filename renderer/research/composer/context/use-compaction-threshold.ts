/*
 * Holds the threshold that a slider shows while the stored settings lag behind it. Moving calls
 * drag, which only sets the preview; letting go calls save, which passes the full settings to
 * store. A failure ends up in error and is not thrown.
 */
import { computed, shallowRef, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { CompactionSettings } from '@/renderer/research/foundation/records/user'

export const THRESHOLD_RANGE = { min: 50, max: 95 }
const RECOMMENDED_THRESHOLD = 80

/**
 * Rounds first, then limits: 97.6 becomes 98 and then 95. A missing or non-finite value gives 80.
 */
const clampThreshold = (value: number | undefined) =>
  Number.isFinite(value)
    ? Math.min(THRESHOLD_RANGE.max, Math.max(THRESHOLD_RANGE.min, Math.round(value!)))
    : RECOMMENDED_THRESHOLD

/** The auto-compaction threshold: a preview while the slider moves and the save runs, otherwise the saved value. */
export function useCompactionThreshold(
  settings: () => CompactionSettings | undefined,
  store: (settings: CompactionSettings) => Promise<void> | void,
) {
  const preview = shallowRef<number>()
  // A count and not a flag, because saves can overlap.
  const savesRunning = shallowRef(0)
  const error = shallowRef('')
  let isDragging = false
  let generation = 0

  const saved = computed(() => {
    const { uses_default, default_threshold_percent, threshold_percent } = settings() ?? {}
    return clampThreshold(uses_default ? default_threshold_percent : threshold_percent)
  })
  const dropPreview = () => (preview.value = undefined)
  watch([saved, error], () => {
    if (!isDragging) dropPreview()
  })

  function drag(value: number): void {
    generation++
    isDragging = true
    preview.value = clampThreshold(value)
  }

  /** Null restores the platform's default. */
  async function save(value: number | null): Promise<void> {
    const current = settings()
    if (!current) return
    const threshold_percent = value === null ? current.default_threshold_percent : clampThreshold(value)
    const own = ++generation
    isDragging = false
    preview.value = clampThreshold(threshold_percent)
    error.value = ''
    savesRunning.value++
    try {
      await store({ ...current, uses_default: value === null, threshold_percent })
    } catch (failure) {
      error.value = resolveErrorMessage(failure)
    }
    savesRunning.value--
    // Only the latest action may clear the preview here. If 70 is being saved and the user drags
    // to 75, the generation has moved on and 75 stays.
    if (own === generation) dropPreview()
  }

  return {
    threshold: computed(() => preview.value ?? saved.value),
    isSaving: computed(() => savesRunning.value > 0),
    error,
    drag,
    save,
    dropPreview,
  }
}
