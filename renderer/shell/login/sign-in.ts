import type { ApiEnvelope } from '@/common/envelope'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { toast } from '@/renderer/ui/overlays/toast'
import { isRecord } from '@/renderer/utils/values'
import { clearAuthToken, fetchUserInfo, reportTelemetrySession, setAuthToken, storeToken } from '../auth/session'
import { MALFORMED } from '../envelope'

/** Awaits a login or registration and toasts any failure. `isRefused` means that the service rejected it. */
export async function awaitLogin<Data>(
  request: Promise<ApiEnvelope<Data>>,
): Promise<{ data?: Data; isRefused?: boolean }> {
  try {
    const { code, message, data } = await request
    const isOk = Number(code) === 200 && !!data
    const token = isRecord(data) ? data.token : data
    if (isOk && typeof token === 'string' && token) return { data }
    toast.error((!isOk && message) || '网络异常,请稍后再试!')
    // A malformed response says nothing about the password.
    return { isRefused: !isOk && code !== MALFORMED }
  } catch (error) {
    toast.error((error as Error).message || '请求失败，请检查网络连接')
    return {}
  }
}

export async function signIn(token: string): Promise<void> {
  // A login that is still saved would replace this one in the main window.
  await clearAuthToken()
  storeToken(token)
  await fetchUserInfo()
  void reportTelemetrySession()
}

/** The main process keeps the login: the next start opens the main window without this page. */
export async function saveLogin(token: string): Promise<void> {
  await setAuthToken({ token, userId: localStorage.getItem(STORAGE_KEYS.userId) ?? undefined })
}

/** Ends with this window, which closes when the main window shows. Until then the form stays busy: nobody logs in twice. */
export async function openMainWindow(): Promise<void> {
  // The main process reports it if the window fails to open.
  await globalThis.desktopApi?.loginSuccess().catch(() => undefined)
}
