import type { ApiEnvelope } from '@/common/envelope'
import { toast } from '@/renderer/ui/toast'

/** The answer when its code is 0. Otherwise nothing: the user has been told why, in the backend's words or in ours. */
export async function askBackend<Data>(
  request: Promise<ApiEnvelope<Data>>,
  fallback: string,
): Promise<ApiEnvelope<Data> | undefined> {
  try {
    const answer = await request
    if (answer.code === 0) return answer
    toast.error(answer.message || fallback)
  } catch (error) {
    toast.error((error as Error).message || fallback)
  }
  return undefined
}
