import { ref } from 'vue'
import { isBackendGone } from '@/renderer/shell/backend-gone'
import { formatDateTime } from '@/renderer/ui/format'
import { usePoller } from '@/renderer/utils/use-poller'
import { steadyNow } from '@/renderer/utils/steady-now'

/** How much later than the next poll a response may come. */
const GRACE_MS = 4000
/** More names than these would push the time out of the line. */
const MOST_NAMES = 2

export type Freshness = ReturnType<typeof useFreshness>

/** Watches a read that is polled, so that data which is no longer refreshed is not taken for live. */
export function useFreshness(name: string, pollMs: number) {
  /** Undefined before the first success. */
  const readAt = ref<Date>()
  /** For how long no read has succeeded; it goes on counting, as a warning names the day once that is over. */
  const silenceMs = ref(0)
  /** The last response came so late that the next one would bring the warning back: it stays until one comes in time. */
  const isLate = ref(false)
  let waitingSince: number | undefined
  let inFlight = 0
  let hasFailed = false

  const isOverdue = (waitMs: number) => waitMs >= pollMs + GRACE_MS
  const isSilent = () => isLate.value || isOverdue(silenceMs.value)

  usePoller(() => {
    silenceMs.value = waitingSince === undefined ? 0 : steadyNow() - waitingSince
  }, 1000).start()

  function endWait(): void {
    waitingSince = undefined
    hasFailed = false
    silenceMs.value = 0
    isLate.value = false
  }

  /** Resolves like the read. An undefined result is that of a stale read, which may never be repeated. */
  async function track<Result>(read: Promise<Result>): Promise<Result> {
    const askedAt = steadyNow()
    waitingSince ??= askedAt
    inFlight++
    try {
      const result = await read
      if (result !== undefined) {
        const wasLate = isSilent() && isOverdue(steadyNow() - askedAt)
        endWait()
        isLate.value = wasLate
        readAt.value = new Date()
      } else if (inFlight === 1 && !hasFailed) {
        endWait()
      }
      return result
    } catch (error) {
      hasFailed = true
      throw error
    } finally {
      inFlight--
    }
  }

  return {
    name,
    readAt,
    isSilent,
    track,
    /** For other data, such as that of another unit. */
    clear(): void {
      endWait()
      readAt.value = undefined
    },
  }
}

/** Says which data stands still, and since when; empty while all of it is refreshed. */
export function freshnessWarning(reads: readonly Freshness[]): string {
  const silent = reads.filter(({ isSilent }) => isSilent())
  if (!silent.length) return ''
  const names = silent.length > MOST_NAMES ? '数据' : silent.map(({ name }) => name).join('、')
  const retry = isBackendGone.value ? '' : '，正在重试'
  const times = silent.flatMap(({ readAt }) => readAt.value?.getTime() ?? [])
  if (!times.length) return `${names}未能加载${retry}`
  const oldest = new Date(Math.min(...times))
  const [day, time] = formatDateTime(oldest).split(' ')
  const isToday = formatDateTime(new Date()).startsWith(day!)
  return `${names}未能更新，当前显示 ${isToday ? time : `${day} ${time}`} 的数据${retry}`
}
