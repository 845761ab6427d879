import { LOGIN_KEYS, unsavedTextsDatabase } from '@/common/storage-keys'
import { resetAnalyticsUser } from '../analytics'
import { endLogin } from './login-signal'
import { clearAuthToken } from './saved-login'
import { getToken, getUserId } from './stored-login'

function clearSession(): void {
  resetAnalyticsUser()
  for (const key of LOGIN_KEYS) localStorage.removeItem(key)
}

/** Drops the research texts that the user has not saved. A failure must not keep the user signed in. */
const forgetUnsavedTexts = (userId: string) =>
  new Promise<unknown>((resolve) => {
    const name = unsavedTextsDatabase(userId)
    // The page may hold texts that a full disk has not taken yet.
    window.dispatchEvent(new Event(name))
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = resolve
    request.onblocked = resolve
    request.onerror = (failure) => {
      resolve(failure)
      // A full disk deletes nothing, either. Whoever signs in next may be the same user.
      setTimeout(() => {
        if (!getToken()) void forgetUnsavedTexts(userId)
      }, 1000)
    }
  }).catch(() => undefined)

/** Manual sign-out: preferences and the remembered credentials are kept. */
export async function relogin(): Promise<void> {
  const userId = getUserId()
  endLogin()
  clearSession()
  // The user may quit while a slow disk still deletes the texts, and must not be signed in again by that.
  await Promise.all([clearAuthToken(), forgetUnsavedTexts(userId)])
  await globalThis.desktopApi?.logout()
}
