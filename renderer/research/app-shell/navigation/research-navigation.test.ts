/*
 * Tests `createNavigation` with a real router on an in-memory history and a fake conversation. The
 * fake's `open` and `newSession` only record calls, so each test sets `composerSessionId` by hand
 * to say what is open. `startAt` builds a new router for each test, and `at` reads where it ended
 * up.
 */
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { createNavigation } from './research-navigation'
import { followResearchRoute } from './research-route'

stubPage()
const mayLeave = vi.fn(async () => true)
const conversation = { composerSessionId: null as string | null, draftId: 'd1', open: vi.fn(), newSession: vi.fn() }
const page = { composerRemounts: 0 }
let router: Router

async function startAt(path: string) {
  const paths = ['/chat', '/chat/:conversationId', '/factors', '/market']
  // Nothing is rendered here, so an empty component is enough for the paths to match.
  const routes = paths.map((path) => ({ path, component: {} }))
  router = createRouter({ history: createMemoryHistory(), routes })
  await router.push(path)
  return createNavigation({ router, route: followResearchRoute(router), conversation, page, mayLeave })
}
const at = () => router.currentRoute.value.fullPath

beforeEach(() => {
  vi.clearAllMocks()
  conversation.composerSessionId = null
})

test('the conversation stays selected from page to page', async () => {
  const navigation = await startAt('/chat/s1')
  conversation.composerSessionId = 's1'
  expect(await navigation.switchPage('factors')).toBe(true)
  expect(at()).toBe('/factors?session=s1')
  await navigation.switchPage('chat')
  expect(at()).toBe('/chat/s1')

  // Without a session the draft `d1` is what stays selected, now as a query parameter.
  conversation.composerSessionId = null
  await navigation.switchPage('market')
  expect(at()).toBe('/market?draft=d1')
  await navigation.switchPage('chat')
  expect(at()).toBe('/chat?draft=d1')
})

test('navigation stops when the user declines to leave', async () => {
  const navigation = await startAt('/chat')
  // A guard that returns false makes `push` resolve with an "aborted" failure instead of
  // rejecting.
  router.beforeEach(() => false)
  expect(await navigation.switchPage('factors')).toBe(false)
  expect(at()).toBe('/chat')
})

test('reopening the current conversation reloads it, if leaving is allowed', async () => {
  const navigation = await startAt('/chat/s1')
  await navigation.openSession('s2')
  // Moving to another session only changes the route; `open` is left to `followRoute`, which
  // nothing calls here.
  expect({ at: at(), calls: conversation.open.mock.calls }).toEqual({ at: '/chat/s2', calls: [] })
  mayLeave.mockResolvedValueOnce(false)
  await navigation.openSession('s2')
  expect(conversation.open).not.toHaveBeenCalled()
  await navigation.openSession('s2')
  expect(conversation.open).toHaveBeenCalledExactlyOnceWith('s2')
})

// Each row gives the route, the open session and the expected call; null means that draft `d1` is
// open. Plain `/chat` starts a new conversation only because `s1` is open, while `/market` names
// no conversation and leaves the selection alone.
test.each([
  ['/chat/s1', 's1', 'nothing'],
  ['/chat/s2', 's1', 'open s2'],
  ['/market?session=s2', null, 'open s2'],
  ['/chat', 's1', 'new undefined'],
  ['/chat?draft=d2', null, 'new d2'],
  ['/chat?draft=d1', null, 'nothing'],
  ['/market', 's1', 'nothing'],
])('at %s with %s open: %s', async (path, open, expected) => {
  const navigation = await startAt(path)
  conversation.composerSessionId = open
  navigation.followRoute()
  const opened = conversation.open.mock.calls.map(([id]) => `open ${id}`)
  const begun = conversation.newSession.mock.calls.map(([id]) => `new ${id}`)
  expect([...opened, ...begun].join() || 'nothing').toBe(expected)
})

test('the route follows the conversation without adding a history entry', async () => {
  const navigation = await startAt('/chat?draft=d1&x=1')
  const replace = vi.spyOn(router, 'replace')
  // No session and draft `d1` describe the present URL already, so nothing is replaced.
  navigation.syncConversationUrl(null)
  expect(replace).not.toHaveBeenCalled()
  // The session takes the place of the draft, and the unrelated `x=1` survives.
  navigation.syncConversationUrl('s1')
  expect(replace).toHaveBeenCalledExactlyOnceWith('/chat/s1?x=1')
})
