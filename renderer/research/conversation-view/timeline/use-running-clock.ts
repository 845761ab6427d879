/*
 * Provides a ticking clock. Each change of the condition clears the old interval and refreshes the
 * time, so at most one timer runs, and the scope's end clears it.
 */
import { onScopeDispose, shallowRef, watch, type Ref } from 'vue'

/** The current time, updated at every tick while active. */
export function useRunningClock(isRunning: () => boolean, tickMs = 1000): Readonly<Ref<number>> {
  const now = shallowRef(Date.now())
  let timer: ReturnType<typeof setInterval> | undefined
  watch(
    isRunning,
    (running) => {
      clearInterval(timer)
      now.value = Date.now()
      if (running) timer = setInterval(() => (now.value = Date.now()), tickMs)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearInterval(timer))
  return now
}
