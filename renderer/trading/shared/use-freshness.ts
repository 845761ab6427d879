import { ref } from 'vue'
import { formatDateTime } from '@/renderer/ui/format'
import { usePoller } from '@/renderer/utils/use-poller'
import { steadyNow } from '@/renderer/utils/steady-now'

/** A polled read that has not succeeded for this long leaves its figures out of date. */
const SILENCE_MS = 4000

/** Watches a polled read, so that figures which are no longer refreshed are not taken for live ones. */
export function useFreshness() {
  /** Undefined before the first success. */
  const readAt = ref<Date>()
  const warning = ref('')
  let waitingSince: number | undefined

  /** With the day, once that is over. */
  function warningText(): string {
    if (!readAt.value) return '数据未能加载，正在重试'
    const [day, time] = formatDateTime(readAt.value).split(' ')
    const isToday = formatDateTime(new Date()).startsWith(day!)
    return `数据未能更新，当前显示 ${isToday ? time : `${day} ${time}`} 的数据，正在重试`
  }

  const watchdog = usePoller(() => {
    const isSilent = waitingSince !== undefined && steadyNow() - waitingSince >= SILENCE_MS
    warning.value = isSilent ? warningText() : ''
  }, 1000)
  watchdog.start()

  function clear(): void {
    waitingSince = undefined
    readAt.value = undefined
    warning.value = ''
  }

  /** Resolves like the read. An undefined result, which a stale read has, is no success. */
  async function track<Result>(read: Promise<Result>): Promise<Result> {
    waitingSince ??= steadyNow()
    const result = await read
    if (result !== undefined) {
      clear()
      readAt.value = new Date()
    }
    return result
  }

  return { readAt, warning, track, clear }
}
