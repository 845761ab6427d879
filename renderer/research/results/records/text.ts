/*
 * Turns values of any type into display text, with a dash for blanks, and passes on the locale
 * helpers.
 */
import { isBlank } from './readers'

export const MISSING = '—'

export type Tone = 'positive' | 'negative' | 'neutral'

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

/**
 * False, undefined and empty parts leave no stray dot: 'A', false, 'B' gives 'A · B'.
 */
export const joinWithDots = (parts: (string | false | undefined)[]): string => parts.filter(Boolean).join(' · ')

export { textForLocale, translatorFor, type TextTriple } from '@/renderer/research/foundation/messages/locale'
