import type { ApiEnvelope } from '@/common/envelope'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { toast } from '@/renderer/ui/overlays/toast'
import { fetchUserInfo, reportTelemetrySession, setAuthToken } from '../auth/session'

/** Awaits a login or registration. Without data the user has been told why; a refusal is the service's own word. */
export async function askForLogin<Data>(
  request: Promise<ApiEnvelope<Data>>,
): Promise<{ data?: Data; isRefused?: boolean }> {
  try {
    const { code, message, data } = await request
    if (Number(code) === 200 && data) return { data }
    toast.error(message || '网络异常,请稍后再试!')
    return { isRefused: true }
  } catch (error) {
    toast.error((error as Error).message || '请求失败，请检查网络连接')
    return {}
  }
}

export async function signIn(token: string): Promise<void> {
  localStorage.setItem(STORAGE_KEYS.token, token)
  await fetchUserInfo()
  void reportTelemetrySession()
}

/** The main process keeps the login: the next start opens the main window without this page. */
export async function saveLogin(token: string): Promise<void> {
  await setAuthToken({ token, userId: localStorage.getItem(STORAGE_KEYS.userId) ?? undefined })
}

export async function openMainWindow(): Promise<void> {
  // A window that does not open is the main process's to report.
  await globalThis.desktopApi?.loginSuccess().catch(() => undefined)
}
