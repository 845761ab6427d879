export type ResearchLocale = 'zh-CN' | 'zh-TW' | 'en'

/** One text in zh-CN, zh-TW and en. */
export type TextTriple = readonly [zhCN: string, zhTW: string, en: string]

const LOCALE_COLUMNS: Record<ResearchLocale, 0 | 1 | 2> = { 'zh-CN': 0, 'zh-TW': 1, en: 2 }

let locale: ResearchLocale = 'zh-CN'

/** The locale of every catalog lookup; texts resolved earlier keep the language they were resolved in. */
export const currentLocale = () => locale

/** Only the locale state may call this. */
export function setCurrentLocale(next: ResearchLocale): void {
  locale = next
}

export const isResearchLocale = (value: unknown): value is ResearchLocale =>
  typeof value === 'string' && Object.hasOwn(LOCALE_COLUMNS, value)

export const pickLocaleText = (texts: TextTriple): string => texts[LOCALE_COLUMNS[locale]]
