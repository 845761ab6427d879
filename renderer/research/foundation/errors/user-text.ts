const PROGRAMMING_ERRORS = [TypeError, ReferenceError, RangeError, SyntaxError, URIError]

const writtenForUser = new WeakSet<Error>()

/** For an error that keeps a runtime type, such as a network TypeError, but whose message was written for display. */
export function markForUser<T extends Error>(error: T): T {
  writtenForUser.add(error)
  return error
}

/** The runtime's own errors, such as "Cannot read properties of null". Their text is for the log only. */
export const isProgrammingError = (value: unknown): boolean =>
  PROGRAMMING_ERRORS.some((type) => value instanceof type && !writtenForUser.has(value))

/** The message of an error that was thrown for the user to read; the fallback for anything else. */
export function userErrorText(error: unknown, fallback: string): string {
  if (!isProgrammingError(error)) return error instanceof Error ? error.message : fallback
  console.error(error)
  return fallback
}
