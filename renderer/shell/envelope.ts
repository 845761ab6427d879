import type { ApiEnvelope } from '@/common/envelope'

/** The code given to a body that is not an envelope. */
export const MALFORMED = 'malformed'

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Turns null, an HTML page and the like into a failure without a message, so callers show their fallback text. */
export function toEnvelope<Data>(body: ApiEnvelope<Data>): ApiEnvelope<Data> {
  if (!isRecord(body) || body.code == null) return { code: MALFORMED }
  return { ...body, message: typeof body.message === 'string' ? body.message : undefined }
}
