import { getCurrentScope, onScopeDispose } from 'vue'

export interface Poller {
  /** The first run comes after one interval. Starting a running poller changes nothing. */
  start(): void
  stop(): void
}

/**
 * Runs a task every `interval` ms, skipping ticks while it is still running. Tasks handle their own failures.
 * With `pauseWhileHidden` it rests while the page is hidden, and runs at once when the user returns. Stops when the
 * component unmounts.
 */
export function usePoller(
  task: () => unknown,
  interval: number,
  { pauseWhileHidden = false }: { pauseWhileHidden?: boolean } = {},
): Poller {
  let timer: ReturnType<typeof setInterval> | undefined

  /** Begins a new series of runs, which does not wait for a run of the last one. */
  function restart(): () => Promise<void> {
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
    clearInterval(timer)
    timer = setInterval(() => void tick(), interval)
    return tick
  }

  function onVisibilityChange(): void {
    if (!document.hidden) void restart()()
  }

  function start(): void {
    if (timer !== undefined) return
    restart()
    if (pauseWhileHidden) document.addEventListener('visibilitychange', onVisibilityChange)
  }

  function stop(): void {
    clearInterval(timer)
    timer = undefined
    if (pauseWhileHidden) document.removeEventListener('visibilitychange', onVisibilityChange)
  }

  if (getCurrentScope()) onScopeDispose(stop)
  return { start, stop }
}
