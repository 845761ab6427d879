import { SERVER_DETAIL_KEYS } from '../messages/code-keys'
import { apiMessage, ownEntry } from '../messages/lookups'

const MAX_SENTENCE = 600
const MAX_JSON_TEXT = 4096

/** Texts that were written for developers or may tell what no screen should show. */
const UNFIT = [
  // JSON, and an object turned into text
  /^[[{]/,
  /[[{]\s*"(?:detail|error|code|message)"\s*:/i,
  // markup
  /<!doctype\s+html/i,
  /<\/?[a-z][\w:-]*(?:\s[^<>]*)?\/?>/i,
  // exception reports and stack traces
  /(?:error|exception):/i,
  /traceback \(most recent call last\):/i,
  /[\r\n]\s*(?:at\s|file\s+["']|caused by:)/i,
  // addresses, secrets and paths
  /\bhttps?:\/\//i,
  /(?:token|password|secret|authorization|api[\s_-]?key)\s*[:=]/i,
  /(?:^|\s)(?:\/(?:users|private|var|tmp|home|etc|srv|root)\/|[a-z]:\\)/i,
  // what the web view and the live streams say of failed requests, bare codes and bare statuses
  /^(?:failed to fetch|network ?error|load failed|the operation was aborted|unexpected token|unexpected end of json)/i,
  /^(?:research event stream|unable to recover research event cursor)/i,
  /^[a-z][a-z0-9_]{2,}$/i,
  /(?:请求失败|request failed)\s*[([]\d{3}[)\]]/i,
  /\b(?:econn[a-z]+|enotfound|etimedout|fetch failed|socket hang up|connection\s(?:reset|refused)|internal server error|bad gateway|service unavailable)\b/i,
]

/** The first JSON value that the text is or holds. Wrapped, for null, false and 0 are values too. */
export function parseJsonInText(text: string): { value: unknown } | undefined {
  if (text.length > MAX_JSON_TEXT) return undefined
  const whole = tryParse(text)
  if (whole) return whole
  const end = Math.max(text.lastIndexOf('}'), text.lastIndexOf(']'))
  for (let start = 0; start <= end; start++) {
    if (text[start] !== '{' && text[start] !== '[') continue
    const found = tryParse(text.slice(start, end + 1))
    if (found) return found
  }
  return undefined
}

function tryParse(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) as unknown }
  } catch {
    // Not JSON is an answer here, not a failure.
    return undefined
  }
}

/** A sentence of the service that may be shown as it stands, or nothing. */
export function sanitizeServerMessage(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  if (text === '' || text.length > MAX_SENTENCE) return undefined
  if (UNFIT.some((pattern) => pattern.test(text)) || parseJsonInText(text)) return undefined
  const key = ownEntry(SERVER_DETAIL_KEYS, text.toLowerCase())
  return key ? apiMessage(key) : text
}
