/*
 * Finds the text for a message key, an error code or an already written message, and returns it in
 * the locale active at the time of the call. Two reverse maps are filled once on load, one from
 * the general catalog and one from the session tables, so a text can be translated without its
 * code. Codes of unknown type go through ownEntry before they select a text.
 */
import { ownEntry } from '@/renderer/utils/values'
import { API_MESSAGES, type ApiMessageKey } from './api-messages'
import { API_ERROR_CODE_KEYS, WORKSPACE_ERROR_CODE_KEYS } from './code-keys'
import { pickLocaleText, type TextTriple } from './locale'
import {
  COMPACTION_NOTICES,
  RUN_ERROR_MESSAGES,
  RUN_NOT_STARTED_MESSAGES,
  UNKNOWN_CAUSE,
  type RunErrorCode,
} from './run-messages'
import { SESSION_API_TEXTS, type SessionApiCode } from './session-messages'

const SKIPPED_ACTION: TextTriple = ['本次操作已跳过。', '本次操作已略過。', 'This action was skipped.']

/**
 * Stays zh-CN in each locale: localizeDefaultText recognises this exact wording and swaps in the
 * current language.
 */
export const DEFAULT_REQUEST_MESSAGE = UNKNOWN_CAUSE[0]
export const DEFAULT_OPERATION_MESSAGE = API_MESSAGES.default_request[0]
/** @public */
export const MAINTENANCE_MESSAGE = API_MESSAGES.maintenance[0]

export const apiMessage = (key: ApiMessageKey): string => pickLocaleText(API_MESSAGES[key])

/** Maps each text of the general catalog, in any language, to its first entry. */
const entryOfText = new Map<string, TextTriple>()
for (const texts of Object.values(API_MESSAGES)) {
  for (const text of texts) if (!entryOfText.has(text)) entryOfText.set(text, texts)
}

/** Translates a general catalog text from any language into the current one. */
export function localizeKnownMessage(text: string): string | undefined {
  const texts = entryOfText.get(text)
  return texts && pickLocaleText(texts)
}

export function workspaceErrorMessage(code: unknown): string | undefined {
  // For a code in both tables, the workspace mapping wins.
  const key = ownEntry(WORKSPACE_ERROR_CODE_KEYS, code) ?? ownEntry(API_ERROR_CODE_KEYS, code)
  return key && apiMessage(key)
}

export const isRunErrorCode = (code: unknown): code is RunErrorCode => ownEntry(RUN_ERROR_MESSAGES, code) !== undefined

export const runErrorText = (code: RunErrorCode): string => pickLocaleText(RUN_ERROR_MESSAGES[code])

/** The message for a run's error code. The text, in any language, only says whether the run had started. */
export function runErrorMessage(code: unknown, text?: unknown): string {
  if (!isRunErrorCode(code)) return localizeDefaultText()
  const notStarted = RUN_NOT_STARTED_MESSAGES[code]
  // WORKSPACE_GRANT_REJECTED with 'grant rejected' matches no not-started text and reads as
  // stopped; with one of its three not-started texts it reads as not started. Codes without such a
  // variant use runErrorText.
  return notStarted?.some((known) => known === text) ? pickLocaleText(notStarted) : runErrorText(code)
}

export const runFailureMessage = (failure: { error_code?: unknown; error?: unknown }): string =>
  runErrorMessage(failure.error_code, failure.error)

export function compactionNoticeMessage(code: unknown): string | undefined {
  const notice = ownEntry<TextTriple>(COMPACTION_NOTICES, code)
  return notice && pickLocaleText(notice)
}

export const isSessionApiCode = (code: unknown): code is SessionApiCode =>
  ownEntry<TextTriple>(SESSION_API_TEXTS, code) !== undefined

export const sessionApiMessage = (code: SessionApiCode): string => pickLocaleText(SESSION_API_TEXTS[code])

export function localizeDefaultText(text: string = DEFAULT_REQUEST_MESSAGE): string {
  const known = [UNKNOWN_CAUSE, SKIPPED_ACTION].find(([zhCN]) => zhCN === text)
  return known ? pickLocaleText(known) : text
}

const sessionTexts = new Map<string, TextTriple>()
for (const table of [RUN_ERROR_MESSAGES, COMPACTION_NOTICES, SESSION_API_TEXTS]) {
  for (const texts of Object.values<TextTriple>(table)) {
    // Only the zh-CN text becomes a key, unlike in entryOfText, which takes all three languages.
    // When two entries share it, the earlier table or entry wins. The not-started variants are
    // left to runErrorMessage.
    if (!sessionTexts.has(texts[0])) sessionTexts.set(texts[0], texts)
  }
}

/** Every zh-CN text that the service may send for a run error, a compaction notice or a rejection. */
export const KNOWN_SESSION_TEXTS: ReadonlySet<string> = new Set(sessionTexts.keys())

export function localizeSessionText(text: string): string {
  const known = sessionTexts.get(text)
  return known ? pickLocaleText(known) : text
}
