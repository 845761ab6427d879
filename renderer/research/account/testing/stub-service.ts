/*
 * Gives a test a fake page, clock and fetch, plus an effect scope in which composables can run
 * without a component. When the test finishes, the scope is stopped before the real timers and
 * globals come back.
 */
import { onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'

type Handler = (url: string, init: RequestInit) => unknown

/** A signed-in page with fake timers, whose requests go to `handler` as "METHOD /path". */
export function stubService(handler: Handler) {
  vi.useFakeTimers()
  const page = stubPage({ token: 't' })
  Object.assign(page.page, { matchMedia: () => ({ matches: true }) })
  const requests: string[] = []
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    // A GET of '/yune/api/billing/entries' becomes 'GET /billing/entries'. It is recorded before
    // the handler answers, so requests left hanging count too.
    const request = `${init.method} ${url.replace(/^.*\/yune\/api/, '')}`
    requests.push(request)
    const body = await handler(request, init)
    if (body instanceof Response) return body
    return { ok: true, status: 200, json: async () => body }
  })
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  return { ...page, requests, scope }
}

/**
 * Without an argument no time passes, but answers that are already due get to settle.
 */
export const wait = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

/** A response that arrives after the given time. */
export const later = (milliseconds: number, body: unknown) =>
  new Promise((resolve) => setTimeout(resolve, milliseconds, body))
