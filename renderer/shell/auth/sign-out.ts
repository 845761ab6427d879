import { STORAGE_KEYS } from '@/common/storage-keys'
import { endLogin } from './login-signal'
import { clearAuthToken } from './saved-login'

/**
 * For every question before a sign-out: the main process stops the local backend, and starts it for the next user. An
 * update of the running client costs the same.
 */
export const SIGN_OUT_COST = '交易服务会重启，运行中的策略会中断。'

/**
 * The login is invalid: clear it everywhere and let the main process show the login window. Nothing is
 * awaited, and all of local storage is cleared, including preferences. The login page says what it has cost.
 */
export function signOutEverywhere(): void {
  endLogin()
  void clearAuthToken()
  localStorage.clear()
  localStorage.setItem(STORAGE_KEYS.refusedLogin, 'true')
  // The main process reports its own failures, and this page is about to close.
  globalThis.desktopApi?.logout().catch(() => undefined)
}
