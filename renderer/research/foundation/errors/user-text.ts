const PROGRAMMING_ERRORS = [TypeError, ReferenceError, RangeError, SyntaxError, URIError]

const writtenForUser = new WeakSet<object>()

/** For an error whose message was checked already, such as the name of a file that could not be saved. */
export function markForUser<T extends Error>(error: T): T {
  writtenForUser.add(error)
  return error
}

export const isMarkedForUser = (value: unknown): value is Error => value instanceof Error && writtenForUser.has(value)

/** The runtime's own errors, such as "Cannot read properties of null". Their text is for the log only. */
export const isProgrammingError = (value: unknown): boolean => PROGRAMMING_ERRORS.some((type) => value instanceof type)
