export type ResearchLocale = 'zh-CN' | 'zh-TW' | 'en'

/** One text in zh-CN, zh-TW and en. */
export type TextTriple = readonly [zhCN: string, zhTW: string, en: string]
export type Translate = (zhCN: string, zhTW?: string, en?: string) => string

const LOCALES: readonly unknown[] = ['zh-CN', 'zh-TW', 'en'] satisfies ResearchLocale[]

let locale: ResearchLocale = 'zh-CN'

/** The locale of every catalog lookup; texts resolved earlier keep the language they were resolved in. */
export const currentLocale = () => locale

/** Only the locale state may call this. */
export function setCurrentLocale(next: ResearchLocale): void {
  locale = next
}

export const isResearchLocale = (value: unknown): value is ResearchLocale => LOCALES.includes(value)

/** Any other locale reads the simplified Chinese text. */
export function textForLocale([zhCN, zhTW, en]: TextTriple, locale = 'zh-CN'): string {
  if (locale === 'en') return en
  return locale === 'zh-TW' ? zhTW : zhCN
}

export const pickLocaleText = (texts: TextTriple): string => textForLocale(texts, locale)

/** A `t` for a given locale, for code that does not follow the current one. */
export const translatorFor =
  (locale = 'zh-CN'): Translate =>
  (zhCN, zhTW = zhCN, en = zhCN) =>
    textForLocale([zhCN, zhTW, en], locale)
