import { describeRequestError } from '@/renderer/trading/api/envelope'
import { toast } from '@/renderer/ui/overlays/toast'

/** Shows a failure as an error toast and returns its text, for pages that also show it in place. */
export function reportFailure(error: unknown, fallback: string): string {
  const message = describeRequestError(error, fallback)
  toast.error(message)
  return message
}
