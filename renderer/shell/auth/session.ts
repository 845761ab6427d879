import { LOGIN_KEYS, STORAGE_KEYS } from '@/common/storage-keys'
import { toast } from '@/renderer/ui/overlays/toast'
import { resetAnalyticsUser } from '../analytics'
import { authApi } from './auth-api'
import { httpPost } from '../http'
import { clearAuthToken } from './saved-login'
import { getUserId } from './stored-login'

export * from './saved-login'
export * from './stored-login'

/** Reads the account record anew; a failure is told to the user and nothing else. */
export async function fetchUserInfo(): Promise<void> {
  const fallback = '获取用户信息失败！'
  try {
    const answer = await authApi.getUserInfo()
    if (Number(answer.code) === 200 && answer.data) {
      localStorage.setItem(STORAGE_KEYS.userInfo, JSON.stringify(answer.data))
      localStorage.setItem(STORAGE_KEYS.userId, String(answer.data.id))
    } else {
      toast.error(answer.message || fallback)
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

export function clearSession(): void {
  resetAnalyticsUser()
  for (const key of LOGIN_KEYS) localStorage.removeItem(key)
}

/** The user signs out by hand: preferences and the remembered login form stay. */
export async function relogin(): Promise<void> {
  clearSession()
  await clearAuthToken()
  await globalThis.desktopApi?.logout()
}
