/*
 * Joins an API object in the page to the adapter in both directions. Calls leave through a binding
 * taken from the global scope, and events arrive through the function exposed under `DELIVER`,
 * which passes them to the listeners of their channel. The binding must exist before this runs.
 */
import type { EventChannel } from '@/common/bridge'
import type { BridgeFactory } from '@/main/bridge/desktop-api'
import { CALL_BINDING, DELIVER, type BridgeFacts } from '../page-facts'
import { takeBinding, exposeToAdapter } from './bindings'

/** Puts `desktopApi` into the page. */
export function exposeBridge(createApi: BridgeFactory, facts: BridgeFacts): void {
  const call = takeBinding<(channel: string, ...args: unknown[]) => Promise<unknown>>(CALL_BINDING)
  const listeners = new Map<EventChannel, Set<(payload: unknown) => void>>()

  exposeToAdapter(DELIVER, (channel: EventChannel, payload: unknown) => {
    // Walks a copy, so that a listener may unsubscribe itself or add another without changing this
    // round.
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload)
  })
  const desktopApi = createApi(
    {
      // Typed arrays cross the binding, bare buffers do not.
      invoke: (channel, ...args) =>
        call(channel, ...args.map((value) => (value instanceof ArrayBuffer ? new Uint8Array(value) : value))),
      subscribe(channel, listener) {
        // A set holds a function once: subscribed twice, a listener still hears each event once,
        // and the first unsubscribe removes it.
        const known = listeners.get(channel) ?? new Set()
        listeners.set(channel, known.add(listener))
        return () => known.delete(listener)
      },
    },
    facts,
  )
  Object.defineProperty(globalThis, 'desktopApi', { value: Object.freeze(desktopApi), enumerable: true })
}
