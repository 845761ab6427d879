import { ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { useLatest } from '@/renderer/utils/use-latest'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'

export const LIST_POLL_INTERVAL_MS = 30_000

/** A list loaded from the backend: its rows, its loading state and the last error. */
export function useBackendList<Row>(read: (options: RequestOptions) => Promise<ApiEnvelope<Row[]>>, failure: string) {
  const rows = shallowRef<Row[]>([])
  const isLoading = ref(true)
  const problem = ref('')
  const latest = useLatest()

  async function load({ isPoll = false } = {}): Promise<'loaded' | 'failed' | 'stale'> {
    // Rows stay on screen during a reload; after a failure the retry shows as loading.
    if (problem.value) isLoading.value = true
    try {
      const response = await (isPoll ? latest.refresh : latest)(async (signal) =>
        assertEnvelopeOk(await read({ signal, ...(isPoll && POLL_LIMIT) }), failure),
      )
      if (!response) return 'stale'
      rows.value = response.data ?? []
      problem.value = ''
    } catch (error) {
      rows.value = []
      problem.value = reportFailure(error, failure)
    }
    isLoading.value = false
    return problem.value ? 'failed' : 'loaded'
  }

  return { rows, isLoading, problem, load }
}
