export type Translate = (simplified: string, traditional: string, english: string) => string

export const translator =
  (locale: string): Translate =>
  (simplified, traditional, english) => {
    if (locale === 'en') return english
    return locale === 'zh-TW' ? traditional : simplified
  }

/** The agent answers in the language of the question, where its edition has that language. */
export function localeOf(question: string, locales: string[]): string {
  const withoutLinks = question.replace(/\[[^\]]*\]\([^)]*\)/g, '')
  return locales.includes('en') && !/\p{Script=Han}/u.test(withoutLinks) ? 'en' : locales[0]
}
