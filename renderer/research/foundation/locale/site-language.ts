import type { ResearchLocale } from '../messages/locale'

const KEY = 'language'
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
