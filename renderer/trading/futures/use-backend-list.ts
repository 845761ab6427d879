import { ref, shallowRef } from 'vue'
import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { toast } from '@/renderer/ui/overlays/toast'
import { useLatest } from '@/renderer/utils/use-latest'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { askBackend } from '@/renderer/trading/shared/ask-backend'

export const LIST_POLL_INTERVAL_MS = 30_000

/** A list of the backend as the page shows it: its rows, whether it waits for them, and why the last read failed. */
export function useBackendList<Row>(read: (options: RequestOptions) => Promise<ApiEnvelope<Row[]>>, failure: string) {
  const rows = shallowRef<Row[]>([])
  const isLoading = ref(true)
  const problem = ref('')
  const latest = useLatest()

  async function load(): Promise<'read' | 'failed' | 'overtaken'> {
    // Rows stay through a new read; after a failure the attempt is to be seen.
    if (problem.value) isLoading.value = true
    let sentence = ''
    const tell = (text: string) => toast.error((sentence = text))
    const request = latest((signal) => read({ signal, ...READ_LIMIT }))
    const answer = await askBackend(request, failure, { tell })
    if (!answer && !sentence) return 'overtaken'
    rows.value = answer?.data ?? []
    problem.value = sentence
    isLoading.value = false
    return answer ? 'read' : 'failed'
  }

  return { rows, isLoading, problem, load }
}
