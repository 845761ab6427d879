import type { ApiEnvelope } from '@/common/envelope'
import { toast } from '@/renderer/ui/overlays/toast'
import { describeRequestError } from '@/renderer/trading/api/envelope'

interface Asking {
  /** Codes whose answers the caller wants to have. */
  accepted?: readonly (number | string)[]
  /** Where the sentence of a failure goes. */
  tell?: (sentence: string) => void
}

/**
 * The answer when its code is 0. Otherwise nothing: the user has been told why, in the backend's words or in ours, or a
 * newer read has overtaken this one.
 */
export async function askBackend<Data>(
  request: Promise<ApiEnvelope<Data> | undefined>,
  failure: string,
  { accepted = [0], tell = toast.error }: Asking = {},
): Promise<ApiEnvelope<Data> | undefined> {
  try {
    const answer = await request
    if (!answer || accepted.includes(answer.code)) return answer
    tell(answer.message || failure)
  } catch (error) {
    tell(describeRequestError(error, failure))
  }
  return undefined
}
