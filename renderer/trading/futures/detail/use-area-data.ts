import { ref, shallowRef } from 'vue'
import type { RequestOptions } from '@/renderer/shell/http'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useLatest } from '@/renderer/utils/use-latest'

/** The data of one area of the view. A failure is only logged and leaves the area empty until the next load. */
export function useAreaData<Data extends object>(
  empty: Data,
  failure: () => string,
  read: (options: RequestOptions) => Promise<Data>,
) {
  const data = shallowRef(empty)
  const isLoading = ref(false)
  const latest = useLatest()

  async function take(request: Promise<Data | undefined>) {
    try {
      const result = await request
      if (!result) return
      // Unchanged data would redraw the chart at every poll.
      if (JSON.stringify(result) !== JSON.stringify(data.value)) data.value = result
    } catch (error) {
      console.error(`${failure()}:`, error)
      data.value = empty
    }
    isLoading.value = false
  }

  return {
    data,
    isLoading,
    /** For another strategy, mode or filter: what is shown no longer applies, and neither does a read in flight. */
    load() {
      data.value = empty
      isLoading.value = true
      return take(latest((signal) => read({ signal })))
    },
    refresh: () => take(latest.refresh((signal) => read({ signal, ...POLL_LIMIT }))),
  }
}
