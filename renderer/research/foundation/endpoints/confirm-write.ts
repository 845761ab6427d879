import { ApiError, isUncertain } from '../errors/api-error'

export const isGone = (error: unknown): boolean => error instanceof ApiError && error.status === 404

/** True when the record has all of the changes; otherwise undefined. */
export const holds = (record: object, changes: object): true | undefined =>
  Object.entries(changes).every(([name, value]) => record[name as keyof typeof record] === value) || undefined

/**
 * For a write without a request id. When its response is lost, `readOutcome` looks whether it was carried out: it gives
 * the write's result, or undefined when it was not.
 */
export async function confirmWrite<Result>(
  write: Promise<Result>,
  readOutcome: () => Promise<Result | undefined>,
): Promise<Result> {
  try {
    return await write
  } catch (error) {
    const outcome = isUncertain(error) ? await readOutcome().catch(() => undefined) : undefined
    if (outcome === undefined) throw error
    return outcome
  }
}
