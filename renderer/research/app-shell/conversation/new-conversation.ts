import { nextTick } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'
import { sandboxApi } from '@/renderer/research/foundation/sandbox/sandbox-api'
import type { ConversationPageState } from './use-conversation-page'

export interface NewConversationOptions {
  conversation: ConversationSession
  page: ConversationPageState
  /** Null once the app is unmounted. */
  currentPage(): ResearchPage | null
  /** The landing is already a new conversation. */
  isOnLanding(): boolean
  /** True when the page is shown afterwards. */
  switchPage(page: ResearchPage): Promise<boolean>
  /** Asks the user about unsaved work. */
  mayLeave(): Promise<boolean>
  /** Clears the state of the previous conversation. */
  onLeave?(): void
}

const isUnsent = ({ composerSessionId, draft, uploadDrafts, failedSnapshots }: ConversationSession) =>
  composerSessionId === null && (draft.trim() !== '' || uploadDrafts.length > 0 || failedSnapshots.length > 0)

/** Starts a new conversation from any page. Further calls are ignored while one awaits confirmation. */
export function createNewConversation(options: NewConversationOptions): () => Promise<void> {
  const { conversation, page, currentPage, switchPage, mayLeave, onLeave } = options
  let isStarting = false

  async function start(): Promise<void> {
    const { scopeKey } = page
    // A new conversation that was left for another page is gone on with.
    const isReturning = currentPage() !== 'chat' && isUnsent(conversation)
    const isAllowed = currentPage() === 'chat' ? await mayLeave() : await switchPage('chat')
    if (!isAllowed || currentPage() !== 'chat' || page.scopeKey !== scopeKey) return
    if (!isReturning) {
      page.composerRemounts++
      onLeave?.()
      // One that has become a conversation takes a while to load.
      void conversation.newSession()
    }
    await nextTick()
    page.composer?.focus()
  }

  return async () => {
    if (currentPage() === 'chat' && options.isOnLanding()) {
      const unsent = conversation.otherUnsentDraft()
      if (unsent) {
        page.composerRemounts++
        void conversation.newSession(unsent)
        await nextTick()
      } else {
        // Prewarming only speeds up the first message, so a failure is ignored.
        sandboxApi.prewarm().catch(() => undefined)
      }
      page.composer?.focus()
      return
    }
    if (isStarting) return
    isStarting = true
    try {
      await start()
    } finally {
      isStarting = false
    }
  }
}
