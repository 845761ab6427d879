/*
 * Turns a diagnostic into text for the user's locale. The exact tables, merged once when the
 * module loads, are asked first, then the patterns of the same code; a message found in neither is
 * shown in its original words behind a marker.
 */
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { ownEntry } from '@/renderer/utils/values'
import { DIAGNOSTIC_PATTERNS } from './diagnostic-patterns'
import { FACTOR_MESSAGES, FACTOR_PARAMS_MESSAGES } from './factor-messages'
import { PARAMETER_MESSAGES } from './parameter-messages'
import { STRATEGY_MESSAGES } from './strategy-messages'
import type { MessagesByCode, Translation } from './translation'

/** By code, then by the service's exact message. Some codes are shared by both source checkers. */
const DIAGNOSTIC_TRANSLATIONS: MessagesByCode = {}
// Merges message by message, because a code such as EMPTY_CODE occurs in both checkers' tables and
// a plain assignment would drop the earlier entries. For an equal message the later table wins.
for (const [code, messages] of [STRATEGY_MESSAGES, FACTOR_MESSAGES, PARAMETER_MESSAGES].flatMap(Object.entries)) {
  DIAGNOSTIC_TRANSLATIONS[code] = { ...DIAGNOSTIC_TRANSLATIONS[code], ...messages }
}

const FACTOR_PARAMS_CODES = ['INVALID_FACTOR', 'INVALID_FACTOR_PARAMS', 'INVALID_STRATEGY_PARAMS']

function findTranslation(code: string, message: string): Translation | undefined {
  const exact =
    ownEntry(ownEntry(DIAGNOSTIC_TRANSLATIONS, code) ?? {}, message) ??
    (FACTOR_PARAMS_CODES.includes(code) ? ownEntry(FACTOR_PARAMS_MESSAGES, message) : undefined)
  if (exact) return exact
  // The first matching shape wins, so the order within a code's patterns matters.
  const pattern = ownEntry(DIAGNOSTIC_PATTERNS, code)?.find(([shape]) => shape.test(message))
  if (!pattern) return undefined
  const [shape, zhTW, en] = pattern
  return [message.replace(shape, zhTW), message.replace(shape, en)]
}

/** The service writes each diagnostic in one language. What the tables lack is marked, not guessed. */
export function translateServerDiagnostic(
  { code, message }: { code?: string; message: string },
  locale: ResearchLocale,
): string {
  // Returned as it came, even when the service wrote it in English.
  if (locale === 'zh-CN') return message
  const [zhTW, en] = findTranslation(code ?? '', message) ?? [
    `未翻譯的伺服器診斷（原文）： ${message}`,
    `Untranslated server diagnostic (original): ${message}`,
  ]
  return locale === 'en' ? en : zhTW
}
