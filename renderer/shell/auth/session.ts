import { LOGIN_KEYS, STORAGE_KEYS, unsavedTextsDatabase } from '@/common/storage-keys'
import { toast } from '@/renderer/ui/overlays/toast'
import { isRecord } from '@/renderer/utils/values'
import { resetAnalyticsUser } from '../analytics'
import { authApi } from './auth-api'
import { httpPost } from '../http'
import { clearAuthToken } from './saved-login'
import { getUserId, storeUserInfo } from './stored-login'

export * from './saved-login'
export * from './stored-login'

/** Reloads the account record; a failure only shows a toast. */
export async function fetchUserInfo(): Promise<void> {
  const fallback = '获取用户信息失败！'
  try {
    const response = await authApi.getUserInfo()
    if (Number(response.code) === 200 && isRecord(response.data)) {
      storeUserInfo(response.data)
      if (response.data.id != null) localStorage.setItem(STORAGE_KEYS.userId, String(response.data.id))
    } else {
      toast.error(response.message || fallback)
    }
  } catch (error) {
    toast.error((error as Error).message || fallback)
  }
}

/** Tells the local backend who is signed in. */
export async function reportTelemetrySession(): Promise<void> {
  const modifyUser = getUserId()
  if (modifyUser === '0') return
  // Telemetry only: no user waits for it.
  await httpPost('/api/v1/telemetry/session', { modifyUser }).catch(() => undefined)
}

function clearSession(): void {
  resetAnalyticsUser()
  for (const key of LOGIN_KEYS) localStorage.removeItem(key)
}

/** Drops the research texts that the user has not saved. A failure must not keep the user signed in. */
const forgetUnsavedTexts = (userId: string) =>
  new Promise<unknown>((resolve) => {
    const request = indexedDB.deleteDatabase(unsavedTextsDatabase(userId))
    request.onsuccess = resolve
    request.onerror = resolve
    request.onblocked = resolve
  }).catch(() => undefined)

/** Manual sign-out: preferences and the remembered credentials are kept. */
export async function relogin(): Promise<void> {
  const userId = getUserId()
  clearSession()
  await forgetUnsavedTexts(userId)
  await clearAuthToken()
  await globalThis.desktopApi?.logout()
}
