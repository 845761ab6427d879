import { clearAuthToken } from './saved-login'

/**
 * The login turned out to be invalid: forget it everywhere and let the main process show the login window. Nothing is
 * awaited, and all of local storage goes, preferences too.
 */
export function signOutEverywhere(): void {
  void clearAuthToken()
  localStorage.clear()
  // The main process reports its own failures; the page is on its way out.
  globalThis.desktopApi?.logout().catch(() => undefined)
}
