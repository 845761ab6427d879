/** Lets the backend recognise the retry of a command whose outcome is unknown, so that nothing is done twice. */
export function createRequestIdMemo() {
  const ids = new Map<string, string>()

  /** The same payload keeps its id. */
  function idFor(payload: unknown): string {
    const key = JSON.stringify(payload)
    const id = ids.get(key) ?? crypto.randomUUID()
    ids.set(key, id)
    return id
  }

  /** Forgets every id: the next attempt is a new request. */
  return { idFor, forget: () => ids.clear() }
}
