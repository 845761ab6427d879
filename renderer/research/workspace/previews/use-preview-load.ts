import { ref } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { useLatest } from '@/renderer/utils/use-latest'

/** The file arrived but could not be drawn; the message is for the user. */
export class DisplayError extends Error {}

/** The one load of a preview that counts: a new one, or unmounting, aborts the one before. */
export function usePreviewLoad() {
  const latest = useLatest()
  const loading = ref(false)
  const error = ref('')

  const run = (load: (signal: AbortSignal) => Promise<void>): void =>
    void latest(async (signal) => {
      loading.value = true
      error.value = ''
      try {
        await load(signal)
      } catch (failure) {
        if (signal.aborted) return
        if (failure instanceof DisplayError) error.value = failure.message
        else if (!isAbortError(failure)) error.value = normalizeWorkspaceError(failure).message
      }
      if (!signal.aborted) loading.value = false
    })

  return { loading, error, run }
}
