import { getCurrentScope, onScopeDispose } from 'vue'

type Read<Result> = (signal: AbortSignal) => Promise<Result>

/**
 * Runs a read and resolves to undefined when it has become stale, whether it succeeded or failed. A read of several
 * steps calls `signal.throwIfAborted()` after each.
 */
export interface Latest {
  /** For different data (another account, page or filter) or after a command: aborts every earlier read. */
  <Result>(read: Read<Result>): Promise<Result | undefined>
  /**
   * For the same data again, as in a poll: earlier reads go on until this one succeeds. So a poll never starves a slow
   * first load, and a hung read never blocks a later one.
   */
  refresh<Result>(read: Read<Result>): Promise<Result | undefined>
  /** Makes every read in flight stale. */
  abort(): void
}

/** The guard against stale responses; use one per kind of data. Unmounting the component aborts its reads. */
export function useLatest(): Latest {
  const inFlight = new Set<AbortController>()

  async function refresh<Result>(read: Read<Result>): Promise<Result | undefined> {
    const earlier = [...inFlight]
    const own = new AbortController()
    inFlight.add(own)
    try {
      const result = await read(own.signal)
      if (own.signal.aborted) return undefined
      for (const controller of earlier) controller.abort()
      return result
    } catch (error) {
      if (own.signal.aborted) return undefined
      throw error
    } finally {
      inFlight.delete(own)
    }
  }

  function abort(): void {
    for (const controller of inFlight) controller.abort()
    inFlight.clear()
  }

  function latest<Result>(read: Read<Result>): Promise<Result | undefined> {
    abort()
    return refresh(read)
  }

  if (getCurrentScope()) onScopeDispose(abort)
  return Object.assign(latest, { refresh, abort })
}
