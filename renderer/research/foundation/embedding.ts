import { embedModeState, type HostMessage } from '@/renderer/shell/embed-mode'

export type { HostMessage }

type Listener = (message: HostMessage) => void
const listeners = new Set<Listener>()

/** Host to research app; listeners are called synchronously. */
export function dispatchHostMessage(message: HostMessage): void {
  for (const listener of listeners) listener(message)
}

export function subscribeHostMessages(listener: Listener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Research app to host; dropped when no host is listening. */
export function postHostMessage(message: HostMessage): void {
  embedModeState.onHostEvent?.(message)
}

/** How research links read and change the in-client route. */
export interface LocationAdapter {
  href(): string
  write(path: string, replace: boolean): void
}

let locationAdapter: LocationAdapter | null = null

export function setLocationAdapter(adapter: LocationAdapter): () => void {
  locationAdapter = adapter
  return () => {
    if (locationAdapter === adapter) locationAdapter = null
  }
}

export const getLocationAdapter = (): LocationAdapter | null => locationAdapter

let leaveGuard: (() => Promise<boolean>) | null = null

export function setLeaveGuard(guard: () => Promise<boolean>): () => void {
  leaveGuard = guard
  return () => {
    if (leaveGuard === guard) leaveGuard = null
  }
}

/**
 * For the host, before it takes the app down without a route change. False while unsaved work holds the user, and while the
 * app starts: another press is no reason to begin again.
 */
export const mayLeaveResearchApp = async (): Promise<boolean> => (await leaveGuard?.()) ?? true

/** The elements that carry the research theme and font size. A report that is being exported keeps those it began with. */
export const researchRoots = (): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>('.yune-next-root:not([data-captured])'),
]
