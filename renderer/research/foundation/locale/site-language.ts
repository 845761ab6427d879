import { isResearchLocale, type ResearchLocale } from '../messages/locale'

const KEY = 'language'
const ACCOUNT_KEY = 'yune-next.account-language'
const COOKIE = 'zwk_lang'
const ONE_YEAR = 31_536_000

/**
 * The language of the overseas account site, which the research side follows in that edition. Undefined until the user
 * has chosen one here: a new installation and an expired login leave none.
 */
export function readSiteLanguage(): ResearchLocale | undefined {
  try {
    const stored = localStorage.getItem(KEY)?.trim().toLowerCase()
    if (!stored) return undefined
    return stored === 'hk' || stored === 'zh' || stored.startsWith('zh-') ? 'zh-TW' : 'en'
  } catch {
    // Unreadable storage means no choice.
    return undefined
  }
}

export function storeSiteLanguage(locale: ResearchLocale): void {
  if (typeof window === 'undefined') throw new Error('无法保存主站语言设置。')
  const language = locale === 'en' ? 'en' : 'hk'
  localStorage.setItem(KEY, language)
  document.cookie = `${COOKIE}=${language}; path=/; max-age=${ONE_YEAR}; SameSite=Lax`
}

/** The language that was last read with an account: a start shows it until the service responds. */
export function readAccountLanguage(): ResearchLocale | undefined {
  try {
    const stored = localStorage.getItem(ACCOUNT_KEY)
    return isResearchLocale(stored) ? stored : undefined
  } catch {
    return undefined
  }
}

export function rememberAccountLanguage(locale: ResearchLocale): void {
  try {
    localStorage.setItem(ACCOUNT_KEY, locale)
  } catch {
    // The next start begins in English.
  }
}
