import type { ApiEnvelope } from '@/common/envelope'
import { isRecord } from '@/renderer/utils/values'

/** The code given to a body that is not an envelope. */
export const MALFORMED = 'malformed'

/** Turns null, an HTML page and the like into a failure without a message, so callers show their fallback text. */
export function toEnvelope<Data>(body: ApiEnvelope<Data>): ApiEnvelope<Data> {
  if (!isRecord(body) || body.code == null) return { code: MALFORMED }
  return { ...body, message: typeof body.message === 'string' ? body.message : undefined }
}
