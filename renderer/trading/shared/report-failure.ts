import { describeRequestError } from '@/renderer/trading/api/envelope'
import { toast } from '@/renderer/ui/overlays/toast'

/** Shows a failure as an error toast and returns its text, for pages that also show it in place. */
export function reportFailure(error: unknown, fallback: string): string {
  const message = describeRequestError(error, fallback)
  toast.error(message)
  return message
}

/** Resolves to the outcome of a load, or to false after reporting its failure. */
export async function reported(load: Promise<boolean>, fallback: string): Promise<boolean> {
  try {
    return await load
  } catch (error) {
    reportFailure(error, fallback)
    return false
  }
}
