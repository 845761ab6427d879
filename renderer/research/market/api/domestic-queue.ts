/*
 * Sends domestic market reads through one queue that limits how many run at once and lets
 * identical reads share a request. A caller joins or creates a request, registers as its user and
 * starts the queue, and each finished request starts it again. The map finds requests to share,
 * while the array holds those not yet sent.
 */
import { abortError } from '@/renderer/research/foundation/errors/api-error'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { MAX_IN_FLIGHT, marketHeaders, readMarketJson, sendMarketRequest } from './market-request'

interface SharedMarketRequest {
  /** Contains the token, so it must never be stored or logged. */
  key: string
  path: string
  headers: Headers
  controller: AbortController
  priority: number
  users: Set<{ resolve(response: Response): void; reject(error: unknown): void }>
}

const requests = new Map<string, SharedMarketRequest>()
const waiting: SharedMarketRequest[] = []
let inFlight = 0

/**
 * Lower numbers go first.
 */
function priorityOf(path: string): number {
  if (path.includes('/intraday?')) return 0
  return path.includes('/context?') ? 2 : 1
}

function forget(request: SharedMarketRequest): void {
  // After an abort, a new request may already hold the same key; the old one must not remove it
  // when it ends.
  if (requests.get(request.key) === request) requests.delete(request.key)
}

function joinRequest(path: string): SharedMarketRequest {
  const headers = marketHeaders()
  const key = `${headers.get('Authorization') ?? ''}:${path}`
  let request = requests.get(key)
  if (!request) {
    request = { key, path, headers, controller: new AbortController(), priority: priorityOf(path), users: new Set() }
    requests.set(key, request)
    waiting.push(request)
  }
  return request
}

async function send(request: SharedMarketRequest): Promise<void> {
  inFlight++
  try {
    const response = await sendMarketRequest(request.path, request.headers, request.controller.signal)
    // A response body can be read only once, so each user gets a clone.
    for (const user of request.users) user.resolve(response.clone())
  } catch (error) {
    for (const user of request.users) user.reject(error)
  } finally {
    inFlight--
    forget(request)
    pumpDomesticMarketQueue()
  }
}

function pumpDomesticMarketQueue(): void {
  // The sort is stable: requests of equal priority keep their order of arrival.
  waiting.sort((a, b) => a.priority - b.priority)
  while (inFlight < MAX_IN_FLIGHT && waiting.length) {
    const request = waiting.shift()!
    // A request aborted while waiting stays in the array until it is skipped here, without using a
    // slot.
    if (!request.controller.signal.aborted) void send(request)
  }
}

/** Identical reads share one request, which is aborted only when its last caller aborts. */
export function fetchDomesticMarket(path: string, signal?: AbortSignal): Promise<Response> {
  if (signal?.aborted) return Promise.reject(abortError('Aborted'))
  const request = joinRequest(path)
  const { promise, ...user } = deferredResponse()
  const leave = () => {
    request.users.delete(user)
    user.reject(abortError('Aborted'))
    // Other callers still want the response, so only this one's promise is rejected.
    if (request.users.size) return
    request.controller.abort()
    forget(request)
  }
  request.users.add(user)
  signal?.addEventListener('abort', leave, { once: true })
  pumpDomesticMarketQueue()
  return promise.finally(() => signal?.removeEventListener('abort', leave))
}

function deferredResponse() {
  let resolve!: (response: Response) => void
  let reject!: (error: unknown) => void
  const promise = new Promise<Response>((...settlers) => ([resolve, reject] = settlers))
  return { promise, resolve, reject }
}

export async function fetchDomesticMarketJson(path: string, signal?: AbortSignal): Promise<unknown> {
  // Read before the wait, during which the stored token may change.
  const token = readToken()
  return readMarketJson(await fetchDomesticMarket(path, signal), token)
}
