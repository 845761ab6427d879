/*
 * Runs an asynchronous read and exposes its loading flag and error text for a page to show. A
 * result reaches apply, and a failure the error text, only while the token is unchanged and the
 * component's scope still exists.
 */
import { ref } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useLatest } from '@/renderer/utils/use-latest'
import { useSignInGuard } from './use-sign-in-guard'

/** The loading flag and error of one kind of read. A new read aborts the previous one. */
export function useRead() {
  const latest = useLatest()
  const noteSignIn = useSignInGuard()
  const isLoading = ref(false)
  const error = ref('')
  let sequence = 0

  async function run<Result>(read: (signal: AbortSignal) => Promise<Result>, apply: (result: Result) => void) {
    const own = ++sequence
    const isCurrent = noteSignIn()
    isLoading.value = true
    error.value = ''
    try {
      const result = await latest(read)
      if (result !== undefined && isCurrent()) apply(result)
    } catch (failure) {
      if (isCurrent()) error.value = resolveErrorMessage(failure)
    } finally {
      // Of two overlapping runs, run 1 may settle while run 2 is still loading, so only the newest
      // number clears the flag.
      if (own === sequence) isLoading.value = false
    }
  }

  function cancel(): void {
    latest.abort()
    isLoading.value = false
  }

  return { isLoading, error, run, cancel }
}
