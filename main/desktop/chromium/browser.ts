import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import type { BrowserContext, CDPSession, Page } from 'playwright-core'
import type { Size } from '../shell'

export interface BrowserOptions {
  executable: string
  headless: boolean
  profileFolder: string
  switches: ReadonlyMap<string, string>
}

/** The one Chromium process behind all windows. */
export interface Browser {
  /** Where another program finds the pages to look at them. */
  readonly debugAddress: string
  readonly version: string
  /** Tells of every page that opens. */
  readonly control: CDPSession
  /** Opens an empty window without tabs and address bar whose page has exactly this size. */
  openPage(size: Size): Promise<Page>
  close(): Promise<void>
}

const CLOSING_LIMIT_MS = 3000

export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  const child = spawn(options.executable, browserArguments(options), {
    // Chromium ends when the last two, its debugging pipe, close: it never outlives this process.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  // Chromium starts while its driver is still being read.
  const [endpoint, { chromium }] = await Promise.all([debuggingEndpoint(child), import('playwright-core')])
  const connection = await chromium.connectOverCDP(endpoint)
  const context = connection.contexts()[0]
  const control = await connection.newBrowserCDPSession()
  await control.send('Target.setDiscoverTargets', { discover: true })
  const keeper = await keeperPage(context, options.headless)

  let opened = 0
  return {
    debugAddress: new URL(endpoint.replace(/^ws/, 'http')).origin,
    version: connection.version(),
    control,
    async openPage({ width, height }) {
      const address = `about:blank#window-${++opened}`
      const features = `noopener,popup,width=${width},height=${height}`
      const [page] = await Promise.all([
        context.waitForEvent('page', { predicate: (candidate) => candidate.url() === address, timeout: 0 }),
        keeper.evaluate(`void open('${address}', '_blank', '${features}')`),
      ])
      return page
    },
    async close() {
      // The answer may be cut off by the very closing that was asked for.
      control.send('Browser.close').catch(() => undefined)
      const timer = setTimeout(() => child.kill('SIGKILL'), CLOSING_LIMIT_MS)
      await ended
      clearTimeout(timer)
    },
  }
}

/** The first window, out of sight: the others are opened from it, and Chromium stays while it is there. */
async function keeperPage(context: BrowserContext, headless: boolean): Promise<Page> {
  const page = context.pages()[0] ?? (await context.waitForEvent('page'))
  if (!headless) {
    const session = await context.newCDPSession(page)
    const { windowId } = await session.send('Browser.getWindowForTarget')
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
  }
  return page
}

function browserArguments({ headless, profileFolder, switches }: BrowserOptions): string[] {
  const asRoot = process.platform === 'linux' && process.getuid?.() === 0
  return [
    ...(headless ? ['--headless=new', '--screen-info={1920x1080}'] : []),
    ...(asRoot ? ['--no-sandbox'] : []),
    ...(process.platform === 'linux' ? ['--disable-dev-shm-usage'] : []),
    ...[...switches].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`)),
    `--user-data-dir=${profileFolder}`,
    '--remote-debugging-port=0',
    '--remote-debugging-pipe',
    '--app=data:text/html,<title>Corvane</title>',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-popup-blocking',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-default-apps',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    '--enable-unsafe-swiftshader',
    '--password-store=basic',
    '--use-mock-keychain',
    '--force-color-profile=srgb',
  ]
}

async function debuggingEndpoint(child: ChildProcess): Promise<string> {
  const lines = createInterface({ input: child.stderr! })
  const said: string[] = []
  const found = new Promise<string>((resolve) => {
    // Reading goes on for as long as Chromium runs: a full pipe would stop it.
    lines.on('line', (line) => {
      const endpoint = /^DevTools listening on (ws:\S+)/.exec(line)?.[1]
      if (endpoint) resolve(endpoint)
      else if (said.length < 20) said.push(line)
    })
  })
  const failed = once(child, 'exit').then(([code]) => {
    throw new Error(`Chromium ended with code ${code} while starting:\n${said.join('\n')}`)
  })
  return Promise.race([found, failed])
}
