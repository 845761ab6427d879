import { afterEach, beforeEach, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import type { Figure, TextColumn } from '../shared/sheets/text-columns'

// Import this module before the code under test: it replaces the HTTP client, the toasts and the clock.

interface SentRequest {
  method: string
  url: string
  /** The query of a read, the body of a write. */
  sent: Record<string, unknown>
}

type Responder = (sent: SentRequest['sent'], url: string) => unknown

const state = vi.hoisted(() => ({
  requests: [] as SentRequest[],
  toasts: [] as string[],
  userId: '7',
  routes: new Map<string, Responder>(),
  noResponse: Object.assign(new Error('网络异常'), { outcome: 'unknown' }),
}))
export const { requests, toasts } = state

vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => state.userId, getToken: () => '' }))
vi.mock('@/renderer/ui/overlays/toast', () => {
  const note = (kind: string) => (text: string) => void state.toasts.push(`${kind}: ${text}`)
  return { toast: { success: note('success'), info: note('info'), warning: note('warning'), error: note('error') } }
})
vi.mock('@/renderer/shell/http', () => {
  const request =
    (method: string) =>
    async (url: string, sent: SentRequest['sent'] = {}) => {
      state.requests.push({ method, url, sent })
      const responder = [...state.routes].find(([end]) => url.endsWith(end))?.[1]
      return responder ? responder(sent, url) : { code: 0, data: null }
    }
  return {
    httpGet: request('GET'),
    httpPost: request('POST'),
    httpPut: request('PUT'),
    isHttpRequestError: (error: unknown) => error === state.noResponse,
  }
})

/** Responds to URLs that end like this. Any other request succeeds without data. */
export const respond = (end: string, responder: Responder) => void state.routes.set(end, responder)
export const ok = (data: unknown) => ({ code: 0, data })
export const refused = (message = '') => ({ code: 1, message })
/** The response is lost on its way. */
export const noResponse = () => Promise.reject(state.noResponse)
export const after = <Body>(ms: number, body: Body) => new Promise<Body>((resolve) => setTimeout(resolve, ms, body))
export const later = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

export const writes = () => requests.filter(({ method }) => method !== 'GET').map(({ url, sent }) => [url, sent])

export function signOut() {
  state.userId = '0'
}

/** The last path segments of the requests since the previous call. */
export const takeRequests = () => requests.splice(0).map(({ url }) => url.split('/').at(-1))

let scope: EffectScope
/** Runs a composable as a page would; `leavePage` unmounts it, and another page may follow. */
export const onPage = <Result>(use: () => Result) => scope.run(use)!
export function leavePage() {
  scope.stop()
  scope = effectScope()
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', Object.assign(new EventTarget(), { hidden: false }))
  requests.length = 0
  toasts.length = 0
  state.userId = '7'
  state.routes.clear()
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** What a row or a strip of figures shows, as "label text | label text". */
export const cellsOf = <Row>(columns: readonly TextColumn<Row>[], row: Row) =>
  figuresOf(columns.filter((column) => column.text).map((column) => ({ label: column.head, text: column.text!(row) })))
export const figuresOf = (figures: readonly Figure[]) =>
  figures.map(({ label, text }) => `${label} ${text}`).join(' | ')
