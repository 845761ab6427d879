import { toast } from '@/renderer/ui/overlays/toast'
import { isRecord } from '@/renderer/utils/values'
import { authApi } from './auth-api'
import { httpPost, isLoginRefused, type RequestOptions } from '../http'
import { addToSavedLogin } from './saved-login'
import { getStoredUserInfo, getToken, getUserId, isUserKnown, storeUserInfo } from './stored-login'

export * from './saved-login'
export * from './stored-login'

/** Nobody waits longer for the account record: the main window reads a missing one again. */
const USER_INFO_LIMIT = { timeout: 10_000 }

async function readUserInfo(options?: RequestOptions): Promise<void> {
  const token = getToken()
  const { code, message, data } = await authApi.getUserInfo({ ...USER_INFO_LIMIT, ...options })
  if (Number(code) !== 200 || !isRecord(data)) throw new Error(message)
  // It may arrive after a sign-out, and must not reach the next user.
  if (token !== getToken()) return
  storeUserInfo(data)
}

/** Reloads the account record; a failure only shows a toast. */
export async function fetchUserInfo(options?: RequestOptions): Promise<void> {
  await readUserInfo(options).catch((error: Error) => {
    const text = isLoginRefused(error) ? '登录已失效，请重新登录' : error.message
    toast.error(text || '获取用户信息失败！')
  })
}

/**
 * After a failed read at the login, or a lost page storage. Until the id is there, requests go out for user "0"; the saved
 * login may still know it when the record is gone.
 */
export async function findMissingUser(): Promise<void> {
  const isIdMissing = getUserId() === '0'
  if (!getToken() || (!isIdMissing && isUserKnown(getStoredUserInfo()))) return
  // The trading backend stops with a sign-out, which nobody asked for here.
  await readUserInfo({ skipAuthLogout: true }).catch(() => undefined)
  const userId = getUserId()
  if (!isIdMissing || userId === '0') return
  void reportTelemetrySession()
  await addToSavedLogin(userId)
}

/** Tells the local backend who is signed in. */
export async function reportTelemetrySession(): Promise<void> {
  const modifyUser = getUserId()
  if (modifyUser === '0') return
  // Telemetry only: no user waits for it.
  await httpPost('/api/v1/telemetry/session', { modifyUser }).catch(() => undefined)
}
