/*
 * Drives the page's API with an in-memory transport to check how events are replayed that came
 * before the page subscribed.
 */
import { expect, test } from 'vitest'
import { createDesktopApi, type BridgeTransport } from './desktop-api'

test('an install that ended before its page subscribed is replayed once', () => {
  const listeners = new Set<{ channel: string; listener: (payload: unknown) => void }>()
  const transport: BridgeTransport = {
    invoke: async () => undefined,
    subscribe(channel, listener) {
      // A new object for each subscription, so that removing one leaves others with the same
      // listener in place.
      const entry = { channel, listener }
      listeners.add(entry)
      return () => listeners.delete(entry)
    },
  }
  const send = (payload: unknown) => {
    for (const { channel, listener } of listeners) if (channel === 'download-done') listener(payload)
  }
  const api = createDesktopApi(transport, { platform: 'linux', isDev: false })
  const heard: unknown[] = []

  // Nobody listens yet, and of these two events only the later is kept.
  send({ success: false, error: 'first' })
  send({ success: true })
  api.onDownloadDone((done) => heard.push(done))
  expect(heard).toEqual([{ success: true }])
  send({ success: true })
  // The first listener has heard the second event directly. This one gets no replay, so the count
  // stays at two.
  api.onDownloadDone((done) => heard.push(done))
  expect(heard).toHaveLength(2)
})
