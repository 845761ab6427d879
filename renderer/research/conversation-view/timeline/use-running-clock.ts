import { onScopeDispose, shallowRef, watch, type Ref } from 'vue'

const TICK_MS = 1000

/** The current time, updated every second while active. */
export function useRunningClock(isRunning: () => boolean): Readonly<Ref<number>> {
  const now = shallowRef(Date.now())
  let timer: ReturnType<typeof setInterval> | undefined
  watch(
    isRunning,
    (running) => {
      clearInterval(timer)
      now.value = Date.now()
      if (running) timer = setInterval(() => (now.value = Date.now()), TICK_MS)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearInterval(timer))
  return now
}
