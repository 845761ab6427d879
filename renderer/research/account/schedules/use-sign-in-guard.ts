import { onScopeDispose } from 'vue'
import { readToken } from '@/renderer/research/foundation/requests/core'

/**
 * Call the result before a request. The check it returns fails once the token has changed or the component is gone;
 * the page is recreated for each user.
 */
export function useSignInGuard(): () => () => boolean {
  let isDisposed = false
  onScopeDispose(() => (isDisposed = true))
  return () => {
    const token = readToken()
    return () => !isDisposed && readToken() === token
  }
}
