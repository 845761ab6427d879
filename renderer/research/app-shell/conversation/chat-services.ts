/*
 * Builds the chat's long-lived parts once and hands them to the components below through Vue's
 * injection. The landing phase comes first, because the homepage cards, the file drop, new
 * conversations and agent requests all ask it what is on screen. They share the conversation, the
 * page state and the workbench passed in, and read changing values through functions so that each
 * use sees the current one.
 */
import { inject, provide, type InjectionKey } from 'vue'
import { folderDropText, useFileDrop } from '@/renderer/research/composer/uploads/use-file-drop'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useHomepageCards } from '../landing/use-homepage-cards'
import { useLandingPhase } from '../landing/use-landing-phase'
import type { ResearchNavigation } from '../navigation/research-navigation'
import type { WorkbenchState } from '../workbench-state'
import { createAgentRequests } from './agent-requests'
import { createNewConversation } from './new-conversation'
import { createSlashCommandRunner } from './slash-command-runner'
import type { ConversationPageState } from './use-conversation-page'

/**
 * User, path and mount state are passed as functions, since a plain value would stay as it was
 * when the services were created.
 */
export interface ChatServiceOptions {
  conversation: ConversationSession
  page: ConversationPageState
  navigation: ResearchNavigation
  workbench: WorkbenchState
  startUp: { isReady: boolean; failure: string; generation(): number; refuseLogin(): void }
  userId(): string | number | undefined
  fullPath(): string
  isMounted(): boolean
  mayLeave(): Promise<boolean>
}

function createChatServices(options: ChatServiceOptions) {
  const { conversation, page, navigation, workbench, startUp, userId } = options
  const { locale } = useI18n()
  // A signed-out user, an unfinished or failed start-up and any other page all count as not being
  // on the chat, which keeps the landing inactive and its cards without a key.
  const isOnChat = () =>
    userId() !== undefined && startUp.isReady && !startUp.failure && navigation.currentPage() === 'chat'

  const landing = useLandingPhase({
    // Raising the remount count changes this key even when user and page stay the same: "7:0:chat"
    // becomes "7:1:chat". That is how a new conversation started from the chat itself is told
    // apart.
    scopeKey: () => `${userId()}:${page.composerRemounts}:${navigation.currentPage()}`,
    draftKey: () => conversation.draftId,
    active: () => isOnChat() && !conversation.loading && conversation.composerSessionId === null,
    hasSnapshots: () => conversation.snapshots.length > 0,
    layoutKey: () => `${workbench.open}:${workbench.width}`,
  })
  const isLandingLeaving = () => landing.phase.value === 'leaving'

  // The key is null while the landing is hidden. Otherwise it joins the user and the landing's
  // draft, so that a change of either gives another key.
  const cards = useHomepageCards(
    () => (isOnChat() && landing.showLanding.value ? `${userId()}:${landing.landingDraftKey.value}` : null),
    () => locale.value,
  )

  const fileDrop = useFileDrop({
    // The composer is not ready for uploads while the conversation awaits an answer.
    enabled: () =>
      !!page.composer?.uploadLimitsReady &&
      !conversation.sessionUnavailable &&
      !conversation.operationBusy &&
      !isLandingLeaving(),
    scopeKey: () => page.scopeKey,
    onFiles: (files) => page.composer?.upload(files),
    onFolderDrop: () => (conversation.error = folderDropText()),
  })

  const startNewConversation = createNewConversation({
    conversation,
    page,
    // After unmounting, null matches no page, so a start that was still waiting for an answer
    // stops before it touches the conversation.
    currentPage: () => (options.isMounted() ? navigation.currentPage() : null),
    // The leaving phase does not count as the landing, so a call during it goes through the full
    // start with its question about unsaved work.
    isOnLanding: () => landing.phase.value === 'landing',
    switchPage: navigation.switchPage,
    mayLeave: options.mayLeave,
    onLeave: workbench.close,
  })

  return {
    landing,
    cards,
    fileDrop,
    startNewConversation,
    workbench,
    runSlashCommand: createSlashCommandRunner(conversation, page, startNewConversation),
    ...createAgentRequests({
      conversation,
      page,
      navigation,
      isLandingLeaving,
      fullPath: options.fullPath,
      startUpGeneration: startUp.generation,
      refuseLogin: startUp.refuseLogin,
    }),
  }
}

/** The parts of the chat that outlive its page, or that other pages call. */
export type ChatServices = ReturnType<typeof createChatServices>

/**
 * The key is not exported, so other modules reach the services through the two functions below.
 */
const CHAT_SERVICES: InjectionKey<ChatServices> = Symbol('chat-services')

/**
 * Call this during a component's setup: provide needs the current component, and the agent
 * requests tie their clean-up to the active scope. That component should use the returned object,
 * because inject looks to its ancestors and not to itself.
 */
export function provideChatServices(options: ChatServiceOptions): ChatServices {
  const services = createChatServices(options)
  provide(CHAT_SERVICES, services)
  return services
}

/**
 * This needs an ancestor that has provided the services. Without one, inject returns undefined and
 * the assertion merely hides that from the type.
 */
export const useChatServices = (): ChatServices => inject(CHAT_SERVICES)!
