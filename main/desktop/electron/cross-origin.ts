/*
 * Lets pages read the responses of the configured services by rewriting CORS headers in the
 * session's traffic. A request is noted by its id just before its headers are sent, its response
 * is rewritten from that note, and the note is dropped once the request completes or fails. The
 * listeners share one map and one URL filter, so other origins pass untouched.
 */
import type { Session } from 'electron'
import { serviceOrigins } from '@/common/content-policy'
import type { ClientSettings } from '@/common/settings'

type Headers = Record<string, string[]>

/**
 * Pages come from files, so every service is cross-origin. Responses of the configured services get CORS
 * headers; web security stays on.
 */
export function openServicesToPages(
  { webRequest }: Session,
  settings: ClientSettings,
  mayRequest: (url: string) => boolean,
): void {
  const filter = { urls: serviceOrigins(settings).map((origin) => `${origin}/*`) }
  // The event for a response does not carry the request's headers, so they are kept here in
  // between.
  const pendingRequests = new Map<number, { origin?: string; headers?: string }>()

  webRequest.onBeforeSendHeaders(filter, ({ id, url, requestHeaders }, proceed) => {
    if (!mayRequest(url)) return proceed({ cancel: true })
    // Header names ignore case, so `Origin` and `origin` both match; the name passed in must be
    // lower-case.
    const header = (name: string) =>
      Object.entries(requestHeaders).find(([candidate]) => candidate.toLowerCase() === name)?.[1]
    pendingRequests.set(id, { origin: header('origin'), headers: header('access-control-request-headers') })
    proceed({})
  })
  webRequest.onHeadersReceived(filter, ({ id, method, responseHeaders = {} }, proceed) => {
    const { origin, headers } = pendingRequests.get(id) ?? {}
    // Without an Origin header there is no page to name, and the response stays as it came.
    if (!origin) return proceed({})
    // A preflight counts only with a success status: a service that answers OPTIONS with 405 would
    // otherwise block the real request.
    const preflight = method === 'OPTIONS'
    proceed({
      responseHeaders: openedTo(origin, responseHeaders, headers),
      ...(preflight && { statusLine: 'HTTP/1.1 204 No Content' }),
    })
  })
  const forget = ({ id }: { id: number }) => void pendingRequests.delete(id)
  webRequest.onCompleted(filter, forget)
  webRequest.onErrorOccurred(filter, forget)
}

/**
 * Because credentials are allowed, browsers accept no `*` here, so the origin and the header names
 * are spelled out.
 */
export function openedTo(origin: string, headers: Headers, requested = ''): Headers {
  const own = Object.entries(headers).filter(([name]) => !name.toLowerCase().startsWith('access-control-'))
  return {
    ...Object.fromEntries(own),
    'access-control-allow-origin': [origin],
    'access-control-allow-credentials': ['true'],
    'access-control-allow-methods': ['GET, POST, PUT, PATCH, DELETE, OPTIONS'],
    'access-control-allow-headers': [requested],
    'access-control-expose-headers': [own.map(([name]) => name).join(', ')],
  }
}
