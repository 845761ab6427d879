import type { RouteLocationNormalized } from 'vue-router'
import { relativeHref, toResearchUrl, type ResearchPage } from '@/renderer/research/foundation/urls/research-url'

const PAGES: [prefix: string, page: ResearchPage][] = [
  ['/factors', 'factors'],
  ['/strategies', 'strategies'],
  ['/market', 'market'],
  ['/schedules', 'schedules'],
  ['/profile', 'profile'],
  ['/settings', 'profile'],
]

export const pageOf = (path: string): ResearchPage => PAGES.find(([prefix]) => path.startsWith(prefix))?.[1] ?? 'chat'

type Place = Pick<RouteLocationNormalized, 'path' | 'params' | 'query'>

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** The session id in the route, or an empty string. */
export const sessionIdOf = ({ path, params, query }: Place): string =>
  textOf(path.startsWith('/chat/') ? params.conversationId : query.session)

export const draftIdOf = ({ query }: Place): string | undefined => textOf(query.draft) || undefined

/** The client's router only has conversation routes under "/chat". */
export const normalizeChatPath = (path: string): string => path.replace(/^\/(?=$|[?#])/, '/chat')

const OPEN_ITEM = {
  query: ['factor', 'strategy', 'factor_version'],
  params: ['factorId', 'strategyId'],
} as const

/** True when only the view of the open item changes, so no unsaved work is at risk. */
export function showsSameItem(to: Place, from: Place): boolean {
  const isSame = (of: 'query' | 'params') =>
    OPEN_ITEM[of].every((name) => String(to[of][name] ?? '') === String(from[of][name] ?? ''))
  return to.path === from.path && isSame('query') && isSame('params')
}

/** A prompt that starts a new conversation immediately, and the route without it. */
export interface PromptLaunch {
  text: string
  path: string
}

export function readPromptLaunch(fullPath: string): PromptLaunch | null {
  const url = toResearchUrl(fullPath)
  if (url.pathname !== '/chat' && url.pathname !== '/chat/') return null
  const prompts = url.searchParams.getAll('prompt')
  const text = prompts[0]?.trim() ?? ''
  // A crafted URL must not run a slash command on the user's behalf.
  if (prompts.length !== 1 || text === '' || text.startsWith('/')) return null
  url.searchParams.delete('prompt')
  url.searchParams.delete('resume_prompt')
  return { text, path: relativeHref(url) }
}
