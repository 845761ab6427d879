/*
 * Connects the research app with the client that embeds it. Commands from the host are looked up
 * by message type and passed to callbacks that the caller supplies, while route, unread count,
 * dialog state and wallet balance travel the other way through postHostMessage. The two directions
 * meet when the host reports that it is ready and is answered with the current route.
 */
import { postHostMessage, type HostMessage } from '@/renderer/research/foundation/embedding'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'
import { applyTheme } from '@/renderer/research/foundation/theme'
import { pageOf } from './navigation/research-paths'

/**
 * The return values are ignored, so a rejected promise from a command is not handled here.
 */
export interface HostCommands {
  /** Full path of the current route. */
  fullPath(): string
  switchPage(page: ResearchPage): unknown
  openSession(id: string): unknown
  startNewConversation(): unknown
  openNotifications(): unknown
}

export const reportRoute = (path: string): void => postHostMessage({ type: 'corvane:route', path })

export const reportUnreadCount = (count: number): void =>
  postHostMessage({ type: 'corvane:notifications-unread', count })

/** Handles commands from the host client and ignores other messages. */
export function createHostMessageHandler(commands: HostCommands): (message: HostMessage) => void {
  // Fields of a message are checked before use, since the host may omit them or send another type.
  const handlers: Record<string, (message: HostMessage) => unknown> = {
    'corvane:host-ready': () => reportRoute(commands.fullPath()),
    'corvane:set-theme': ({ theme }) => applyTheme(theme === 'light' ? 'light' : 'dark'),
    'corvane:navigate': ({ path }) => {
      // Keeps the first path segment: /factors/f1 becomes /factors, and / stays /, which pageOf
      // maps to chat.
      if (typeof path === 'string') commands.switchPage(pageOf(`/${path.replace(/^\//, '').split('/', 1)[0]}`))
    },
    'corvane:notifications-open': () => commands.openNotifications(),
    'corvane:session-new': () => commands.startNewConversation(),
    'corvane:session-open': ({ id }) => {
      if (typeof id === 'string') commands.openSession(id)
    },
  }
  return (message) => {
    // Checks own keys, so that a type such as constructor does not reach an inherited function.
    if (Object.hasOwn(handlers, message.type)) handlers[message.type](message)
  }
}

/** Forwards the app's window events to the host. */
export function forwardWindowEvents(): () => void {
  // The detail is null when the event was created without one.
  const onModal = ({ detail }: CustomEvent<{ open?: unknown } | null>) =>
    postHostMessage({ type: 'corvane:modal', open: Boolean(detail?.open) })
  // A balance of 0 is kept; a missing one becomes null.
  const onWallet = ({ detail }: CustomEvent<{ computingPower?: number } | null>) =>
    postHostMessage({ type: 'corvane:wallet', computingPower: detail?.computingPower ?? null })
  window.addEventListener('yune-next-modal', onModal as EventListener)
  window.addEventListener('yune-next-wallet', onWallet as EventListener)
  // Removal needs the same function objects that were registered.
  return () => {
    window.removeEventListener('yune-next-modal', onModal as EventListener)
    window.removeEventListener('yune-next-wallet', onWallet as EventListener)
    // After this no dialog event can reach the host, so a dialog last reported as open is reported
    // closed.
    postHostMessage({ type: 'corvane:modal', open: false })
  }
}
