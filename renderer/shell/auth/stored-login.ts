import { STORAGE_KEYS } from '@/common/storage-keys'

/** The account record as the account service answers it, stored whole. */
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

/** "0" stands for nobody. */
export function getUserId(): string {
  return localStorage.getItem(STORAGE_KEYS.userId) || '0'
}

export function getStoredUserInfo(): UserInfo {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEYS.userInfo) ?? '')
    return stored && typeof stored === 'object' ? (stored as UserInfo) : {}
  } catch {
    // Absent or damaged: the pages then show what they show without a record.
    return {}
  }
}

export function getUserAvatar(): string {
  return getStoredUserInfo().image || ''
}

export function getUserDisplayName(): string {
  const { username, phone } = getStoredUserInfo()
  return username || phone || '--'
}
