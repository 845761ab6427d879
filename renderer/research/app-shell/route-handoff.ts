/*
 * Holds at most one saved state in module memory, to be picked up by a later mount at the same
 * route. A caller first takes a ticket, then passes it when saving or restoring; both operations
 * compare it with the current scope and generation. A change of server, token or user alters the
 * scope, while a reset raises the generation, and either one makes older tickets useless.
 */
import type { ConversationResumeState } from '@/renderer/research/conversation-engine/session/contract'
import type { ConversationPlace } from '@/renderer/research/conversation-view/scrolling/conversation-place'
import type { ModelInfo, ResearchUser, UserConfig } from '@/renderer/research/foundation/records/user'
import { researchApiBase } from '@/renderer/research/foundation/requests/api-url'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { embedModeState } from '@/renderer/shell/embed-mode'
import type { WorkbenchMemory } from './workbench-state'

/** State saved for the next mount at the same route. */
export interface RouteHandoffState {
  route: string
  user: ResearchUser
  models: readonly ModelInfo[]
  config: UserConfig
  conversation: ConversationResumeState
  workspace: WorkbenchMemory
  place: ConversationPlace
}

/** Identifies the server, token and user. */
type Scope = string | null

export interface HandoffTicket {
  scope: Scope
  generation: number
}

let saved: { scope: Scope; state: RouteHandoffState } | null = null
let generation = 0

function handoffScope(): Scope {
  const token = readToken()
  if (!embedModeState.active || !token) return null
  const userId = localStorage.getItem(STORAGE_KEYS.userId) ?? ''
  // Encoding the parts as a JSON array keeps their boundaries, so different combinations cannot
  // run together into one equal string.
  return JSON.stringify([researchApiBase(), embedModeState.apiOrigin, token, userId])
}

/** Discards the saved state and invalidates all tickets. */
export function resetRouteHandoff(): void {
  saved = null
  // The scope can be unchanged after a reset, so only the counter tells older tickets apart.
  generation++
}

export function takeHandoffTicket(): HandoffTicket {
  const scope = handoffScope()
  // The reset must come before the ticket is built, or the new ticket would carry the old
  // generation and be invalid at once.
  if (saved && saved.scope !== scope) resetRouteHandoff()
  return { scope, generation }
}

const isHandoffTicketValid = (ticket: HandoffTicket) =>
  ticket.scope !== null && ticket.scope === handoffScope() && ticket.generation === generation

/** A state is restored once; one saved for another route is kept for a later mount there. */
export function takeRouteHandoff(ticket: HandoffTicket, route: string): RouteHandoffState | null {
  // With nothing saved, the optional chain gives undefined, which never equals a valid ticket's
  // scope.
  if (!isHandoffTicketValid(ticket) || saved?.scope !== ticket.scope || saved.state.route !== route) return null
  const { state } = saved
  saved = null
  return state
}

export function saveRouteHandoff(ticket: HandoffTicket, state: RouteHandoffState): boolean {
  // A refused save leaves an earlier saved state untouched.
  if (!isHandoffTicketValid(ticket) || String(state.user.id) !== state.conversation.ownerId) return false
  saved = { scope: ticket.scope, state }
  return true
}
