import type { EditorSnapshot } from '../editor/editor-snapshot'

export interface SuggestionTrigger {
  kind: '@' | '/'
  /** From the trigger character to the caret. */
  from: number
  to: number
  query: string
  /** The whole message is one slash word, as when a command is being typed. */
  leadingSlashToken: boolean
  /** Equal only for the same draft, text and caret. */
  signature: string
}

/** Text in front of a slash that makes it part of a word, a URL or a path. */
const NOT_A_COMMAND = [
  /[\\\p{L}\p{N}_/]$/u,
  /(?:https?|ftp|file|mailto):$/i,
  /(?:^|[\s([{])\.$/,
  /(?:^|[\s([{,，])~$/,
  /^[a-z]:$/i,
]

export function detectSuggestionTrigger(snapshot: EditorSnapshot, scopeKey: string): SuggestionTrigger | null {
  const { text, caret, focused, composing, selectionEmpty } = snapshot
  if (!focused || composing || !selectionEmpty || caret < 0 || caret > text.length) return null

  function candidate(kind: '@' | '/'): SuggestionTrigger | null {
    const from = text.slice(0, caret).lastIndexOf(kind)
    const query = text.slice(from + 1, caret)
    if (from < 0 || /\s/.test(query)) return null
    const leadingSlashToken = kind === '/' && /^\/[^\s/]*$/.test(text)
    const signature = [scopeKey, kind, from, caret, text].join('\0')
    return { kind, from, to: caret, query, leadingSlashToken, signature }
  }

  const mention = candidate('@')
  // An "@" after one of these is part of an e-mail address.
  if (mention && !/[\w.%+-]/.test(text[mention.from - 1] ?? '')) return mention

  const slash = candidate('/')
  if (!slash) return null
  const before = text.slice(0, slash.from)
  const isPath = /^\S*\//.test(text.slice(slash.from + 1))
  return isPath || NOT_A_COMMAND.some((pattern) => pattern.test(before)) ? null : slash
}
