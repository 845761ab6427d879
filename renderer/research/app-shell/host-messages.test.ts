/*
 * Checks both directions of the traffic with the host client. Incoming messages go to a handler
 * built on mocked commands, and outgoing ones are caught by a spy registered as the host's event
 * handler. The page and its storage are stubs, so the window events and the saved theme can be
 * tested without a browser.
 */
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { expect, test, vi } from 'vitest'
import { setHostEventHandler } from '@/renderer/shell/embed-mode'
import { createHostMessageHandler, forwardWindowEvents } from './host-messages'

const { page, storage } = stubPage()
// A document in which every lookup finds no elements.
vi.stubGlobal('document', { querySelectorAll: () => [] })
const toHost = vi.fn()
setHostEventHandler(toHost)

/**
 * The fixed path is what the host-ready case expects to be reported.
 */
const commands = {
  fullPath: () => '/chat/s1',
  switchPage: vi.fn(),
  openSession: vi.fn(),
  startNewConversation: vi.fn(),
  openNotifications: vi.fn(),
}

// The last column holds the arguments of the one expected call; null means that the command must
// not be called, as when path is missing or id is a number.
test.each([
  [{ type: 'corvane:navigate', path: '/factors/f1' }, commands.switchPage, ['factors']],
  [{ type: 'corvane:navigate', path: '/' }, commands.switchPage, ['chat']],
  [{ type: 'corvane:navigate' }, commands.switchPage, null],
  [{ type: 'corvane:session-open', id: 's2' }, commands.openSession, ['s2']],
  [{ type: 'corvane:session-open', id: 2 }, commands.openSession, null],
  [{ type: 'corvane:session-new' }, commands.startNewConversation, []],
  [{ type: 'corvane:notifications-open' }, commands.openNotifications, []],
  [{ type: 'corvane:host-ready' }, toHost, [{ type: 'corvane:route', path: '/chat/s1' }]],
])('%o', (message, command, expected) => {
  // The mocks are shared by the rows, so earlier calls are cleared first.
  command.mockClear()
  createHostMessageHandler(commands)(message)
  expect(command.mock.calls).toEqual(expected ? [expected] : [])
})

test('any theme but light is dark; unknown messages are ignored', () => {
  const handle = createHostMessageHandler(commands)
  handle({ type: 'corvane:set-theme', theme: 'system' })
  expect(storage.get('yune-next.theme')).toBe('dark')
  // Every plain object inherits this name, but it is not an own key of the handler table.
  handle({ type: 'constructor' })
})

test('dialog and wallet events are forwarded until unmount', () => {
  toHost.mockClear()
  const announce = (name: string, detail?: object) => page.dispatchEvent(new CustomEvent(name, { detail }))
  const stop = forwardWindowEvents()
  // The count is not passed on; the host receives just the open flag.
  announce('yune-next-modal', { open: true, count: 1 })
  announce('yune-next-wallet', { computingPower: 12.5 })
  // Without a detail the balance is reported as null.
  announce('yune-next-wallet')
  stop()
  // Comes after stop(), so it adds no message. The final open: false below was sent by stop()
  // itself.
  announce('yune-next-modal', { open: true })
  expect(toHost.mock.calls.flat()).toEqual([
    { type: 'corvane:modal', open: true },
    { type: 'corvane:wallet', computingPower: 12.5 },
    { type: 'corvane:wallet', computingPower: null },
    { type: 'corvane:modal', open: false },
  ])
})
