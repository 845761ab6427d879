/*
 * Opens a browser page for a window and prepares it before any document of the client is loaded.
 * Bindings and init scripts go in while the page is still empty, and what happens in the page
 * comes back through the owner's callbacks. The functions at the end read and set the state of the
 * system window through the page's CDP session.
 */
import type { CDPSession, Page } from 'playwright-core'
import type { BridgeCaller, TitleBarOverlay, WindowOptions } from '../shell'
import type { Browser } from './browser'
import { askBeforeClosing } from './native-close'
import { CALL_BINDING, pageScript, REPORT_BINDING, type BridgeFacts, type FrameReport } from './page-facts'
import { watchPage, type PageWatcher } from './page-watch'
import { useRealFocus } from './real-focus'

export interface PageEnvironment {
  openBrowser(): Promise<Browser>
  readonly headless: boolean
  /** Built scripts that run in a window's top frame before the page's own. */
  readonly scripts: { frame: string; bridge: string }
  readonly facts: BridgeFacts
  handleCall(caller: BridgeCaller, channel: string, args: unknown[]): Promise<unknown>
}

/**
 * What the page asks of its window and tells it. The methods are called later, during the page's
 * whole life, so they should answer from the window's current state.
 */
export interface PageOwner extends PageWatcher {
  readonly overlay: TitleBarOverlay | undefined
  caller(): BridgeCaller['window']
  onReport(report: FrameReport): void
  /** The user closes the window by its title bar. */
  mayClose(): boolean
  /**
   * Also follows a close that the client itself asked for, so the owner has to tell the two apart.
   */
  onGone(): void
  onCrashed(): void
  onPageError(error: Error): void
}

export interface WindowPage {
  page: Page
  session: CDPSession
  targetId: string
}

/** Opens an empty page with the bindings and scripts that its first document needs. */
export async function openWindowPage(
  environment: PageEnvironment,
  options: WindowOptions,
  owner: PageOwner,
): Promise<WindowPage> {
  const browser = await environment.openBrowser()
  const page = await browser.openPage(options)
  // Attached before the next wait, so that a page that closes or crashes during the preparation is
  // noticed, too.
  page.once('close', owner.onGone)
  page.once('crash', owner.onCrashed)
  page.on('pageerror', owner.onPageError)
  const session = await page.context().newCDPSession(page)
  // The steps run side by side, and the first one yields the target id. A step that does not apply
  // leaves a plain false or undefined in the list; one that fails rejects the whole opening.
  const [targetId] = await Promise.all([
    watchPage(page, session, browser.control, owner),
    installFrame(environment, page, owner),
    options.bridge && installBridge(environment, page, owner),
    !environment.headless && askBeforeClosing(page, session, owner.mayClose),
    setWindowState(session, 'minimized'),
    useRealFocus(session),
  ])
  return { page, session, targetId }
}

async function installFrame({ scripts }: PageEnvironment, page: Page, owner: PageOwner) {
  // The script takes the binding at once, so the binding must exist first.
  await page.exposeBinding(REPORT_BINDING, (_, report: FrameReport) => owner.onReport(report))
  // The script runs again in each new document with the overlay of this moment, so
  // `ChromiumWindow` paints the current overlay after a navigation.
  await page.addInitScript(pageScript(scripts.frame, { overlay: owner.overlay }))
}

async function installBridge({ scripts, facts, handleCall }: PageEnvironment, page: Page, owner: PageOwner) {
  // The caller is described anew for each call: the window may be destroyed by then, and the frame
  // may show another address. The frame comes from Playwright, not from the page's arguments.
  await page.exposeBinding(CALL_BINDING, ({ frame }, channel: string, ...args: unknown[]) =>
    handleCall(
      { window: owner.caller(), isTopFrame: frame === page.mainFrame(), frameUrl: frame.url() },
      channel,
      args,
    ),
  )
  await page.addInitScript(pageScript(scripts.bridge, facts))
}

export async function setWindowState(
  session: CDPSession,
  windowState: 'normal' | 'minimized' | 'maximized',
): Promise<void> {
  // Bounds belong to the browser window, so its id is looked up from the page's target first.
  const { windowId } = await session.send('Browser.getWindowForTarget')
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
}

export async function toggleMaximized({ session }: WindowPage): Promise<void> {
  // Asks the browser instead of relying on a remembered state, since the user can maximize the
  // window without the client.
  const { bounds } = await session.send('Browser.getWindowForTarget')
  await setWindowState(session, bounds.windowState === 'maximized' ? 'normal' : 'maximized')
}
