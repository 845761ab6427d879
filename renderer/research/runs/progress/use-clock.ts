import { ref, watch, type Ref } from 'vue'

/** The current time, renewed every second while `isTicking` holds. */
export function useClock(isTicking: () => boolean): Ref<number> {
  const now = ref(Date.now())
  watch(
    isTicking,
    (ticking, _, onCleanup) => {
      now.value = Date.now()
      if (!ticking) return
      const timer = setInterval(() => (now.value = Date.now()), 1000)
      onCleanup(() => clearInterval(timer))
    },
    { immediate: true },
  )
  return now
}
