import { LOGIN_KEYS, unsavedTextsDatabase } from '@/common/storage-keys'
import { resetAnalyticsUser } from '../analytics'
import { endLogin } from './login-signal'
import { clearAuthToken } from './saved-login'
import { getToken, getUserId } from './stored-login'

function clearSession(): void {
  resetAnalyticsUser()
  for (const key of LOGIN_KEYS) localStorage.removeItem(key)
}

/** Drops the research texts that the user has not saved. The browser does so also when this page has gone. */
async function forgetUnsavedTexts(userId: string): Promise<void> {
  const name = unsavedTextsDatabase(userId)
  // The page may hold texts that a full disk has not taken yet.
  window.dispatchEvent(new Event(name))
  indexedDB.deleteDatabase(name).onerror = () => {
    // A full disk deletes nothing, either. Whoever signs in next may be the same user.
    setTimeout(() => {
      if (!getToken()) void forgetUnsavedTexts(userId)
    }, 1000)
  }
}

/** Manual sign-out: preferences and the remembered credentials are kept. */
export async function relogin(): Promise<void> {
  const userId = getUserId()
  endLogin()
  clearSession()
  // Neither a failure nor a slow disk must keep the user signed in.
  void forgetUnsavedTexts(userId).catch(() => undefined)
  await clearAuthToken()
  await globalThis.desktopApi?.logout()
}
