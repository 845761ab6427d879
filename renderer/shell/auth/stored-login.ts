import { ref } from 'vue'
import { LOGIN_KEYS, STORAGE_KEYS } from '@/common/storage-keys'
import { isRecord } from '@/renderer/utils/values'

/** The account record as the account service returns it, stored whole. */
export interface UserInfo {
  id?: number | string
  username?: string
  phone?: string
  countryCode?: string | number
  image?: string
  occupation?: string
  country?: string
  province?: string
  city?: string
  intro?: string
  [field: string]: unknown
}

export function getToken(): string {
  return localStorage.getItem(STORAGE_KEYS.token) ?? ''
}

/** Begins a login. The id and the record of an earlier user may still be here, as after a crash. */
export function storeToken(token: string): void {
  for (const key of LOGIN_KEYS) localStorage.removeItem(key)
  localStorage.setItem(STORAGE_KEYS.token, token)
}

/** Grows with each record that is stored, so that views follow one that arrives late. */
const storedCount = ref(0)

/** "0" when nobody is signed in, or while the account record could not be read. */
export function getUserId(): string {
  void storedCount.value
  return localStorage.getItem(STORAGE_KEYS.userId) || '0'
}

const TEXT_FIELDS = ['username', 'phone', 'image', 'occupation', 'country', 'province', 'city', 'intro']

/** The record is stored as it was received; the pages rely on these fields being strings. */
function withTextFields(user: Record<string, unknown>): UserInfo {
  for (const field of TEXT_FIELDS) {
    const value = user[field]
    if (typeof value === 'number') user[field] = String(value)
    else if (typeof value !== 'string') delete user[field]
  }
  return user
}

export function storeUserInfo(user: Record<string, unknown>): void {
  localStorage.setItem(STORAGE_KEYS.userInfo, JSON.stringify(user))
  if (user.id != null) localStorage.setItem(STORAGE_KEYS.userId, String(user.id))
  storedCount.value++
}

export function getStoredUserInfo(): UserInfo {
  void storedCount.value
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEYS.userInfo) ?? '')
    return isRecord(stored) ? withTextFields(stored) : {}
  } catch {
    // Missing or corrupt: the pages fall back to their placeholders.
    return {}
  }
}

/** False until the account record has been read. */
export const isUserKnown = (user: UserInfo): boolean => Object.keys(user).length > 0

export function getUserAvatar(): string {
  return getStoredUserInfo().image || ''
}

export function getUserDisplayName(): string {
  const { username, phone } = getStoredUserInfo()
  return username || phone || '--'
}
