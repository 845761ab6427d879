import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { DesktopShell, DesktopWindow, WindowEvents, WindowOptions } from '../shell'

const LIMIT_MS = 10_000

/** A desktop with pages of its own that can tell what they see. */
export class TestDesk {
  private readonly told: unknown[] = []
  private server: Server | undefined
  private origin = ''

  constructor(readonly shell: DesktopShell) {}

  async start(): Promise<void> {
    this.server = createServer((request, response) => {
      const { pathname, searchParams } = new URL(request.url ?? '', 'http://desk')
      if (pathname === '/tell') this.told.push(JSON.parse(searchParams.get('value')!))
      response.setHeader('content-type', 'text/html; charset=utf-8')
      response.end(pathname === '/page' ? `<!doctype html><script>${TELL}</script>${searchParams.get('html')}` : '')
    }).listen(0, '127.0.0.1')
    await once(this.server, 'listening')
    this.origin = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }
  stop(): void {
    this.server?.closeAllConnections()
    this.server?.close()
  }

  /** Runs a check and leaves nothing of it behind. */
  async run(check: (desk: TestDesk) => Promise<void>): Promise<void> {
    try {
      await check(this)
    } finally {
      for (const window of this.shell.windows()) window.destroy()
      this.told.length = 0
    }
  }

  /** Address of a page with this content, in which `tell(value)` reaches the test. */
  page = (html: string): string => `${this.origin}/page?html=${encodeURIComponent(html)}`

  open(options: Partial<WindowOptions> = {}): DesktopWindow {
    return this.shell.createWindow({ width: 420, height: 240, frame: 'frameless', bridge: true, ...options })
  }
  /** The next value that a page tells. */
  async heard(): Promise<unknown> {
    await until(() => this.told.length > 0)
    return this.told.shift()
  }
}

const TELL = `const tell = (value) => fetch('/tell?value=' + encodeURIComponent(JSON.stringify(value ?? null)))`

export async function until(condition: () => boolean): Promise<void> {
  const end = Date.now() + LIMIT_MS
  while (!condition()) {
    if (Date.now() > end) throw new Error(`Not within ${LIMIT_MS} ms: ${condition}`)
    await sleep(10)
  }
}

/** The names of these events as they come. */
export function record(window: DesktopWindow, events: (keyof WindowEvents)[]): string[] {
  const names: string[] = []
  for (const event of events) window.on(event, () => names.push(event))
  return names
}
