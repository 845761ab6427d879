/*
 * Provides the real clock on system timers, and a time limit for promises that works with any
 * clock.
 */
import type { Clock } from './host'

export const systemClock: Clock = {
  now: () => Date.now(),
  sleep: (milliseconds, signal) =>
    new Promise((resolve) => {
      // A signal that is already aborted fires no further event, so without this the sleep would
      // last its full time.
      if (signal?.aborted) return resolve()
      const end = () => {
        clearTimeout(timer)
        signal?.removeEventListener('abort', end)
        resolve()
      }
      const timer = setTimeout(end, milliseconds)
      signal?.addEventListener('abort', end, { once: true })
    }),
  after(milliseconds, action) {
    const timer = setTimeout(action, milliseconds)
    return () => clearTimeout(timer)
  },
  every(milliseconds, action) {
    const timer = setInterval(action, milliseconds)
    return () => clearInterval(timer)
  },
}

/** The result, or undefined when the time runs out first. */
export async function atMost<T>(clock: Clock, milliseconds: number, work: Promise<T>): Promise<T | undefined> {
  const settled = new AbortController()
  try {
    // Running out of time doesn't cancel the work; a rejection before then reaches the caller.
    return await Promise.race([work, clock.sleep(milliseconds, settled.signal).then(() => undefined)])
  } finally {
    // Ends the sleep that lost the race, so its timer doesn't linger.
    settled.abort()
  }
}
