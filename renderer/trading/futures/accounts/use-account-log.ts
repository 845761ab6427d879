import { ref, shallowRef, type Ref } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { askBackend } from '@/renderer/trading/shared/ask-backend'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import type { LogLine } from '@/renderer/trading/api/futures-records'

const ACCOUNT_LOG_PAGE_SIZE = 20

/** The log of the selected account, newest first, as far as the user has paged through it. */
export function useAccountLog(accountId: Readonly<Ref<string | null>>) {
  const lines = shallowRef<LogLine[]>([])
  /** Nothing is known of it yet. */
  const isLoading = ref(false)
  const problem = ref('')
  const latest = useLatest()
  let isReading = false
  let lastPage = 1
  let hasMore = true

  /** Another account is shown, or none. */
  function clear() {
    latest.abort()
    lines.value = []
    problem.value = ''
    isLoading.value = accountId.value !== null
    isReading = false
    lastPage = 1
    hasMore = true
  }

  async function read(page: number) {
    if (accountId.value === null || isReading) return
    isReading = true
    if (problem.value) isLoading.value = true
    let sentence = ''
    const query = { accountId: accountId.value, page, pageSize: ACCOUNT_LOG_PAGE_SIZE }
    const request = latest((signal) => futureAccountApi.getAccountLogs(query, { signal, ...READ_LIMIT }))
    const answer = await askBackend(request, '获取日志失败', { tell: (text) => (sentence = text) })
    if (!answer && !sentence) return
    isReading = false
    isLoading.value = false
    problem.value = sentence
    const items = answer?.data?.items ?? []
    if (page === 1) lines.value = items
    else append(items)
    if (!answer) return
    lastPage = page
    hasMore = items.length === ACCOUNT_LOG_PAGE_SIZE
  }

  /** Lines that came in meanwhile push known ones onto the next page. */
  function append(items: LogLine[]) {
    const known = new Set(lines.value.map(({ id }) => id))
    lines.value = [...lines.value, ...items.filter(({ id }) => !known.has(id))]
  }

  return {
    lines,
    isLoading,
    problem,
    clear,
    /** The newest lines, from the top. */
    reload: () => read(1),
    /** The newest lines, unless the user has gone on to older ones. */
    refresh: async () => {
      if (lastPage === 1) await read(1)
    },
    loadMore: async () => {
      if (hasMore) await read(lastPage + 1)
    },
  }
}
