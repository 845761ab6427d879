import { ownEntry } from '@/renderer/utils/values'
import { SERVER_DETAIL_KEYS } from '../messages/code-keys'
import { apiMessage } from '../messages/lookups'

const MAX_SENTENCE = 600
const MAX_JSON_TEXT = 4096

/** Text that is meant for developers or may leak sensitive details. */
const UNFIT = [
  // JSON and stringified objects
  /^[[{]/,
  /[[{]\s*"(?:detail|error|code|message)"\s*:/i,
  // markup
  /<!doctype\s+html/i,
  /<\/?[a-z][\w:-]*(?:\s[^<>]*)?\/?>/i,
  // exception reports and stack traces
  /(?:error|exception):/i,
  /traceback \(most recent call last\):/i,
  /[\r\n]\s*(?:at\s|file\s+["']|caused by:)/i,
  // URLs, secrets and paths
  /\bhttps?:\/\//i,
  /(?:token|password|secret|authorization|api[\s_-]?key)\s*[:=]/i,
  /(?:^|\s)(?:\/(?:users|private|var|tmp|home|etc|srv|root)\/|[a-z]:\\)/i,
  // browser and stream errors, bare codes and bare statuses
  /^(?:failed to fetch|network ?error|load failed|the operation was aborted|unexpected token|unexpected end of json)/i,
  /^(?:research event stream|unable to recover research event cursor)/i,
  /^[a-z][a-z0-9_]{2,}$/i,
  /(?:请求失败|request failed)\s*[([]\d{3}[)\]]/i,
  /\b(?:econn[a-z]+|enotfound|etimedout|fetch failed|socket hang up|connection\s(?:reset|refused)|internal server error|bad gateway|service unavailable)\b/i,
]

/** The first JSON value in the text. The result is wrapped because null, false and 0 are valid values. */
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
    // Plain text is expected here.
    return undefined
  }
}

/** The service's message if it is safe to show, otherwise undefined. */
export function sanitizeServerMessage(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  if (text === '' || text.length > MAX_SENTENCE) return undefined
  if (UNFIT.some((pattern) => pattern.test(text)) || parseJsonInText(text)) return undefined
  const key = ownEntry(SERVER_DETAIL_KEYS, text.toLowerCase())
  return key ? apiMessage(key) : text
}
