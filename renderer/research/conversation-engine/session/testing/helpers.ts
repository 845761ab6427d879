/*
 * Puts a fake service, clock and window behind a conversation session, so that a test can drive it
 * without a network or real time. `openWindow` comes first: it installs the fake timers and the
 * stubbed `fetch`, and returns the service on which the test sets its routes. `mountSession` then
 * imports the session code and collects what it reports. Time stands still between steps, so a
 * test calls `settle` (or `send`, which does so itself) before it looks at the result.
 */
import { vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import type { HostMessage } from '@/renderer/shell/embed-mode'
import { storageOver, stubPage } from '@/renderer/research/foundation/testing/helpers'
import type {
  ConversationMessage,
  ConversationTurn,
  ResearchSession,
  SessionSnapshot,
} from '@/renderer/research/foundation/records/sessions'
import type { Event } from '../../runs/testing/helpers'
import type { ConversationSession } from '../contract'

interface Request {
  method: string
  path: string
  body: Record<string, unknown>
}

type Responder = (request: Request) => unknown

/** An error response of the fake service. */
export class Refusal {
  constructor(
    readonly status: number,
    readonly body: object = {},
  ) {}
}

/** A fake research service behind `fetch`. Tests define each response and can delay it. */
export class Service {
  /**
   * Filled as soon as a request arrives, so refused, failed and held requests count too.
   */
  readonly requests: Request[] = []
  private readonly responders = new Map<string, Responder>()
  /**
   * Holds one controller per run. A second request for the same run's events takes the place of
   * the first.
   */
  private readonly streams = new Map<string, ReadableStreamDefaultController<Uint8Array>>()

  /** `route` is "METHOD path" without the query. */
  on(route: string, response: Responder | object): this {
    // A function runs again for each request, while another value is given as it is each time. The
    // newest responder of a route replaces the one before.
    this.responders.set(route, typeof response === 'function' ? (response as Responder) : () => response)
    return this
  }

  forget(route: string): void {
    // The route then answers 404, or opens an event stream if it is a run's events path.
    this.responders.delete(route)
  }

  /** Delays a route's next responses until the returned function is called. */
  hold(route: string): () => Promise<void> {
    let release = () => {}
    const gate = new Promise<void>((open) => (release = open))
    // The responder is taken now and put back on release, so a call of `on` for this route in
    // between is lost. A route without one answers `{}`, also after the release.
    const answer = this.responders.get(route) ?? (() => ({}))
    this.on(route, async (request: Request) => {
      // The answer is worked out when the request arrives, so it shows the service's state of that
      // moment even if the test changes it before the release.
      const held = answer(request)
      await gate
      return held
    })
    return async () => {
      // The old responder returns before the gate opens. A request that the released response
      // triggers would otherwise still reach the delaying responder.
      this.on(route, answer)
      release()
      await settle()
    }
  }

  count(route: string): number {
    // Paths are stored without their query, so requests that differ only in the query count
    // together.
    return this.requests.filter(({ method, path }) => `${method} ${path}` === route).length
  }

  last(route: string): Request | undefined {
    return this.requests.findLast(({ method, path }) => `${method} ${path}` === route)
  }

  /** The event stream of a followed run. */
  async send(runId: string, ...events: Event[]): Promise<void> {
    // Each event becomes one `data:` frame closed by a blank line, and all frames of a call go out
    // in a single chunk.
    const text = events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('')
    // Throws if nothing follows the run, so wait for `isFollowed` first.
    this.streams.get(runId)!.enqueue(new TextEncoder().encode(text))
    await settle()
  }

  isFollowed = (runId: string): boolean => this.streams.has(runId)

  /**
   * An arrow property keeps `this` when `openWindow` hands the bare function to `stubGlobal`.
   */
  fetch = async (url: string, { method = 'GET', body, signal }: RequestInit = {}): Promise<Response> => {
    // Drops everything up to the API prefix and the query, so a request for `/sessions?limit=5`
    // under that prefix matches the route `GET /sessions`.
    const path = url.replace(/^.*\/yune\/api/, '').split('?')[0]
    const request = { method, path, body: body ? JSON.parse(body as string) : {} }
    this.requests.push(request)
    const [, runId] = /^\/runs\/(.+)\/events$/.exec(path) ?? []
    // A responder set for the events path goes first, which lets a test refuse or fail the stream.
    if (runId && !this.responders.has(`GET ${path}`)) return new Response(this.stream(runId, signal))
    const answer = await (this.responders.get(`${method} ${path}`) ?? (() => new Refusal(404)))(request)
    // A returned `Error` rejects the call, as `fetch` does when the network fails. A `Refusal` is
    // a normal response with an error status, and `undefined` becomes an empty 204.
    if (answer instanceof Error) throw answer
    if (answer instanceof Refusal) return Response.json(answer.body, { status: answer.status })
    return answer === undefined ? new Response(null, { status: 204 }) : Response.json(answer)
  }

  private stream(runId: string, signal?: AbortSignal | null): ReadableStream<Uint8Array> {
    return new ReadableStream({
      start: (controller) => {
        this.streams.set(runId, controller)
        signal?.addEventListener('abort', () => {
          // A newer stream may have taken this run's place by now, and the late abort of the old
          // one must not remove it.
          if (this.streams.get(runId) === controller) this.streams.delete(runId)
          // Makes a pending read reject with the abort reason, as a real response body does.
          controller.error(signal.reason)
        })
      },
      cancel: () => void this.streams.delete(runId),
    })
  }
}

/** Flushes all pending work that does not wait for a timer. */
export async function settle(milliseconds = 0): Promise<void> {
  // One round is not enough, as a finished promise can change state, whose watchers then start
  // further work. Only the first round moves the clock by `milliseconds`. The fake timers must be
  // installed.
  for (let round = 0; round < 4; round++) {
    await vi.advanceTimersByTimeAsync(round === 0 ? milliseconds : 0)
    await nextTick()
  }
}

export const sessionOf = (id: string, fields: Partial<ResearchSession> = {}): ResearchSession => ({
  id,
  title: id,
  pinned: false,
  active_run_id: null,
  current_path_id: 'p',
  path_revision: '1',
  updated_at: '',
  ...fields,
})

export function snapshotOf(session: ResearchSession, fields: Partial<SessionSnapshot> = {}): SessionSnapshot {
  // The queue names the same active run as the session. `fields` replaces whole parts, so a given
  // `queue` must be complete.
  const queue = { messages: [], paused: false, active_run_id: session.active_run_id }
  return { session, queue, user_inputs: { requests: [], blocked: false }, ...fields }
}

/** A finished question and its answer. */
export function turnOf(ordinal: number, fields: Partial<ConversationTurn> = {}): ConversationTurn {
  // Ids follow from the ordinal: turn 2 has the run `r2` and the messages `u2` and `a2`. The turn
  // shares its run's id.
  const run_id = `r${ordinal}`
  const message = (role: 'user' | 'assistant'): ConversationMessage => ({
    id: `${role[0]}${ordinal}`,
    role,
    content: `${role} ${ordinal}`,
    run_id,
  })
  const runs = [{ id: run_id, status: 'completed', last_seq: 5 }]
  return { id: run_id, ordinal, messages: [message('user'), message('assistant')], runs, ...fields }
}

/** A window whose storage outlives its pages. */
export async function openWindow() {
  vi.useFakeTimers({ now: Date.parse('2025-03-01T01:00:00.000Z') })
  const window = stubPage({ token: 'secret' })
  // The map is made once per window, so what one page stores is still there after `mountSession`
  // reloads the modules.
  vi.stubGlobal('sessionStorage', storageOver(new Map()))
  let hasFocus = true
  Object.assign(window.document, { hasFocus: () => hasFocus })
  const service = new Service()
  vi.stubGlobal('fetch', service.fetch)
  service
    .on('GET /sessions', { sessions: [], next_cursor: null, has_more: false })
    .on('POST /sandbox/prewarm', { accepted: true })
  return {
    ...window,
    service,
    focus(isFocused: boolean) {
      // The flag changes before the event, so a listener that asks `document.hasFocus()` gets the
      // new answer.
      hasFocus = isFocused
      window.page.dispatchEvent(new Event(isFocused ? 'focus' : 'blur'))
    },
  }
}

/** Mounts the page in a reloaded window, which has only kept its storage, or in the same one. */
export async function mountSession(userId = 'u1', isReloaded = true) {
  // Resetting makes the imports below run their modules again, which clears module state as a
  // reload does. They must stay dynamic and come after it, or the page and `embedModeState` would
  // belong to different module instances.
  if (isReloaded) vi.resetModules()
  const { useConversationSession } = await import('../use-conversation-session')
  const { embedModeState } = await import('@/renderer/shell/embed-mode')
  const reports: HostMessage[] = []
  embedModeState.onHostEvent = (message) => reports.push(message)
  const user = shallowRef<{ id: string } | null>({ id: userId })
  // Run events and navigation share one log, so a test can check their order.
  const log: string[] = []
  const showEnd = vi.fn()
  // The scope stands in for a component: `leave` stops it, which runs the session's
  // `onScopeDispose` cleanup.
  const scope = effectScope()
  const session = scope.run(() =>
    useConversationSession({
      user,
      onRunEvent: ({ type, seq }, { runId }) => log.push(`${runId} ${type} ${seq}`),
      navigate(sessionId, draftId) {
        log.push(sessionId ? `to /chat/${sessionId}` : `to /chat?draft=${draftId}`)
      },
      isShown: () => true,
      beginNewSession: () => log.push('begin'),
      showEnd,
    }),
  ) as ConversationSession
  return { session, user, log, showEnd, reports, leave: () => scope.stop() }
}
