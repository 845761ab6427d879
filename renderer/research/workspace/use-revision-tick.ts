import { useEventListener } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { steadyNow } from '@/renderer/utils/steady-now'

const TICK_MS = 5000
const IDLE_INTERVAL_MS = 15_000
/** Timers fire a little early or late, which must not postpone a check by a whole tick. */
const JITTER_MS = 100

/** Asks for a check of the workspace's revisions now and then, and whenever the user returns to the window. */
export function useRevisionTick(isUrgent: () => boolean, check: () => void): void {
  let lastCheckAt = 0

  function start(): void {
    if (document.hidden) return
    lastCheckAt = steadyNow()
    check()
  }

  const timer = setInterval(() => {
    if (steadyNow() - lastCheckAt + JITTER_MS >= (isUrgent() ? TICK_MS : IDLE_INTERVAL_MS)) start()
  }, TICK_MS)
  onScopeDispose(() => clearInterval(timer))
  useEventListener(window, 'focus', start)
  useEventListener(document, 'visibilitychange', start)
}
