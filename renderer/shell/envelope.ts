import type { ApiEnvelope } from '@/common/envelope'
import { isRecord, scalarText } from '@/renderer/utils/values'

export const isEnvelope = (body: unknown): body is ApiEnvelope => isRecord(body) && scalarText(body.code) !== ''

/** The code given to a body that is not an envelope. */
export const MALFORMED = 'malformed'

/** Turns null, an HTML page and the like into a failure without a message, so callers show their fallback text. */
export function toEnvelope<Data>(body: ApiEnvelope<Data>): ApiEnvelope<Data> {
  if (!isEnvelope(body)) return { code: MALFORMED }
  return { ...body, message: typeof body.message === 'string' ? body.message : undefined }
}
