/** Chromium's numeric codes of these errors. */
const CODES: Record<string, number> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_TIMED_OUT: -7,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_INVALID_URL: -300,
  ERR_EMPTY_RESPONSE: -324,
}

/** The error of a failed navigation; one that was replaced or whose page has closed counts as aborted. */
export function loadFailure(error: unknown): { code: number; description: string } {
  const text = String(error)
  const named = /net::(ERR_\w+)/.exec(text)?.[1]
  const ended = /interrupted by another navigation|has been closed|frame was detached/i.test(text)
  const description = named ?? (ended ? 'ERR_ABORTED' : 'ERR_FAILED')
  return { code: CODES[description] ?? CODES.ERR_FAILED, description }
}
