import { isPlainObject } from '../records/plain-object'

/** A failed research request: its message is already a sentence to show, in the language of that moment. */
export class ApiError extends Error {
  constructor(
    message: string,
    /** 0 when no readable answer came. */
    readonly status: number,
    readonly payload: unknown,
  ) {
    super(message)
    this.name = 'ApiError'
  }
}

/** The research service no longer accepts the login. */
export class UnauthorizedError extends Error {
  constructor() {
    super('登录已失效')
    this.name = 'UnauthorizedError'
  }
}

export const isAbortError = (value: unknown): boolean => isPlainObject(value) && value.name === 'AbortError'

export const abortError = (message: string): DOMException => new DOMException(message, 'AbortError')

/** What a request under way ends with when the login it was sent with has been replaced. */
export const tokenChangedError = () => abortError('Authentication changed')
