import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { chromium, type Browser, type Page } from 'playwright-core'
import type { ServiceName } from '@/common/ports'
import type { OpenWindow } from '@/main/desktop/chromium'
import { runClient } from '@/tools/run-client.js'

interface JourneySurroundings {
  home: string
  services: Record<ServiceName, string>
  env: NodeJS.ProcessEnv
  args: string[]
  closeSimulator(): Promise<void>
}

const WINDOW_LIMIT_MS = 40_000
const QUIT_LIMIT_MS = 30_000

/** A running client as its user meets it: windows to work in, and the desktop around them. */
export class JourneyClient {
  readonly home: string
  /** Addresses of the services that this client uses. */
  readonly services: Record<ServiceName, string>
  /** Everything the main process has printed. */
  readonly output: string[] = []
  private run: ReturnType<typeof runClient>
  private browser: { address: string; connection: Browser } | undefined

  constructor(private readonly around: JourneySurroundings) {
    this.home = around.home
    this.services = around.services
    this.run = this.launch()
  }

  /** The page of the window that shows this route ("splash" for the splash), once the user sees it. */
  async window(route: string, limitMs = WINDOW_LIMIT_MS): Promise<Page> {
    const end = Date.now() + limitMs
    while (Date.now() < end) {
      const listed = this.listed()
      const found = listed?.windows.find((window) => routeOf(window) === route)
      const page = listed && found && (await this.page(listed.debugAddress, found.targetId))
      if (page) return page
      await sleep(50)
    }
    const shown = this.routes().join(', ') || 'no window'
    throw new Error(`No window shows "${route}" but ${shown}.\n${this.output.slice(-40).join('\n')}`)
  }

  /** The routes of all windows that the user sees. */
  routes(): string[] {
    return this.listed()?.windows.map(routeOf) ?? []
  }

  /** What the user does outside the windows: "tray", "tray 退出", "activate", "close". */
  command(line: string): void {
    this.run.process.stdin?.write(`${line}\n`)
  }

  /** Presses a button of the window frame over the page's header. */
  async pressWindowButton(page: Page, button: 'minimize' | 'maximize' | 'close'): Promise<void> {
    const width = await page.evaluate<number>('innerWidth')
    const fromRight = { minimize: 115, maximize: 69, close: 23 }[button]
    await page.mouse.click(width - fromRight, 24)
  }

  /** Starts the client a second time; gives that process's exit code. */
  async startAgain(): Promise<number | null> {
    return runClient({ env: this.around.env, args: this.around.args, stdio: 'ignore' }).ended
  }

  /** Quits the client if it still runs, and starts it anew with everything it has kept. */
  async restart(): Promise<void> {
    await this.stop()
    this.run = this.launch()
  }

  /** Quits like the tray's entry, then ends everything around the client. Gives the exit code. */
  async quit(): Promise<number | null> {
    const code = await this.stop()
    await this.around.closeSimulator()
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 })
    return code
  }

  async stop(): Promise<number | null> {
    if (this.run.process.exitCode === null) this.command('tray 退出')
    return this.ended()
  }

  /** Waits for the client's own end. */
  async ended(): Promise<number | null> {
    const timer = setTimeout(() => this.run.process.kill('SIGKILL'), QUIT_LIMIT_MS)
    const code = await this.run.ended
    clearTimeout(timer)
    await this.browser?.connection.close().catch(() => undefined)
    this.browser = undefined
    return code
  }

  private launch() {
    const { env, args } = this.around
    rmSync(join(this.around.home, 'windows.json'), { force: true })
    const run = runClient({ env, args, stdio: ['pipe', 'pipe', 'pipe'] })
    for (const stream of [run.process.stdout, run.process.stderr]) {
      if (stream) createInterface({ input: stream }).on('line', (line) => this.output.push(line))
    }
    return run
  }

  private listed(): { debugAddress: string; windows: OpenWindow[] } | undefined {
    try {
      return JSON.parse(readFileSync(join(this.home, 'windows.json'), 'utf8'))
    } catch {
      return undefined // Nothing has been shown yet.
    }
  }

  private async page(address: string, targetId: string): Promise<Page | undefined> {
    if (this.browser?.address !== address) {
      this.browser = { address, connection: await chromium.connectOverCDP(address) }
    }
    for (const page of this.browser.connection.contexts()[0].pages()) {
      if ((await targetOf(page)) === targetId) return page
    }
    return undefined
  }
}

function routeOf({ address }: OpenWindow): string {
  return address.startsWith('data:') ? 'splash' : (address.split('#/')[1] ?? address)
}

async function targetOf(page: Page): Promise<string | undefined> {
  try {
    const session = await page.context().newCDPSession(page)
    const { targetInfo } = await session.send('Target.getTargetInfo')
    await session.detach()
    return targetInfo.targetId
  } catch {
    return undefined // Closed meanwhile.
  }
}
