/*
 * Serves test pages from a local HTTP server and collects what they report. The page's HTML
 * travels in the query of its own URL; the server puts the sendToTest script before it, and each
 * report returns as a request whose JSON value joins a queue. start() must finish before page() is
 * used, since the origin is unknown until then.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopShell, DesktopWindow, WindowEvents, WindowOptions } from '../shell'

const LIMIT_MS = 10_000

/** A desktop with test pages that report values back to the test. */
export class TestDesktop {
  private readonly reported: unknown[] = []
  private server: Server | undefined
  private origin = ''

  constructor(readonly shell: DesktopShell) {}

  async start(): Promise<void> {
    this.server = createServer((request, response) => {
      // request.url holds just the path and query, so parsing it needs a base, whose host plays no
      // part.
      const { pathname, searchParams } = new URL(request.url ?? '', 'http://desktop')
      if (pathname === '/sendToTest') this.reported.push(JSON.parse(searchParams.get('value')!))
      // Left without an answer on purpose, for pages that must not finish loading.
      if (pathname === '/never') return
      response.setHeader('content-type', 'text/html; charset=utf-8')
      // Paths other than /page get an empty document, which makes them valid targets for
      // navigation.
      response.end(pathname === '/page' ? `<!doctype html><script>${REPORT}</script>${searchParams.get('html')}` : '')
    }).listen(0, '127.0.0.1')
    // Port 0 lets the system pick a free port, which can be read once the server listens.
    await once(this.server, 'listening')
    this.origin = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }
  stop(): void {
    this.server?.closeAllConnections()
    this.server?.close()
  }

  /** Runs a check and leaves nothing of it behind. */
  async run(check: (desktop: TestDesktop) => Promise<void>): Promise<void> {
    try {
      await check(this)
    } finally {
      // Runs after a failure too, so the next check starts with no windows and no old reports.
      for (const window of this.shell.windows()) window.destroy()
      this.reported.length = 0
    }
  }

  /** URL of a page with this content, in which `sendToTest(value)` reaches the test. */
  page = (html: string): string => `${this.origin}/page?html=${encodeURIComponent(html)}`

  open(options: Partial<WindowOptions> = {}): DesktopWindow {
    return this.shell.createWindow({ width: 420, height: 240, frame: 'frameless', bridge: true, ...options })
  }
  /** The next value that a page reports. */
  async nextReport(): Promise<unknown> {
    await until(() => this.reported.length > 0)
    return this.reported.shift()
  }
}

/**
 * A missing value is sent as null, because JSON.stringify(undefined) yields no JSON for the server
 * to parse.
 */
const REPORT = `const sendToTest = (value) => fetch('/sendToTest?value=' + encodeURIComponent(JSON.stringify(value ?? null)))`

export async function until(condition: () => boolean): Promise<void> {
  const end = Date.now() + LIMIT_MS
  // Tested before the first wait, so a condition that already holds returns without delay.
  while (!condition()) {
    if (Date.now() > end) throw new Error(`Not within ${LIMIT_MS} ms: ${condition}`)
    await sleep(10)
  }
}

/** The names of these events as they come. */
export function record(window: DesktopWindow, events: (keyof WindowEvents)[]): string[] {
  const names: string[] = []
  for (const event of events) window.on(event, () => names.push(event))
  // The array is live: it goes on filling after it has been returned.
  return names
}
