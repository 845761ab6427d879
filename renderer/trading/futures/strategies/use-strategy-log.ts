import { ref, shallowRef, type Ref } from 'vue'
import { useLatest } from '@/renderer/utils/use-latest'
import { usePoller } from '@/renderer/utils/use-poller'
import { READ_LIMIT } from '@/renderer/trading/api/read-limit'
import { firmofferApi } from '@/renderer/trading/api/futures-api'
import { askBackend } from '@/renderer/trading/shared/ask-backend'
import type { LogLine } from '@/renderer/trading/api/futures-records'

const STRATEGY_LOG_PAGE_SIZE = 20
const LOG_TAIL_COUNT = 50
const LOG_TAIL_POLL_INTERVAL_MS = 5000
/** New lines push out the oldest beyond this; scrolling to the end brings them back. */
const MOST_LINES = 1000

export interface LogFilter {
  /** "YYYY-MM-DD HH:mm:ss" */
  startTime?: string | null
  endTime?: string | null
  keyword?: string
}

/** The log of the selected live strategy, newest first, growing at both ends. */
export function useStrategyLog(strategyId: Readonly<Ref<number | null>>) {
  const lines = shallowRef<LogLine[]>([])
  const filter = shallowRef<LogFilter>({})
  /** Flips when the views are to empty their own filter controls. */
  const shouldResetFilter = ref(false)
  const latestPage = useLatest()
  const latestTail = useLatest()
  let hasMore = true

  const given = () => Object.fromEntries(Object.entries(filter.value).filter(([, value]) => value))

  async function read(lastId: LogLine['id'] | null) {
    const productStrategyId = strategyId.value
    if (productStrategyId === null) return
    const query = { productStrategyId, lastId, count: STRATEGY_LOG_PAGE_SIZE, ...given() }
    const request = latestPage((signal) => firmofferApi.getFirmofferLogInfo(query, { signal }))
    const answer = await askBackend(request, '获取实盘运行日志数据异常!')
    if (!answer) return
    const page = answer.data?.logs ?? []
    lines.value = lastId === null ? page : [...lines.value, ...page]
    hasMore = page.length === STRATEGY_LOG_PAGE_SIZE
  }

  async function readTail() {
    const productStrategyId = strategyId.value
    if (productStrategyId === null || Object.keys(given()).length > 0) return
    const query = { productStrategyId, count: LOG_TAIL_COUNT }
    const answer = await latestTail((signal) =>
      firmofferApi.getFirmofferLogInfo(query, { signal, ...READ_LIMIT }),
    ).catch(() => undefined) // The next tick reads again.
    const newest = (answer?.code === 0 && answer.data?.logs) || []
    if (newest.length === 0) return
    if (lines.value.length === 0) hasMore = newest.length === LOG_TAIL_COUNT
    const largest = Math.max(0, ...lines.value.map(({ id }) => Number(id)))
    const all = [...newest.filter(({ id }) => Number(id) > largest), ...lines.value]
    hasMore ||= all.length > MOST_LINES
    lines.value = all.slice(0, MOST_LINES)
  }
  usePoller(readTail, LOG_TAIL_POLL_INTERVAL_MS).start()

  /** What was on its way for the former strategy or filter is not wanted any more. */
  function empty() {
    latestPage.abort()
    latestTail.abort()
    lines.value = []
    hasMore = true
  }

  return {
    lines,
    shouldResetFilter,
    /** Another strategy is shown, or none. */
    reset() {
      empty()
      filter.value = {}
      shouldResetFilter.value = !shouldResetFilter.value
    },
    reload: () => read(null),
    async loadMore() {
      if (hasMore) await read(lines.value.at(-1)?.id ?? null)
    },
    async search(change: LogFilter) {
      empty()
      filter.value = { ...filter.value, ...change }
      await read(null)
    },
  }
}
