import { getCurrentScope, onScopeDispose } from 'vue'

export interface Poller {
  /** The first run comes after one interval. Starting a running poller changes nothing. */
  start(): void
  stop(): void
}

/**
 * Runs a task every `interval` ms, skipping ticks while it is still running. Tasks handle their own failures.
 * Stops when the component unmounts.
 */
export function usePoller(
  task: () => unknown,
  interval: number,
  { pauseWhileHidden = false }: { pauseWhileHidden?: boolean } = {},
): Poller {
  let timer: ReturnType<typeof setInterval> | undefined

  function start(): void {
    if (timer !== undefined) return
    // Per start, so that a run which outlives a stop does not block the next start.
    let running = false
    async function tick(): Promise<void> {
      if (running || (pauseWhileHidden && document.hidden)) return
      running = true
      try {
        await task()
      } finally {
        running = false
      }
    }
    timer = setInterval(() => void tick(), interval)
  }

  function stop(): void {
    clearInterval(timer)
    timer = undefined
  }

  if (getCurrentScope()) onScopeDispose(stop)
  return { start, stop }
}
