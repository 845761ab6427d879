import { ref, shallowRef, toRef, type Ref } from 'vue'
import type { RequestOptions } from '@/renderer/shell/http'
import { joinReads, useListState } from '@/renderer/utils/use-list-state'
import { usePoller } from '@/renderer/utils/use-poller'
import { firmofferApi, type FirmofferLogQuery } from '@/renderer/trading/api/futures-api'
import type { LogLine, StrategyId } from '@/renderer/trading/api/futures-records'
import { assertEnvelopeOk, describeRequestError } from '@/renderer/trading/api/envelope'
import { POLL_LIMIT } from '@/renderer/trading/api/poll-limit'
import { reportFailure } from '@/renderer/trading/shared/report-failure'

const STRATEGY_LOG_PAGE_SIZE = 20
const LOG_TAIL_COUNT = 50
const LOG_TAIL_POLL_INTERVAL_MS = 5000
/** New lines push out the oldest beyond this, unless the user reads them; scrolling to the end brings them back. */
const MOST_LINES = 1000

export interface LogFilter {
  /** "YYYY-MM-DD HH:mm:ss" */
  startTime?: string | null
  endTime?: string | null
  keyword?: string
}

const FAILURE = '获取实盘运行日志数据异常!'

async function requestLines(query: FirmofferLogQuery, options: RequestOptions): Promise<LogLine[]> {
  return assertEnvelopeOk(await firmofferApi.getFirmofferLogInfo(query, options), FAILURE).data?.logs ?? []
}

/** The log of the selected live strategy, newest first, growing at both ends. */
export function useStrategyLog(strategyId: Readonly<Ref<StrategyId | null>>) {
  const reasonOf = (error: unknown) => describeRequestError(error, FAILURE)
  const reads = useListState<LogLine[]>([], reasonOf)
  /** The newest lines are read apart: they must not make an older page stale that comes slowly. */
  const tail = useListState<void>(undefined, reasonOf)
  const filter = shallowRef<LogFilter>({})
  /** Toggled to make the views reset their filter controls. */
  const shouldResetFilter = ref(false)
  /** The list is scrolled away from its newest lines. */
  const isReadingOlder = ref(false)
  let hasMore = true

  const activeFilter = () => Object.fromEntries(Object.entries(filter.value).filter(([, value]) => value))

  async function read(lastId: LogLine['id'] | null) {
    const productStrategyId = strategyId.value
    if (productStrategyId === null) return
    const query = { productStrategyId, lastId, count: STRATEGY_LOG_PAGE_SIZE, ...activeFilter() }
    const outcome = await reads.load(
      (signal) => requestLines(query, { signal }),
      (page) => {
        // The line that this page follows may have been pushed out meanwhile.
        if (lastId !== null && lastId !== reads.data.at(-1)?.id) return reads.data
        hasMore = page.length === STRATEGY_LOG_PAGE_SIZE
        return lastId === null ? page : [...reads.data, ...page]
      },
    )
    if (outcome === 'failed') reportFailure(reads.error, FAILURE)
  }

  async function readTail() {
    const productStrategyId = strategyId.value
    if (productStrategyId === null || Object.keys(activeFilter()).length > 0) return
    const query = { productStrategyId, count: LOG_TAIL_COUNT }
    await tail.refresh((signal) => requestLines(query, { signal, ...POLL_LIMIT }), addNewest)
  }

  function addNewest(newest: LogLine[]): void {
    const shown = reads.data
    if (shown.length === 0) hasMore = newest.length === LOG_TAIL_COUNT
    const largest = Math.max(0, ...shown.map(({ id }) => Number(id)))
    const added = newest.filter(({ id }) => Number(id) > largest)
    // After a burst or a pause there may be more new lines than one read brings, so those in between would be missing.
    const startsAnew = shown.length > 0 && added.length === LOG_TAIL_COUNT
    if (startsAnew && isReadingOlder.value) return
    const all = startsAnew ? added : [...added, ...shown]
    const hasTooMany = all.length > MOST_LINES && !isReadingOlder.value
    hasMore ||= startsAnew || hasTooMany
    const lines = hasTooMany ? all.slice(0, MOST_LINES) : all
    // The newest lines say nothing of older ones that load or could not be read.
    if (shown.length > 0) reads.amend(lines)
    else reads.show(lines)
  }
  usePoller(readTail, LOG_TAIL_POLL_INTERVAL_MS).start()

  /** Requests in flight for the previous strategy or filter become stale. */
  function empty() {
    reads.clear()
    tail.clear()
    hasMore = true
  }

  return {
    lines: toRef(reads, 'data'),
    reads: joinReads(() => [reads, tail], reads.retry),
    shouldResetFilter,
    isReadingOlder,
    /** Call when the selected strategy changes. */
    reset() {
      empty()
      filter.value = {}
      shouldResetFilter.value = !shouldResetFilter.value
    },
    reload: () => read(null),
    async loadMore() {
      if (hasMore) await read(reads.data.at(-1)?.id ?? null)
    },
    async search(change: LogFilter) {
      empty()
      filter.value = { ...filter.value, ...change }
      await read(null)
    },
  }
}
