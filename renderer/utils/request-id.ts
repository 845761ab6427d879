export interface RequestIdMemo {
  /**
   * Sends a command with the id of its payload. Any HTTP response, a refusal included, ends that id; after a network
   * error or timeout the same payload is retried with the same id.
   */
  send<Result>(payload: unknown, request: (requestId: string) => Promise<Result>): Promise<Result>
  /** The id for this payload, for callers that decide themselves when an outcome is known. */
  idFor(payload: unknown): string
  /** Forgets the id of this payload, or every id: the next attempt is a new request. */
  forget(payload?: unknown): void
}

/** Lets the backend recognise the retry of a command whose outcome is unknown, so that no order is placed twice. */
export function createRequestIdMemo(makeId: () => string = () => crypto.randomUUID()): RequestIdMemo {
  const ids = new Map<string, string>()

  function idFor(payload: unknown): string {
    const key = JSON.stringify(payload)
    const id = ids.get(key) ?? makeId()
    ids.set(key, id)
    return id
  }

  async function send<Result>(payload: unknown, request: (requestId: string) => Promise<Result>): Promise<Result> {
    const key = JSON.stringify(payload)
    try {
      const result = await request(idFor(payload))
      ids.delete(key)
      return result
    } catch (error) {
      if ((error as { response?: unknown } | null)?.response) ids.delete(key)
      throw error
    }
  }

  function forget(payload?: unknown): void {
    if (payload === undefined) ids.clear()
    else ids.delete(JSON.stringify(payload))
  }

  return { send, idFor, forget }
}
