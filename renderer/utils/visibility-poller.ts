import { steadyNow } from './steady-now'

const WAKE_DEBOUNCE_MS = 250

export interface VisibilityPollerOptions {
  /** One poll. It stops when the signal aborts and handles its own failures. */
  read(signal: AbortSignal): Promise<unknown>
  /** Milliseconds from the end of one poll to the next; evaluated each time. */
  delay(): number
  /** Read at once, not only after the first delay. */
  immediate?: boolean
  /** Called when the page regains focus or visibility, before the poll that this starts. */
  onWake?(): void
  /** Earliest time of the next read, as `steadyNow` counts. */
  notBefore?(): number
}

export interface VisibilityPoller {
  /** Polls now, or right after the poll in flight. */
  invalidate(): void
  /** Recomputes the next poll time after the delay or the earliest time has changed. */
  reschedule(): void
  dispose(): void
}

const isVisible = () => document.visibilityState !== 'hidden' && !document.hidden

/** Polls while the page is visible, one request at a time, and at once when the user returns. */
export function createVisibilityPoller({
  read,
  delay,
  immediate = true,
  onWake,
  notBefore,
}: VisibilityPollerOptions): VisibilityPoller {
  let timer: ReturnType<typeof setTimeout> | undefined
  let reading: AbortController | null = null
  let disposed = false
  let isDue = immediate
  let wasHidden = !isVisible()
  let lastRead = steadyNow()
  let lastWake = -Infinity

  function schedule(): void {
    clearTimeout(timer)
    if (disposed || reading || !isVisible()) return
    const now = steadyNow()
    const wait = Math.max(isDue ? now : lastRead + delay(), notBefore?.() ?? 0) - now
    if (wait <= 0) void run()
    else timer = setTimeout(schedule, wait)
  }

  async function run(): Promise<void> {
    const current = new AbortController()
    reading = current
    isDue = false
    try {
      await read(current.signal)
    } catch {
      // `read` reports its own failures; polling continues.
    }
    reading = null
    if (!current.signal.aborted) lastRead = steadyNow()
    schedule()
  }

  function invalidate(): void {
    isDue = true
    schedule()
  }

  function wake(): void {
    const now = steadyNow()
    if (!isVisible() || (!wasHidden && now - lastWake < WAKE_DEBOUNCE_MS)) return
    wasHidden = false
    lastWake = now
    onWake?.()
    if (!reading || reading.signal.aborted) invalidate()
  }

  function onVisibilityChange(): void {
    if (isVisible()) return wake()
    wasHidden = true
    clearTimeout(timer)
    reading?.abort()
  }

  window.addEventListener('focus', wake)
  document.addEventListener('visibilitychange', onVisibilityChange)
  schedule()

  return {
    invalidate,
    reschedule: schedule,
    dispose() {
      disposed = true
      clearTimeout(timer)
      reading?.abort()
      window.removeEventListener('focus', wake)
      document.removeEventListener('visibilitychange', onVisibilityChange)
    },
  }
}
