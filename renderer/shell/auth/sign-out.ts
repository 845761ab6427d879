import { clearAuthToken } from './saved-login'

/**
 * The login is invalid: clear it everywhere and let the main process show the login window. Nothing is
 * awaited, and all of local storage is cleared, including preferences.
 */
export function signOutEverywhere(): void {
  void clearAuthToken()
  localStorage.clear()
  // The main process reports its own failures, and this page is about to close.
  globalThis.desktopApi?.logout().catch(() => undefined)
}
