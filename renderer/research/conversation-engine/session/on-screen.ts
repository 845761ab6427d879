import { shallowRef } from 'vue'
import type { ToastAction } from '@/renderer/ui/overlays/toast-store'
import { sentence } from '../sentences'
import type { SessionCore } from './core'
import type { Opening } from './opening'
import type { Refreshing } from './refreshing'
import type { RunStreams } from './run-streams'
import type { SessionList } from './session-list'

/** The conversation on the screen, with the modules that show it the outcome of a request. */
export interface ShownConversation {
  core: SessionCore
  sessionList: SessionList
  runStreams: RunStreams
  refreshing: Refreshing
  opening: Opening
}

const shown = shallowRef<ShownConversation | null>(null)

/** Returns a function that takes it off the screen again, unless another one has replaced it. */
export function putOnScreen(conversation: ShownConversation): () => void {
  shown.value = conversation
  return () => {
    if (shown.value === conversation) shown.value = null
  }
}

/**
 * A request outlives the page that made it: its outcome is stored, and the conversation on the screen, which a later
 * page may have created, is told.
 */
export const conversationOnScreen = (): ShownConversation | null => shown.value

/** The same, if it shows this session or draft. */
export const conversationShowing = (conversationId: string): ShownConversation | null =>
  shown.value?.core.conversationId === conversationId ? shown.value : null

/** Leads from a notice to a conversation, from whichever page of the client is shown by then. */
export const wayTo = (sessionId: string | null, draftId?: string | null): ToastAction => ({
  label: sentence('openConversation'),
  run() {
    location.hash = sessionId
      ? `/chat/${encodeURIComponent(sessionId)}`
      : `/chat?draft=${encodeURIComponent(draftId ?? '')}`
  },
})
