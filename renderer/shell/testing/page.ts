/*
 * Gives Node tests the two globals that sign-in code needs, a local storage held in a map and a
 * desktop bridge of mocks. The caller gets both back, to set answers and to look at what was
 * stored. The globals stay until the test unstubs them.
 */
import { vi } from 'vitest'
import type { BackendCommand, BackendReply } from '@/common/bridge'

/** Local storage and bridge stubs for Node tests; `events` records the order of calls during sign-out. */
export function stubPage(stored: Record<string, string> = {}) {
  const storage = new Map(Object.entries(stored))
  const events: string[] = []
  // The event is noted at the moment of the call, before the returned promise settles.
  const record = (event: string) => async () => void events.push(event)
  const bridge = {
    getAuthToken: vi.fn(async (): Promise<unknown> => null),
    setAuthToken: vi.fn(async () => undefined),
    clearAuthToken: vi.fn(record('forget saved login')),
    logout: vi.fn(record('logout')),
    sendBackendCommand: vi.fn(async (_command: BackendCommand): Promise<BackendReply> => 'unsent'),
  }
  vi.stubGlobal('localStorage', {
    // A missing key gives null, as in a browser, and a stored empty text stays a text.
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => void storage.set(key, value),
    removeItem: (key: string) => void storage.delete(key),
    clear: () => {
      events.push('clear storage')
      storage.clear()
    },
  })
  vi.stubGlobal('desktopApi', bridge)
  return { storage, bridge, events }
}
