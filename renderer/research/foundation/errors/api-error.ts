import { isRecord } from '@/renderer/utils/values'

/** A failed research request. Its message is ready for display, in the language active when it was created. */
export class ApiError extends Error {
  constructor(
    message: string,
    /** 0 when no readable response arrived. */
    readonly status: number,
    readonly payload: unknown,
  ) {
    super(message)
    this.name = 'ApiError'
  }
}

/** The research service rejected the token. */
export class UnauthorizedError extends Error {
  constructor() {
    super('登录已失效')
    this.name = 'UnauthorizedError'
  }
}

/** The service may have carried a write out although it failed: no usable response arrived, or only a gateway's. */
export const isUncertain = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 0 || error.status === 408 || error.status >= 500)

export const isAbortError = (value: unknown): boolean => isRecord(value) && value.name === 'AbortError'

export const abortError = (message: string): DOMException => new DOMException(message, 'AbortError')

/** Aborts a pending request whose token has been replaced. */
export const tokenChangedError = () => abortError('Authentication changed')
