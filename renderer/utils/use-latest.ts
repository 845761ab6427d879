import { getCurrentScope, onScopeDispose } from 'vue'

export interface Latest {
  /**
   * Answers undefined when a newer read of this kind, or `abort`, overtook this one, however it ended. A read of several
   * steps asks `signal.throwIfAborted()` after each.
   */
  <Answer>(read: (signal: AbortSignal) => Promise<Answer>): Promise<Answer | undefined>
  /** Drops the read in flight: what it was asked for is no longer shown. */
  abort(): void
}

/**
 * The latest answer wins: one of these for each kind of read. A new read aborts the one before it; leaving the component
 * that made it aborts the last.
 */
export function useLatest(): Latest {
  let current: AbortController | undefined

  async function latest<Answer>(read: (signal: AbortSignal) => Promise<Answer>): Promise<Answer | undefined> {
    current?.abort()
    const own = (current = new AbortController())
    try {
      const answer = await read(own.signal)
      return own.signal.aborted ? undefined : answer
    } catch (error) {
      if (own.signal.aborted) return undefined
      throw error
    }
  }

  const abort = () => current?.abort()
  if (getCurrentScope()) onScopeDispose(abort)
  return Object.assign(latest, { abort })
}
