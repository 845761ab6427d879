import { ref, shallowRef, type Ref } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import type { LogLine } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'

const ACCOUNT_LOG_PAGE_SIZE = 20
const FAILURE = '获取日志失败'

/** The log of the selected account, newest first, as far as the user has paged through it. */
export function useAccountLog(accountId: Readonly<Ref<string | null>>) {
  const lines = shallowRef<LogLine[]>([])
  /** True until the first response. */
  const isLoading = ref(false)
  const problem = ref('')
  const latest = useLatest()
  let isReading = false
  let lastPage = 1
  let hasMore = true

  /** Call when the selected account changes. */
  function clear() {
    latest.abort()
    lines.value = []
    problem.value = ''
    isLoading.value = accountId.value !== null
    isReading = false
    lastPage = 1
    hasMore = true
  }

  async function read(page: number, options?: typeof POLL_LIMIT) {
    if (accountId.value === null) return
    isReading = true
    if (problem.value) isLoading.value = true
    const query = { accountId: accountId.value, page, pageSize: ACCOUNT_LOG_PAGE_SIZE }
    try {
      const response = await latest(async (signal) =>
        assertEnvelopeOk(await futureAccountApi.getAccountLogs(query, { signal, ...options }), FAILURE),
      )
      if (!response) return
      const items = response.data?.items ?? []
      if (page === 1) lines.value = items
      else append(items)
      problem.value = ''
      lastPage = page
      hasMore = items.length === ACCOUNT_LOG_PAGE_SIZE
    } catch (error) {
      if (page === 1) lines.value = []
      problem.value = describeRequestError(error, FAILURE)
    }
    isReading = false
    isLoading.value = false
  }

  /** New lines push lines that are already shown onto the next page. */
  function append(items: LogLine[]) {
    const known = new Set(lines.value.map(({ id }) => id))
    lines.value = [...lines.value, ...items.filter(({ id }) => !known.has(id))]
  }

  return {
    lines,
    isLoading,
    problem,
    clear,
    /** Reloads the first page. */
    reload: () => read(1),
    /** Reloads the first page, unless the user has paged on to older lines. */
    refresh: async () => {
      if (lastPage === 1 && !isReading) await read(1, POLL_LIMIT)
    },
    loadMore: async () => {
      if (hasMore && !isReading) await read(lastPage + 1)
    },
  }
}
