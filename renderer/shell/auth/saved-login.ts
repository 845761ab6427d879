import type { AuthTokenRecord } from '@/common/bridge'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { getToken, storeToken } from './stored-login'

// The main process keeps an encrypted copy of the login. These calls never fail: without it the user logs in again.

async function getAuthToken(): Promise<AuthTokenRecord | null> {
  try {
    const record = await globalThis.desktopApi?.getAuthToken()
    return record?.token ? { token: record.token, userId: record.userId } : null
  } catch {
    return null
  }
}

export async function setAuthToken({ token, userId }: AuthTokenRecord): Promise<void> {
  await globalThis.desktopApi?.setAuthToken({ token, userId }).catch(() => undefined)
}

export async function clearAuthToken(): Promise<void> {
  await globalThis.desktopApi?.clearAuthToken().catch(() => undefined)
}

/** A registration is not saved, and a sign-out may have come in between. */
export async function addToSavedLogin(userId: string): Promise<void> {
  const saved = await getAuthToken()
  if (saved && saved.token === getToken()) await setAuthToken({ token: saved.token, userId })
}

/**
 * Returns whether the page now has a login token. The browser writes the pages' storage up to minutes late, so that after a
 * crash it may hold the login of an earlier user. A login that was never saved, as after a registration, stays.
 */
export async function restoreAuthTokenToLocalStorage(): Promise<boolean> {
  const saved = await getAuthToken()
  if (saved && saved.token !== getToken()) {
    storeToken(saved.token)
    if (saved.userId != null) localStorage.setItem(STORAGE_KEYS.userId, String(saved.userId))
  }
  return getToken() !== ''
}
