/*
 * Translates between the route and the open conversation in both directions. `switchPage` and
 * `openSession` start from the user's choice and push a route; `followRoute` then opens whatever
 * that route names, and `syncConversationUrl` writes a changed conversation back into the route.
 * Each direction compares before it acts, so that the two do not keep triggering each other. The
 * route and the conversation are read anew on each call.
 */
import { isNavigationFailure, NavigationFailureType, type Router } from 'vue-router'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { LocationAdapter } from '@/renderer/research/foundation/embedding'
import {
  draftUrl,
  pageUrl,
  PLACEHOLDER_ORIGIN,
  sessionUrl,
  type ResearchPage,
} from '@/renderer/research/foundation/urls/research-url'
import { draftIdOf, normalizeChatPath, pageOf, sessionIdOf } from './research-paths'
import type { ResearchRoute } from './research-route'

export interface NavigationOptions {
  router: Router
  route: ResearchRoute
  conversation: Pick<ConversationSession, 'composerSessionId' | 'draftId' | 'open' | 'newSession'>
  /** Its composer is remounted for another conversation. */
  page: { composerRemounts: number }
  mayLeave(): Promise<boolean>
}

/**
 * A duplicated navigation is not listed, since its page is on screen already. The types are bit
 * flags, hence the `|`.
 */
const NOT_SHOWN = NavigationFailureType.aborted | NavigationFailureType.cancelled

/** Navigates between research pages and keeps the route and the conversation in sync. */
export function createNavigation({ router, route, conversation, page, mayLeave }: NavigationOptions) {
  const currentPage = (): ResearchPage => pageOf(route.value.path)
  const push = (path: string) => router.push(normalizeChatPath(path))
  const replace = (path: string) => router.replace(normalizeChatPath(path))

  /** The selected conversation stays selected. True when the page is shown afterwards. */
  async function switchPage(target: ResearchPage): Promise<boolean> {
    if (target === currentPage()) return true
    const { composerSessionId, draftId } = conversation
    const { fullPath } = route.value
    // The selection is first written into the present URL, and `pageUrl` carries it over: from
    // `/chat/s1` to the factors page gives `/factors?session=s1`.
    const here = composerSessionId ? sessionUrl(fullPath, composerSessionId) : draftUrl(fullPath, draftId)
    return !isNavigationFailure(await push(pageUrl(here, target)), NOT_SHOWN)
  }

  async function openSession(id: string): Promise<void> {
    // Pushing the URL that is already shown is a duplicate that runs no route guards. Reloading
    // therefore calls `open` directly and has to ask `mayLeave` itself.
    const isShown = currentPage() === 'chat' && sessionIdOf(route.value) === id
    if (!isShown) await push(`/chat/${encodeURIComponent(id)}`)
    else if (await mayLeave()) await show(() => conversation.open(id))
  }

  function show(another: () => Promise<void>): Promise<void> {
    page.composerRemounts++
    return another()
  }

  /** Updates the route after the conversation changed, without adding a history entry. */
  function syncConversationUrl(sessionId: string | null, draftId = conversation.draftId): void {
    const { fullPath } = route.value
    const path = normalizeChatPath(sessionId ? sessionUrl(fullPath, sessionId) : draftUrl(fullPath, draftId))
    // A URL that is right already is left alone, which spares a needless navigation.
    if (path !== fullPath) void replace(path)
  }

  /** Opens the conversation that the new route names. */
  function followRoute(): void {
    const sessionId = sessionIdOf(route.value)
    const draftId = draftIdOf(route.value)
    const { composerSessionId } = conversation
    // A session in the route wins over a draft.
    if (sessionId) {
      if (sessionId !== composerSessionId) void show(() => conversation.open(sessionId))
      return
    }
    // A route without a draft id counts as another conversation only while a session is open, so
    // plain `/chat` keeps the present draft.
    const isAnother = composerSessionId !== null || (draftId !== undefined && draftId !== conversation.draftId)
    // Other pages may name no conversation at all; there the selection stays as it is.
    if (currentPage() === 'chat' && isAnother) void show(() => conversation.newSession(draftId))
  }

  const locationAdapter: LocationAdapter = {
    href: () => PLACEHOLDER_ORIGIN + route.value.fullPath,
    write(path, isReplacement) {
      if (isReplacement) void replace(path)
      else void push(path)
    },
  }

  return { currentPage, replace, switchPage, openSession, syncConversationUrl, followRoute, locationAdapter }
}

export type ResearchNavigation = ReturnType<typeof createNavigation>
