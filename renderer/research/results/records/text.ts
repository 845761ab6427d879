import type { Translate } from '@/renderer/research/foundation/i18n'
import { isBlank } from './readers'

export const MISSING = '—'

export type Tone = 'positive' | 'negative' | 'neutral'
export type TextTriple = readonly [zhCN: string, zhTW: string, en: string]

export const textForLocale = ([zhCN, zhTW, en]: TextTriple, locale = 'zh-CN'): string =>
  locale === 'en' ? en : locale === 'zh-TW' ? zhTW : zhCN

/** A `t` for a given locale, for code that does not follow the current one. */
export const translatorFor =
  (locale = 'zh-CN'): Translate =>
  (zhCN, zhTW = zhCN, en = zhCN) =>
    textForLocale([zhCN, zhTW, en], locale)

export function displayText(value: unknown): string {
  if (isBlank(value)) return MISSING
  if (typeof value !== 'object') return String(value)
  try {
    return JSON.stringify(value)
  } catch {
    // Circular, so it has no JSON form.
    return String(value)
  }
}

export const joinWithDots = (parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(' · ')

export { escapeHtml } from '@/renderer/utils/escape-html'
