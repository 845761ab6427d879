import { toRef, type Ref } from 'vue'
import { futureAccountApi } from '@/renderer/trading/api/futures-api'
import type { LogLine } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { useListState } from '@/renderer/utils/use-list-state'

const ACCOUNT_LOG_PAGE_SIZE = 20
const FAILURE = '获取日志失败'

/** The log of the selected account, newest first, as far as the user has paged through it. */
export function useAccountLog(accountId: Readonly<Ref<string | null>>) {
  const reads = useListState<LogLine[]>([], (error) => describeRequestError(error, FAILURE))
  let lastPage = 1
  let hasMore = true

  /** Call when the selected account changes. */
  function clear() {
    reads.clear()
    lastPage = 1
    hasMore = true
  }

  async function read(page: number, options?: typeof POLL_LIMIT) {
    if (accountId.value === null) return
    const query = { accountId: accountId.value, page, pageSize: ACCOUNT_LOG_PAGE_SIZE }
    await (options ? reads.refresh : reads.load)(
      async (signal) =>
        assertEnvelopeOk(await futureAccountApi.getAccountLogs(query, { signal, ...options }), FAILURE).data?.items ??
        [],
      (items) => {
        lastPage = page
        hasMore = items.length === ACCOUNT_LOG_PAGE_SIZE
        return page === 1 ? items : withOlder(items)
      },
    )
  }

  /** New lines push lines that are already shown onto the next page. */
  function withOlder(items: LogLine[]): LogLine[] {
    const known = new Set(reads.data.map(({ id }) => id))
    return [...reads.data, ...items.filter(({ id }) => !known.has(id))]
  }

  return {
    lines: toRef(reads, 'data'),
    reads,
    clear,
    /** Reloads the first page. */
    reload: () => read(1),
    /** Reloads the first page, unless the user has paged on to older lines. */
    refresh: async () => {
      if (lastPage === 1 && !reads.loading) await read(1, POLL_LIMIT)
    },
    loadMore: async () => {
      if (hasMore && !reads.loading) await read(lastPage + 1)
    },
  }
}
