/*
 * Turns a log item, either a string or a record, into display text for time, level and message. A
 * text message is tried as JSON first and then as a line with leading time and brackets. Time and
 * level fields on the item itself take precedence over those found inside its message.
 */
import { isRecord } from '@/renderer/utils/values'
import { formatMarketTime } from './market-time'
import { asRecord, firstPresent } from './readers'
import { displayText, MISSING } from './text'

const LOG_LEVELS = ['trace', 'debug', 'info', 'warn', 'warning', 'error', 'critical', 'fatal']

const TIME_KEYS = ['ts', 'time', 'timestamp', 'datetime', 'created_at']
/**
 * Seconds and a following space are required; a line without them keeps its time in the message.
 */
const LEADING_TIME = /^(\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}:\d{2}(?:\.\d+)?)\s+/
const LEADING_BRACKET = /^\[([^\]]*)\]\s*/

interface ParsedLogLine {
  timeValue?: unknown
  level?: string
  message: string
}

const isLevel = (text: string) => LOG_LEVELS.includes(text.toLowerCase())

/** The platform's parser also takes "step 1" and "600102" for dates, which would cut them out of the message. */
const isDate = (text: string) =>
  /\d{4}\D|\D\d{4}/.test(text) && /\d[-/:]\d/.test(text) && !Number.isNaN(Date.parse(text))

export function logLevelLabel(level: unknown): string {
  const label = String(level ?? '')
    .trim()
    .toUpperCase()
  return label === 'WARNING' ? 'WARN' : label || MISSING
}

export const logItemFields = (item: unknown) => ({
  time: firstPresent(item, TIME_KEYS),
  level: asRecord(item).level,
  message: firstPresent(item, ['message', 'msg', 'text', 'log']),
})

function parseJsonLine(line: string): ParsedLogLine | undefined {
  let record: unknown
  try {
    record = JSON.parse(line.trim())
  } catch {
    // Most lines are plain text.
    return undefined
  }
  // A line such as 123 is valid JSON but no record, so it goes on to be read as plain text.
  if (!isRecord(record)) return undefined
  const message = firstPresent(record, ['message', 'msg', 'text'])
  return {
    timeValue: firstPresent(record, TIME_KEYS),
    level: record.level == null ? undefined : String(record.level),
    message: message === undefined ? line : messageText(message),
  }
}

const messageText = (message: unknown) => (typeof message === 'string' ? message : displayText(message))

function parsePrefixedLine(line: string): ParsedLogLine {
  const time = LEADING_TIME.exec(line.trim())
  let timeValue = time?.[1]
  let level: string | undefined
  // Without a leading time the argument is undefined, and `slice` then keeps the whole line.
  let rest = line.trim().slice(time?.[0].length)

  const first = LEADING_BRACKET.exec(rest)
  if (first) {
    const content = first[1].trim()
    // A bracket that holds neither level nor date ends the parsing, and the full line is kept,
    // including a time already found: '2024-01-02 09:30:00 [note] x' stays whole.
    if (isLevel(content)) level = logLevelLabel(content)
    else if (isDate(content)) timeValue = content
    else return { message: line }
    rest = rest.slice(first[0].length)
  }
  const second = LEADING_BRACKET.exec(rest)
  // Only a level is taken here, and it replaces one from the first bracket.
  if (second && isLevel(second[1])) {
    level = logLevelLabel(second[1])
    rest = rest.slice(second[0].length)
  }
  // A line that is nothing but '[INFO]' leaves no rest, so the line itself serves as the message.
  return timeValue || level ? { timeValue, level, message: rest || line } : { message: line }
}

const parseLogLine = (line: string): ParsedLogLine => parseJsonLine(line) ?? parsePrefixedLine(line)

export function logRowOf(item: unknown, market = 'stock', locale = 'zh-CN') {
  const { time, level, message } = logItemFields(typeof item === 'string' ? { message: item } : item)
  // A record with no message field is shown whole, as {"cash":5}.
  const parsed = typeof message === 'string' ? parseLogLine(message) : { message: displayText(message ?? item) }
  return {
    time: formatMarketTime(time ?? parsed.timeValue, market, locale),
    level: logLevelLabel(level ?? parsed.level),
    message: parsed.message,
  }
}
