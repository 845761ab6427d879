/** Keys of the pages' local storage that more than one place reads. */
export const STORAGE_KEYS = {
  token: 'token',
  userId: 'userid',
  userInfo: 'userinfo',
  theme: 'app-theme',
  accountSound: 'accountSoundEnabled',
  strategySound: 'firmofferSoundEnabled',
  researchTheme: 'yune-next.theme',
} as const
