import { setTimeout as sleep } from 'node:timers/promises'
import type { Page, Request, Route } from 'playwright-core'
import { CORRUPTIONS, type Corruption } from '@/simulator/corruptions'
import type { Fault } from '@/simulator/faults'

const FAILURES = {
  'status 500': { status: 500 },
  disconnect: { hangUp: true },
  hang: { delayMs: 2000, hangUp: true },
}

export type FaultName = Corruption | keyof typeof FAILURES
export const FAULT_NAMES = [...Object.keys(CORRUPTIONS), ...Object.keys(FAILURES)] as FaultName[]

/** The same fault, played by the simulator: for the reads that the main process makes for a page. */
export const simulatorFault = (name: FaultName, path: string): Fault =>
  name in FAILURES
    ? { path, ...FAILURES[name as keyof typeof FAILURES] }
    : { path, afterwards: true, corrupt: name as Corruption }

const SETTLE_LIMIT_MS = 10_000

/** Names a read apart from its ids, times and page numbers. */
function nameOf(request: Request): string {
  const { pathname, search } = new URL(request.url())
  return `${request.method()} ${(pathname + search).replace(/[\w-]{43}|[\da-f-]{24,}|%[\dA-F]{2}|\d+/g, '#')}`
}

/** Stands between a page and its services. Whatever a page requests while it is only looked at counts as a read. */
export class FaultyNetwork {
  /** The reads since this set was last cleared. */
  readonly reads = new Set<string>()
  /** The last real body of each read. */
  private readonly bodies = new Map<string, unknown>()
  private fault: { play: FaultName; reads: string[] } | undefined
  private readonly held: Route[] = []
  private pending = 0
  private events = 0

  constructor(private readonly page: Page) {}

  async start(): Promise<void> {
    // The page may abort a request, or close, at any moment.
    await this.page.route(/^http/, (route) => this.handle(route).catch(() => undefined))
  }

  break(play: FaultName, reads: string[]): void {
    this.fault = { play, reads }
  }

  /** The faults that differ in what they make of this read's response. */
  faultsFor(read: string): FaultName[] {
    const body = this.bodies.get(read)
    const played = new Set([JSON.stringify(body)])
    return FAULT_NAMES.filter((name) => {
      const outcome = name in FAILURES ? name : JSON.stringify(CORRUPTIONS[name as Corruption](body))
      return !played.has(outcome) && played.add(outcome)
    })
  }

  /** A service that comes back resets the connections that it left hanging. */
  async repair(): Promise<void> {
    this.fault = undefined
    await Promise.allSettled(this.held.splice(0).map((route) => route.abort('connectionreset')))
  }

  /** Waits until the page has rendered its responses and asks for nothing more. */
  async settle(quietMs = 0): Promise<void> {
    const end = Date.now() + SETTLE_LIMIT_MS
    for (let seen = -1; seen !== this.events && Date.now() < end;) {
      while (this.pending > 0 && Date.now() < end) await sleep(5)
      seen = this.events
      await this.page.evaluate(
        `new Promise((done) => setTimeout(() => requestIdleCallback(done, { timeout: 200 }), ${quietMs + 25}))`,
      )
    }
  }

  private async handle(route: Route): Promise<void> {
    const request = route.request()
    const isStream = request.headers().accept?.includes('event-stream') || /\/events\b/.test(request.url())
    if (isStream || !['xhr', 'fetch'].includes(request.resourceType())) return route.continue()
    const name = nameOf(request)
    const play = this.fault?.reads.includes(name) ? this.fault.play : undefined
    this.reads.add(name)
    this.events++
    this.pending++
    try {
      await this.respond(route, name, play)
    } finally {
      this.pending--
    }
  }

  private async respond(route: Route, name: string, play: FaultName | undefined): Promise<void> {
    if (play === 'hang') return void this.held.push(route)
    if (play === 'disconnect') return route.abort('connectionreset')
    if (play === 'status 500') return route.fulfill({ status: 500, body: '<h1>Internal Server Error</h1>' })
    const response = await route.fetch({ maxRetries: 2 }).catch(() => undefined)
    if (!response) return route.abort()
    const isJson = response.headers()['content-type']?.includes('json')
    if (isJson) this.bodies.set(name, await response.json())
    const body = play && isJson ? JSON.stringify(CORRUPTIONS[play](await response.json())) : undefined
    await route.fulfill({ response, body })
    await response.dispose()
  }
}
