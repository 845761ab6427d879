/*
 * Checks when a request for a new conversation really creates one and when it merely returns to a
 * question already begun. The page shown is a local variable that the switch updates, because the
 * code looks at it again after switching.
 */
import { expect, test, vi } from 'vitest'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'
import { createNewConversation } from './new-conversation'
import type { ConversationPageState } from './use-conversation-page'

// The columns are the case, the page the user comes from, the draft and the expected number of new
// sessions. A blank draft is trimmed and counts as nothing begun. On the chat itself the draft
// does not hold back the start.
test.each([
  ['a begun question was left for another page', 'strategies', '沪铜', 0],
  ['nothing was begun', 'strategies', ' ', 1],
  ['the question is on the screen', 'chat', '沪铜', 1],
] as const)('a new conversation starts unless %s', async (_, from, draft, starts) => {
  let shown: ResearchPage = from
  const newSession = vi.fn<() => Promise<void>>(async () => {})
  const conversation = { composerSessionId: null, draft, uploadDrafts: [], failedSnapshots: [], newSession }
  // Leaving is allowed and the scope key stays the same, so the draft and the starting page alone
  // decide. There is no composer, so the final focus is skipped.
  const startNew = createNewConversation({
    conversation: conversation as unknown as ConversationSession,
    page: { scopeKey: '1:d', composerRemounts: 0 } as ConversationPageState,
    currentPage: () => shown,
    isOnLanding: () => false,
    switchPage: async (page) => {
      shown = page
      return true
    },
    mayLeave: async () => true,
  })
  await startNew()
  expect(newSession).toHaveBeenCalledTimes(starts)
})
