import { computed, ref } from 'vue'
import { formatDateTime } from '@/renderer/ui/format'
import { usePoller } from '@/renderer/utils/use-poller'
import { steadyNow } from '@/renderer/utils/steady-now'

/** A polled read that has not succeeded for this long leaves its figures out of date. */
const SILENCE_MS = 4000

/** Watches a polled read, so that figures which are no longer refreshed are not taken for live ones. */
export function useFreshness() {
  /** Undefined before the first success. */
  const readAt = ref<Date>()
  const isSilent = ref(false)
  let waitingSince: number | undefined

  const watchdog = usePoller(() => {
    isSilent.value = waitingSince !== undefined && steadyNow() - waitingSince >= SILENCE_MS
  }, 1000)
  watchdog.start()

  const warning = computed(() => {
    if (!isSilent.value) return ''
    if (!readAt.value) return '数据未能加载，正在重试'
    return `数据未能更新，当前显示 ${formatDateTime(readAt.value).slice(11)} 的数据，正在重试`
  })

  function clear(): void {
    waitingSince = undefined
    readAt.value = undefined
    isSilent.value = false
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
