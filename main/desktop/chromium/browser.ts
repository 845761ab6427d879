import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import type { CDPSession, Page } from 'playwright-core'
import type { Size } from '../shell'

export interface BrowserOptions {
  executable: string
  headless: boolean
  profileFolder: string
  switches: ReadonlyMap<string, string>
}

/** The one Chromium process behind all windows. */
export interface Browser {
  /** The DevTools endpoint through which other programs inspect the pages. */
  readonly debugUrl: string
  readonly version: string
  /** Browser-level session; reports every page that opens. */
  readonly control: CDPSession
  /** Opens an empty window without tabs and address bar whose page has exactly this size. */
  openPage(size: Size): Promise<Page>
  close(): Promise<void>
}

interface PageGlobals {
  screen: { availWidth: number; availHeight: number }
  open(url: string, target: string, features: string): void
}

const CLOSING_LIMIT_MS = 3000

export async function launchBrowser(options: BrowserOptions): Promise<Browser> {
  preventOffers(options.profileFolder)
  const child = spawn(options.executable, browserArguments(options), {
    // Chromium ends when the last two, its debugging pipe, close: it never outlives this process.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  // Chromium starts while Playwright is still being imported.
  const [endpoint, { chromium }] = await Promise.all([debuggingEndpoint(child), import('playwright-core')])
  const connection = await chromium.connectOverCDP(endpoint)
  const context = connection.contexts()[0]
  const control = await connection.newBrowserCDPSession()
  await control.send('Target.setDiscoverTargets', { discover: true })
  // Granting these denies all others.
  await control.send('Browser.grantPermissions', {
    permissions: ['clipboardSanitizedWrite', 'clipboardReadWrite', 'notifications'],
  })

  /** A hidden first window: the others are opened from it, and it keeps Chromium running. */
  let keeper = context.pages()[0] ?? (await context.waitForEvent('page'))
  await hideKeeper(keeper)

  async function hideKeeper(page: Page): Promise<void> {
    if (options.headless) return
    const session = await context.newCDPSession(page)
    const { windowId } = await session.send('Browser.getWindowForTarget')
    // A screen without a window manager minimises nothing.
    const outside = { left: -10_000, top: -10_000, width: 100, height: 100 }
    await session.send('Browser.setWindowBounds', { windowId, bounds: outside })
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } })
  }

  /** The task bar shows the hidden window, so a user may close it. */
  async function openKeeper(): Promise<Page> {
    if (keeper.isClosed()) {
      const url = 'about:blank#keeper'
      ;[keeper] = await Promise.all([
        context.waitForEvent('page', { predicate: (page) => page.url() === url }),
        control.send('Target.createTarget', { url, newWindow: true }),
      ])
      await hideKeeper(keeper)
    }
    return keeper
  }

  let opened = 0
  return {
    debugUrl: new URL(endpoint.replace(/^ws/, 'http')).origin,
    version: connection.version(),
    control,
    async openPage({ width, height }) {
      const url = `about:blank#window-${++opened}`
      const [page] = await Promise.all([
        context.waitForEvent('page', { predicate: (candidate) => candidate.url() === url, timeout: 0 }),
        openKeeper().then((page) => page.evaluate(openCentred, { url, width, height })),
      ])
      return page
    },
    async close() {
      // The browser may exit before it responds.
      control.send('Browser.close').catch(() => undefined)
      const timer = setTimeout(() => child.kill('SIGKILL'), CLOSING_LIMIT_MS)
      await ended
      clearTimeout(timer)
    },
  }
}

/** Runs in the keeper's page. */
function openCentred({ url, width, height }: Size & { url: string }): void {
  const { screen, open } = globalThis as unknown as PageGlobals
  const left = Math.max(0, Math.round((screen.availWidth - width) / 2))
  const top = Math.max(0, Math.round((screen.availHeight - height) / 2))
  open(url, '_blank', `noopener,popup,width=${width},height=${height},left=${left},top=${top}`)
}

/**
 * Chromium must not offer to translate the client's pages or to keep what is typed into them, nor ask a service whether
 * passwords have leaked. Chromium would hold them all but in the clear, and Tab would go to its offer instead of back to
 * the page's first control.
 */
function preventOffers(profileFolder: string): void {
  const file = join(profileFolder, 'Default', 'Preferences')
  try {
    const { translate, autofill, profile, ...others } = existsSync(file) ? parseOrEmpty(readFileSync(file, 'utf8')) : {}
    const preferences = {
      ...others,
      translate: { ...translate, enabled: false },
      credentials_enable_service: false,
      autofill: { ...autofill, profile_enabled: false, credit_card_enabled: false },
      profile: { ...profile, password_manager_leak_detection: false },
    }
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(`${file}.new`, JSON.stringify(preferences))
    renameSync(`${file}.new`, file)
  } catch (error) {
    // The client starts all the same.
    console.error('[desktop] Chromium may make offers of its own:', error)
  }
}

/** Chromium, too, begins anew after a damaged file. */
function parseOrEmpty(text: string): Record<string, object | undefined> {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {}
  }
}

function browserArguments({ headless, profileFolder, switches }: BrowserOptions): string[] {
  const asRoot = process.platform === 'linux' && process.getuid?.() === 0
  return [
    ...(headless ? ['--headless=new', '--screen-info={1920x1080}'] : []),
    // Without the second switch every window would warn of the first.
    ...(asRoot ? ['--no-sandbox', '--test-type'] : []),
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
    // Reading continues while Chromium runs: a full pipe would block it.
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
