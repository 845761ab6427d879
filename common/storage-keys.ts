/** Keys of the pages' local storage that more than one place reads. */
export const STORAGE_KEYS = {
  token: 'token',
  userId: 'userid',
  userInfo: 'userinfo',
  refusedLogin: 'refused-login',
  theme: 'app-theme',
  accountSound: 'accountSoundEnabled',
  strategySound: 'firmofferSoundEnabled',
  researchTheme: 'yune-next.theme',
} as const

/** What a login leaves in the pages' storage; a sign-out removes it. */
export const LOGIN_KEYS = [STORAGE_KEYS.token, STORAGE_KEYS.userInfo, STORAGE_KEYS.userId, STORAGE_KEYS.refusedLogin]

/** The IndexedDB database of a user's unsaved texts. A sign-out that the user asks for deletes it. */
export const unsavedTextsDatabase = (userId: string): string => `unsaved-texts:${userId}`
