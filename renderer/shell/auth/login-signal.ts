let login = new AbortController()

/** Aborted when the user signs out. What the user has started, such as an upload, goes on until then. */
export const loginSignal = (): AbortSignal => login.signal

export function endLogin(): void {
  login.abort()
  login = new AbortController()
}
