import { execFile } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { chromium, type Browser, type Page } from 'playwright-core'
import { BACKEND_HEALTH_PATH, type ServiceName } from '@/common/ports'
import type { OpenWindow } from '@/main/desktop/chromium'
import { useRealFocus } from '@/main/desktop/chromium/real-focus'
import type { Fault } from '@/simulator/faults'
import { runClient } from '@/tools/run-client.js'
import { clickLikePeople, collectProblems, waitForApp } from './page'
import { backendRoot } from './prepared-home'

interface ClientSetup {
  home: string
  /** The folder of the built client. */
  build: string
  services: Record<ServiceName, string>
  env: NodeJS.ProcessEnv
  args: string[]
  closeSimulator(): Promise<void>
}

const WINDOW_LIMIT_MS = 40_000
const QUIT_LIMIT_MS = 30_000

/** A running client under test: its windows, the desktop around them and its simulated services. */
export class JourneyClient {
  readonly home: string
  /** Base URLs of the services that this client uses. */
  readonly services: Record<ServiceName, string>
  /** Everything the main process has printed. */
  readonly output: string[] = []
  /** Uncaught errors and policy violations of the pages handed out so far. */
  readonly problems = new Set<string>()
  private readonly watched = new WeakSet<Page>()
  private main: Page | undefined
  private run: ReturnType<typeof runClient>
  private browser: { url: string; connection: Browser } | undefined

  constructor(private readonly setup: ClientSetup) {
    this.home = setup.home
    this.services = setup.services
    this.run = this.launch()
  }

  /** The page of the window that shows this route ("splash" for the splash), once the user sees it. */
  async window(route: string, limitMs = WINDOW_LIMIT_MS): Promise<Page> {
    const end = Date.now() + limitMs
    while (Date.now() < end) {
      const listed = this.listed()
      const found = listed?.windows.find((window) => routeOf(window) === route)
      const page = listed && found && (await this.page(listed.debugUrl, found.targetId))
      if (page) return this.watch(page)
      await sleep(50)
    }
    const shown = this.routes().join(', ') || 'no window'
    const log = [...this.output.slice(-40), ...this.backendLog().slice(-20)]
    throw new Error(`No window shows "${route}" but ${shown}.\n${log.join('\n')}`)
  }

  /** The main window's page. The first call must find it at the route that it opens with. */
  async mainWindow(): Promise<Page> {
    if (!this.main || this.main.isClosed()) this.main = await this.window('account-overview')
    await waitForApp(this.main)
    return this.main
  }

  /** Navigates the main window to a route such as "/signal-monitor". Wait for the page's content next. */
  async open(route: string): Promise<Page> {
    const page = await this.mainWindow()
    await page.evaluate(`location.hash = ${JSON.stringify(route.replace(/^\/?/, '#/'))}`)
    return page
  }

  /** Posts to a control route, "/simulator/<path>", and returns the response body. */
  async control<Body = unknown>(service: ServiceName, path: string, body: unknown): Promise<Body> {
    const response = await fetch(`${this.services[service]}/simulator/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
    const text = await response.text()
    if (!response.ok) throw new Error(`/simulator/${path} of the ${service} responded ${response.status}: ${text}`)
    return text ? JSON.parse(text) : (undefined as Body)
  }

  /** The bodies of the commands that the local backend has received at paths with this end. */
  async commands(pathEnd: string): Promise<Record<string, unknown>[]> {
    const response = await fetch(`${this.services.backend}/simulator/commands`)
    const received = (await response.json()) as { path: string; body: Record<string, unknown> }[]
    return received.filter(({ path }) => path.endsWith(pathEnd)).map(({ body }) => body)
  }

  /** Replaces the faults of a service; an empty list clears them. */
  async setFaults(service: ServiceName, faults: Fault[]): Promise<void> {
    await this.control(service, 'faults', faults)
  }

  /** Lets every service respond after 1 to 5 s, with streams in bursts, until it is called with false. */
  async setSlow(on = true): Promise<void> {
    const services: ServiceName[] = ['backend', 'site', 'account', 'agent', 'storage']
    await Promise.all(services.map((service) => this.control(service, 'slow', { on })))
    await this.control('site', 'market', { slow: on })
  }

  backendResponds(): Promise<boolean> {
    return fetch(this.services.backend + BACKEND_HEALTH_PATH).then(
      ({ ok }) => ok,
      () => false,
    )
  }

  /** Ends the trading backend under the running client, and starts it again with its saved state. */
  async restartBackend(): Promise<void> {
    const root = backendRoot(this.home)
    for (const script of ['stop.sh', 'start.sh']) {
      await promisify(execFile)('/bin/bash', [join(root, script)], { cwd: root, env: this.setup.env })
    }
  }

  /** The routes of all windows that the user sees. */
  routes(): string[] {
    return this.listed()?.windows.map(routeOf) ?? []
  }

  /** Types a terminal command: "tray", "tray 退出", "activate", "close". */
  command(line: string): void {
    this.run.process.stdin?.write(`${line}\n`)
  }

  /** Presses a button of the window frame over the page's header. */
  async pressWindowButton(page: Page, button: 'minimize' | 'maximize' | 'close'): Promise<void> {
    const width = await page.evaluate<number>('innerWidth')
    const fromRight = { minimize: 115, maximize: 69, close: 23 }[button]
    await page.mouse.click(width - fromRight, 24)
  }

  /** Starts the client a second time; returns that process's exit code. */
  async startAgain(): Promise<number | null> {
    const { build, env, args } = this.setup
    return runClient({ build, env, args, stdio: 'ignore' }).ended
  }

  /** Quits the client if it still runs, and starts it again with its saved files. */
  async restart(): Promise<void> {
    await this.stop()
    this.run = this.launch()
  }

  /** Ends the client as a crash would, without a word to its pages. */
  async crash(): Promise<void> {
    const session = await this.browser!.connection.newBrowserCDPSession()
    const { processInfo } = await session.send('SystemInfo.getProcessInfo')
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
    this.run.process.kill('SIGKILL')
    await this.ended()
  }

  /**
   * Quits like the tray's entry, then stops the simulator. Returns the exit code. Throws if the client has sent the
   * research service a request that breaks its contract.
   */
  async quit(): Promise<number | null> {
    const code = await this.stop()
    const breaches = (await (await fetch(`${this.services.site}/simulator/research/breaches`)).json()) as string[]
    await this.setup.closeSimulator()
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 })
    if (breaches.length > 0) throw new Error(`The research service refused:\n${breaches.join('\n')}`)
    return code
  }

  async stop(): Promise<number | null> {
    if (this.run.process.exitCode === null) this.command('tray 退出')
    return this.ended()
  }

  /** Waits for the client to exit by itself. */
  async ended(): Promise<number | null> {
    const timer = setTimeout(() => this.run.process.kill('SIGKILL'), QUIT_LIMIT_MS)
    const code = await this.run.ended
    clearTimeout(timer)
    await this.browser?.connection.close().catch(() => undefined)
    this.browser = undefined
    this.main = undefined
    return code
  }

  private async watch(page: Page): Promise<Page> {
    if (this.watched.has(page)) return page
    this.watched.add(page)
    clickLikePeople(page)
    try {
      await collectProblems(page, this.problems)
      await useRealFocus(await page.context().newCDPSession(page))
    } catch (error) {
      // The splash may close at any moment.
      if (!page.isClosed()) throw error
    }
    return page
  }

  private launch() {
    const { build, env, args } = this.setup
    rmSync(join(this.setup.home, 'windows.json'), { force: true })
    return runClient({
      build,
      env,
      args,
      stdio: ['pipe', 'pipe', 'pipe'],
      onLaunch: ({ stdout, stderr }) => {
        for (const stream of [stdout, stderr]) {
          if (stream) createInterface({ input: stream }).on('line', (line) => this.output.push(line))
        }
      },
    })
  }

  private backendLog(): string[] {
    const file = join(backendRoot(this.home), 'logs', 'backend-stdout.log')
    return existsSync(file) ? readFileSync(file, 'utf8').split('\n') : []
  }

  private listed(): { debugUrl: string; windows: OpenWindow[] } | undefined {
    try {
      return JSON.parse(readFileSync(join(this.home, 'windows.json'), 'utf8'))
    } catch {
      return undefined // Nothing has been shown yet.
    }
  }

  private async page(url: string, targetId: string): Promise<Page | undefined> {
    if (this.browser?.url !== url) {
      this.browser = { url, connection: await chromium.connectOverCDP(url) }
    }
    for (const page of this.browser.connection.contexts()[0].pages()) {
      if ((await targetOf(page)) === targetId) return page
    }
    return undefined
  }
}

function routeOf({ url }: OpenWindow): string {
  return url.startsWith('data:') ? 'splash' : (url.split('#/')[1] ?? url)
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
