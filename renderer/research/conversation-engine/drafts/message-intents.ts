import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { isRecord } from '@/renderer/utils/values'
import type { AssetReference, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import { windowStore } from './window-store'

/** The options sent with a message's text. */
export interface SendConfig {
  model_id: string
  thinking_level?: string
  workspace_references: readonly WorkspaceReference[]
  asset_references: readonly AssetReference[]
}

/** A resend, kept until the service accepts it. */
export interface MessageIntent {
  mode: 'resend' | 'retry'
  sessionId: string
  messageId: string
  text: string
  requestId: string
  config: SendConfig
  /** Of a retry: the run that had failed. Once a later one has, that retry was carried out. */
  failedRunId?: string
  /** The service has definitely not carried it out, so it stands for its text only. */
  isRefused?: boolean
}

const PREFIX = 'yune-next.message-intent.v1:'

const userPrefix = (userId: string) => `${PREFIX}${encodeURIComponent(userId)}:`

type Resent = Pick<MessageIntent, 'sessionId' | 'mode' | 'messageId'>

const keyOf = (userId: string, { sessionId, mode, messageId }: Resent) =>
  `${userPrefix(userId)}${encodeURIComponent(sessionId)}:${mode}:${encodeURIComponent(messageId)}`

/** The same text reuses the request id and options of the first attempt, unless that was refused. */
export function messageIntentFor(
  userId: string,
  wanted: Omit<MessageIntent, 'requestId' | 'isRefused'>,
): MessageIntent {
  const key = keyOf(userId, wanted)
  const held = readMessageIntent(userId, wanted)
  if (held?.text === wanted.text && held.failedRunId === wanted.failedRunId && !held.isRefused) return held
  windowStore.writeJson(key, { ...wanted, requestId: randomUuid() })
  // Read it back, so that the caller gets a copy.
  return windowStore.readJson(key) as MessageIntent
}

export function readMessageIntent(userId: string, { sessionId, mode, messageId }: Resent): MessageIntent | undefined {
  const place = { sessionId, mode, messageId }
  const held = windowStore.readJson(keyOf(userId, place))
  if (!isRecord(held) || !isRecord(held.config) || typeof held.config.model_id !== 'string') return undefined
  const isOfPlace = Object.entries(place).every(([name, value]) => held[name] === value)
  const isWhole = typeof held.text === 'string' && typeof held.requestId === 'string'
  return isOfPlace && isWhole ? (held as unknown as MessageIntent) : undefined
}

export function clearMessageIntent(userId: string, intent: MessageIntent): void {
  const held = readMessageIntent(userId, intent)
  // A newer text has replaced it and is still pending.
  if (!held || held.requestId === intent.requestId) windowStore.remove(keyOf(userId, intent))
}

export function markIntentRefused(userId: string, intent: MessageIntent): void {
  const held = readMessageIntent(userId, intent)
  if (held?.requestId === intent.requestId) windowStore.writeJson(keyOf(userId, intent), { ...held, isRefused: true })
}

export const clearUserMessageIntents = (userId: string): void => windowStore.removeAll(userPrefix(userId))
