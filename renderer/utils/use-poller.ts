import { getCurrentScope, onScopeDispose } from 'vue'

export interface Poller {
  /** The first run comes after one interval. Starting a running poller changes nothing. */
  start(): void
  stop(): void
}

/**
 * Repeats a read every `interval` ms and skips a tick while the last run is under way. Tasks report their own failures.
 * It stops with the component that made it.
 */
export function usePoller(
  task: () => unknown,
  interval: number,
  { restWhileHidden = false }: { restWhileHidden?: boolean } = {},
): Poller {
  let timer: ReturnType<typeof setInterval> | undefined

  function start(): void {
    if (timer !== undefined) return
    // Of this start alone: a run that outlives a stop does not hold up the next start.
    let running = false
    timer = setInterval(async () => {
      if (running || (restWhileHidden && document.hidden)) return
      running = true
      try {
        await task()
      } finally {
        running = false
      }
    }, interval)
  }

  function stop(): void {
    clearInterval(timer)
    timer = undefined
  }

  if (getCurrentScope()) onScopeDispose(stop)
  return { start, stop }
}
