/*
 * Exercises the route handoff through its public functions, with a page stub whose storage
 * supplies the login. The cases cover a single restore at the saved route, changes that invalidate
 * a ticket, and saves that are refused. Module state outlives a test, so it is reset before each
 * one.
 */
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { beforeEach, expect, test } from 'vitest'
import { configureEmbedMode, embedModeState } from '@/renderer/shell/embed-mode'
import {
  resetRouteHandoff,
  saveRouteHandoff,
  takeHandoffTicket,
  takeRouteHandoff,
  type RouteHandoffState,
} from './route-handoff'

const { storage } = stubPage()
/**
 * The numeric user id 7 and the owner id '7' differ in type but must count as the same user.
 */
const left = { route: '/chat/s1', user: { id: 7 }, conversation: { ownerId: '7' } } as RouteHandoffState

beforeEach(() => {
  resetRouteHandoff()
  storage.set('token', 't').set('userid', '7')
  configureEmbedMode({ apiOrigin: 'https://site.invalid/' })
})

test('saved state is restored once, at the same route', () => {
  expect(saveRouteHandoff(takeHandoffTicket(), left)).toBe(true)
  const ticket = takeHandoffTicket()
  // Asking at another route must leave the saved state in place for the next line.
  expect(takeRouteHandoff(ticket, '/factors')).toBeNull()
  expect(takeRouteHandoff(ticket, '/chat/s1')).toBe(left)
  expect(takeRouteHandoff(ticket, '/chat/s1')).toBeNull()
})

test.each([
  ['another login', () => storage.set('token', 'u')],
  ['another user', () => storage.set('userid', '8')],
  ['another server', () => configureEmbedMode({ apiOrigin: 'https://other.invalid' })],
  ['a refresh', resetRouteHandoff],
])('%s restores nothing', (_, change) => {
  const ticket = takeHandoffTicket()
  saveRouteHandoff(ticket, left)
  change()
  // A ticket taken after the change is valid by itself, yet finds no state.
  expect(takeRouteHandoff(takeHandoffTicket(), '/chat/s1')).toBeNull()
  expect(saveRouteHandoff(ticket, left)).toBe(false)
})

test('nothing is saved for another owner or outside the client', () => {
  expect(saveRouteHandoff(takeHandoffTicket(), { ...left, user: { id: 8 } })).toBe(false)
  embedModeState.active = false
  expect(saveRouteHandoff(takeHandoffTicket(), left)).toBe(false)
})
