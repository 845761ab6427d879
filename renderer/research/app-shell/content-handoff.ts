/*
 * Carries the user, the models, the config, the conversation, the workspace and the place across a
 * switch of areas. Creating the handoff takes a ticket and at once writes whatever was stored for
 * it and the current route into the objects passed in, so those must exist by then. Saving later
 * gathers the same pieces from the same objects, under the ticket held at that moment.
 */
import type { ShallowRef } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { ResearchUser } from '@/renderer/research/foundation/records/user'
import type { ConversationPageState } from './conversation/use-conversation-page'
import type { ResearchRoute } from './navigation/research-route'
import { saveRouteHandoff, takeHandoffTicket, takeRouteHandoff } from './route-handoff'
import type { WorkbenchState } from './workbench-state'

export interface ContentHandoffOptions {
  user: ShallowRef<ResearchUser | null>
  conversation: ConversationSession
  page: ConversationPageState
  workbench: WorkbenchState
  route: ResearchRoute
}

/** Restores the state saved when the user switched to another area of the client, and saves it again on leaving. */
export function createContentHandoff({ user, conversation, page, workbench, route }: ContentHandoffOptions) {
  let ticket = takeHandoffTicket()
  const taken = takeRouteHandoff(ticket, route.value.fullPath)
  if (taken) {
    user.value = taken.user
    conversation.models = taken.models
    conversation.config = taken.config
    conversation.restoreResume(taken.conversation)
    workbench.restore(taken.workspace)
    page.place = taken.place
  }

  return {
    isTaken: taken !== null,

    /** Takes a new ticket for the current login. */
    renew(): void {
      // A later save reads this variable afresh, so it files the state under the new ticket and
      // not under the one taken at creation.
      ticket = takeHandoffTicket()
    },

    save(): void {
      const resume = conversation.captureResume()
      // Signed out, or with a conversation that has nothing to resume, the call ends without
      // writing anything.
      if (!user.value || !resume) return
      saveRouteHandoff(ticket, {
        route: route.value.fullPath,
        user: user.value,
        models: conversation.models,
        config: { ...conversation.config },
        conversation: resume,
        workspace: workbench.capture(),
        place: page.place,
      })
    },
  }
}
