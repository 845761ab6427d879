import { useEventListener } from '@vueuse/core'
import { researchApiBase } from './requests/api-url'
import { readToken } from './requests/core'

/** Changes with the user or the service. It contains the token: compare it in memory, never store or log it. */
export const signInIdentityKey = (): string =>
  JSON.stringify([readToken(), localStorage.getItem('userid'), researchApiBase()])

/** Calls back when another window signs in or out. */
export function useSignInChange(callback: () => void): void {
  useEventListener('storage', ({ key }) => {
    if (key === null || key === 'token' || key === 'userid') callback()
  })
}
