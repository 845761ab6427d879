import { httpGet, resolveBaseUrl, type RequestOptions } from '@/renderer/shell/http'
import { readServerSentEvents, type ServerSentEvent } from '@/renderer/utils/server-sent-events'
import { exactText, parseExactJson } from '../exact-json'
import { numberOf, recordOf, textOf, unwrapItems } from '../fields'
import { LostReplyError, sendAgentMessage } from './agent-message'

/** One stored exchange with a strategy's agent. */
export interface StrategyChat {
  id: string
  message: string
  /** Markdown. */
  analysis: string
  decisions: unknown[]
}

export interface StrategyChatPage {
  /** Oldest first. */
  items: StrategyChat[]
  /** 0 when the backend does not say. */
  totalPages: number
}

const exactly = (value: unknown) => exactText(textOf(value))

/** Page 1 holds the latest exchanges. The response's code is not examined: without data the page is empty. */
export async function fetchStrategyChats(
  params: { productStrategyId: number | string; pageNo: number; pageSize: number },
  options?: RequestOptions,
): Promise<StrategyChatPage> {
  // An agent's decisions name orders, whose ids may be too long for a number.
  const exact = { ...options, transformResponse: parseExactJson }
  const { data } = recordOf(await httpGet('/api/v1/strategies/chats', params, exact))
  const { pagination, totalPages } = recordOf(data)
  return {
    items: unwrapItems(data).map(({ id, message, analysis, decisions }) => ({
      id: exactly(id),
      message: exactly(message),
      analysis: exactly(analysis),
      decisions: Array.isArray(decisions) ? decisions : [],
    })),
    totalPages: numberOf(recordOf(pagination).totalPages) ?? numberOf(totalPages) ?? 0,
  }
}

export interface AgentChatOptions {
  workflowLiveTradingId: string
  token: string
  uid: string
  isFirmofferMode: boolean
}

/** Sends a message to the agent service and delivers the events of its reply. There is no timeout and no retry. */
export async function streamAgentChat(
  text: string,
  { workflowLiveTradingId, token, uid, isFirmofferMode }: AgentChatOptions,
  signal: AbortSignal,
  onEvent: (event: ServerSentEvent) => void,
): Promise<void> {
  const message = {
    url: `${resolveBaseUrl('/agentApi')}/api/workflow-live-trading/chat-stream`,
    headers: {
      'Content-Type': 'application/json',
      uid,
      ...(isFirmofferMode && { 'tidewheel-auth': '2' }),
      ...(token && { Authorization: token }),
    },
    body: JSON.stringify({ workflow_live_trading_id: workflowLiveTradingId, chat_message: text }),
  }
  const response = await sendAgentMessage(message, signal)
  if (!response.ok) {
    // Without a readable body, the status is all there is to show.
    const body: unknown = await response.json().catch(() => ({}))
    const reason = textOf(recordOf(body).message)
    // A service that broke may have acted on the message.
    if (!reason && response.status >= 500) throw new LostReplyError()
    throw new Error(reason || `HTTP ${response.status}`)
  }
  let isSilent = true
  if (response.body) {
    for await (const events of readServerSentEvents(response.body, signal, { dropsUnfinished: true })) {
      isSilent &&= events.length === 0
      for (const event of events) onEvent(event)
    }
  }
  // It has accepted the message, but says nothing of what became of it.
  if (isSilent) throw new LostReplyError()
}
