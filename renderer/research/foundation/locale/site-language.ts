import type { ResearchLocale } from '../messages/locale'

const KEY = 'language'
const COOKIE = 'zwk_lang'
const ONE_YEAR = 31_536_000

/** The language of the overseas account site, which the research side follows in that edition. */
export function readSiteLanguage(): ResearchLocale {
  try {
    const stored = localStorage.getItem(KEY)?.trim().toLowerCase() ?? ''
    return stored === 'hk' || stored === 'zh' || stored.startsWith('zh-') ? 'zh-TW' : 'en'
  } catch {
    // The site also falls back to English without storage.
    return 'en'
  }
}

export function storeSiteLanguage(locale: ResearchLocale): void {
  if (typeof window === 'undefined') throw new Error('无法保存主站语言设置。')
  const language = locale === 'en' ? 'en' : 'hk'
  localStorage.setItem(KEY, language)
  document.cookie = `${COOKIE}=${language}; path=/; max-age=${ONE_YEAR}; SameSite=Lax`
}
