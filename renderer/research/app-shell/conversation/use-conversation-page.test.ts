import { expect, test } from 'vitest'
import { nextTick, shallowReactive, shallowRef } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { createConversationPlace } from '@/renderer/research/conversation-view/scrolling/conversation-place'
import { useConversationPage } from './use-conversation-page'

test('sending shows the end; returning to a conversation that still sends restores its place', async () => {
  const shown: Partial<ConversationSession> = {
    composerSessionId: null,
    draftId: 'd',
    busyAction: '',
    snapshots: [],
    queue: { messages: [], paused: false, active_run_id: null },
  }
  const conversation = shallowReactive(shown)
  const user = shallowRef({ id: 1 })
  const page = useConversationPage({
    conversation: conversation as ConversationSession,
    userId: () => user.value.id,
  })
  Object.assign(conversation, { composerSessionId: 's', busyAction: 'send' })
  page.place = Object.assign(createConversationPlace(), { anchor: { places: [], scrollTop: 5 } })
  await nextTick()
  // Read again, as at each return.
  user.value = { id: 1 }
  await nextTick()
  expect(page.place.anchor).not.toBeNull()

  for (const action of ['', 'send'] as const) {
    Object.assign(conversation, { busyAction: action })
    await nextTick()
  }
  expect(page.place.anchor).toBeNull()
})
