import { textOf, type Fields } from '@/renderer/trading/api/fields'
import type { ServerSentEvent } from '@/renderer/utils/server-sent-events'
import { isRecord } from '@/renderer/utils/values'
import { exactText, parseExactJson } from '@/renderer/trading/api/exact-json'

export interface AgentStreamEvent {
  /** "started", "log", "analysis", "done", "error" or any other word. */
  type: string
  /** The payload as text; "" when there is none. */
  text: string
  /** What an error event has to say. */
  message: string
  viewEffect?: string
  category?: string
  logPairId?: string
  agentName?: string
}

const PAYLOAD_KEYS = ['content', 'chunk', 'delta', 'data', 'result', 'message']

const optionalText = (value: unknown) => textOf(value).trim() || undefined

function payloadText(fields: Fields): string {
  const whole = 'analysis' in fields || 'decisions' in fields ? fields : ''
  return exactText(PAYLOAD_KEYS.map((key) => fields[key]).find((value) => value != null) ?? whole)
}

/** Undefined for a frame that says nothing. Data that is no JSON object is text to show. */
export function readAgentEvent({
  event: name,
  data,
}: Pick<ServerSentEvent, 'event' | 'data'>): AgentStreamEvent | undefined {
  if (data === '' || data === '[DONE]') return undefined
  const parsed = parseExactJson(data)
  const fields: Fields = isRecord(parsed) ? parsed : { content: typeof parsed === 'string' ? parsed : data }
  // The event-stream format calls an unnamed event "message".
  const fallbackType = name === 'message' ? 'analysis' : name
  return {
    type: textOf(fields.type) || textOf(fields.event) || fallbackType,
    text: payloadText(fields),
    message: textOf(fields.message),
    viewEffect: optionalText(fields.view_effect),
    category: optionalText(fields.category),
    logPairId: optionalText(fields.log_pair_id),
    agentName: optionalText(fields.agent_name),
  }
}
