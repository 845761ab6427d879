import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { steadyNow } from '@/renderer/utils/steady-now'

/** A request that is silent for longer may never end, so the next press sends another one. */
const PATIENCE_MS = 15_000
/** A large archive may take minutes to prepare. */
const SILENCE_LIMIT_MS = 5 * 60_000

export type AwaitedFile = ReturnType<typeof awaitFile>

type FileRequest = (signal: AbortSignal, onBytes: () => void) => Promise<Blob>

/** A file that may be asked for repeatedly. The first complete response counts, or the failure that leaves no hope. */
export function awaitFile(login: AbortSignal) {
  const ending = new AbortController()
  const signal = AbortSignal.any([login, ending.signal])
  let take: (file: Blob) => void
  let fail: (error: unknown) => void
  const file = new Promise<Blob>((resolve, reject) => {
    take = resolve
    fail = reject
  })
  /** The latest request, and those before it that have shown life since. */
  const hopeful = new Set<symbol>()
  let heardAt = -Infinity
  let timer: ReturnType<typeof setTimeout> | undefined

  function end(): void {
    clearTimeout(timer)
    ending.abort()
  }

  function noteLife(): void {
    heardAt = steadyNow()
    clearTimeout(timer)
    timer = setTimeout(() => {
      fail(normalizeWorkspaceError({ status: 408 }))
      end()
    }, SILENCE_LIMIT_MS)
  }

  /** Does nothing while an earlier request shows life. */
  async function request(send: FileRequest): Promise<void> {
    if (signal.aborted || steadyNow() - heardAt < PATIENCE_MS) return
    const id = Symbol()
    const noteBytes = () => {
      hopeful.add(id)
      noteLife()
    }
    hopeful.clear()
    noteBytes()
    try {
      take(await send(signal, noteBytes))
    } catch (error) {
      hopeful.delete(id)
      if (hopeful.size > 0) return
      fail(error)
    }
    end()
  }

  return { file, request }
}
