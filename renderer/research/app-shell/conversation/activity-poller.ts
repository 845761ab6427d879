import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { createVisibilityPoller, type VisibilityPoller } from '@/renderer/utils/visibility-poller'

const BUSY_DELAY_MS = 5000
const IDLE_DELAY_MS = 15_000
/** The press that brings the window to the front must end on the row where it began. */
const PRESS_MS = 500

/**
 * Polls the session list's badges, and reads the whole list when the user returns to the window. `isCurrent` turns false
 * after a new start-up or a change of user.
 */
export function startActivityPoller(conversation: ConversationSession, isCurrent: () => boolean): VisibilityPoller {
  let press: ReturnType<typeof setTimeout> | undefined
  const refreshList = () => {
    if (isCurrent()) void conversation.refreshSessions()
  }
  return createVisibilityPoller({
    immediate: false,
    onWake() {
      clearTimeout(press)
      press = setTimeout(refreshList, PRESS_MS)
    },
    delay: () => (conversation.busy ? BUSY_DELAY_MS : IDLE_DELAY_MS),
    async read(signal) {
      const ids = conversation.sessions.map(({ id }) => id)
      if (!isCurrent() || ids.length === 0) return
      const result = await sessionsApi.sessionActivity(ids, signal)
      if (signal.aborted || !isCurrent()) return
      const activities = new Map(result.sessions.map(({ id, activity }) => [id, activity]))
      conversation.sessions = conversation.sessions.map((session) => {
        const activity = activities.get(session.id)
        const isNewer = activity && (activity.revision ?? 0) >= (session.activity?.revision ?? 0)
        return isNewer ? { ...session, activity } : session
      })
    },
  })
}
