import type { BridgeEvents, EventChannel } from '@/common/bridge'
import { EventSource } from '../events'
import { CONTENT_RENDERED, removeStorageKeys } from '../page-expressions'
import type { DesktopWindow, TitleBarOverlay, WindowEvents, WindowOptions } from '../shell'
import { loadFailure } from './load-failure'
import { callInPage, DELIVER, PAINT_OVERLAY, type FrameReport } from './page-facts'
import { openWindowPage, setWindowState, toggleMaximized, type PageEnvironment, type WindowPage } from './window-page'

export interface WindowEnvironment extends PageEnvironment {
  /** The window was shown or hidden, or shows another page. */
  onChange(): void
  onHidden(): void
  onFocus(window: ChromiumWindow): void
  onClosed(window: ChromiumWindow): void
}

/** Chromium's error page is still to load, and would interrupt a retry that started before it. */
const ERROR_PAGE = { waitUntil: 'commit', timeout: 1000 } as const

/** A page of Chromium that behaves like a window of the desktop. */
export class ChromiumWindow implements DesktopWindow {
  private readonly events = new EventSource<WindowEvents>()
  private opened: Promise<WindowPage>
  private overlay: TitleBarOverlay | undefined
  private state: 'normal' | 'minimized' | 'maximized' | 'fullscreen' = 'normal'
  private visible = false
  private destroyed = false
  private closing = false
  private readyToShow = false
  /** Documents that the client itself is loading. */
  private readonly loading: string[] = []
  private decide: (url: string) => 'allow' | 'refuse' = () => 'refuse'

  constructor(
    readonly id: number,
    private readonly options: WindowOptions,
    private readonly environment: WindowEnvironment,
  ) {
    this.overlay = options.frame === 'overlay' ? options.overlay : undefined
    this.opened = this.openPage()
  }

  private openPage(): Promise<WindowPage> {
    const opened = openWindowPage(this.environment, this.options, {
      overlay: this.overlay,
      caller: () => (this.destroyed ? undefined : this),
      mayNavigate: (url) => this.loading.includes(url) || this.emitCancellable('will-navigate', url),
      mayOpen: (url) => this.decide(url) === 'allow',
      onLoaded: () => this.onLoaded(),
      onNavigated: () => this.onNavigated('navigated'),
      onNavigatedInPage: () => this.onNavigated('navigated-in-page'),
      onReport: (report) => this.onReport(report),
      mayClose: () => this.loading.length > 0 || this.emitCancellable('close'),
      onGone: () => this.opened === opened && this.destroy(),
      onCrashed: () => this.emit('crashed', { reason: 'crashed' }),
      onPageError: (error) => this.emit('page-error', error.stack || String(error)),
    })
    // A browser that cannot start is reported by the first load.
    opened.catch(() => undefined)
    return opened
  }

  on: DesktopWindow['on'] = (event, listener) => this.events.on(event, listener)

  async load(url: string): Promise<void> {
    const { page } = await this.opened
    const [document] = new URL(url).href.split('#')
    const isFirst = page.url().startsWith('about:blank')
    this.loading.push(document)
    try {
      await page.goto(url, { timeout: 0 })
      // Nobody may go back to the empty page that the window opened with.
      if (isFirst) this.act(({ session }) => session.send('Page.resetNavigationHistory'))
    } catch (error) {
      const failure = loadFailure(error)
      // A load that another one replaced, or that ended with its window, is no failure of the page.
      if (failure.description !== 'ERR_ABORTED') {
        await page.waitForURL('chrome-error:**', ERROR_PAGE).catch(() => undefined) // Some failures have no error page.
        this.emit('load-failed', failure)
      }
      throw new Error(`${failure.description} (${failure.code})`, { cause: error })
    } finally {
      this.loading.splice(this.loading.indexOf(document), 1)
    }
  }

  /** Playwright cannot drive a page again once it has crashed, so a new page takes its place. */
  reload(otherUrl?: string): void {
    this.act(async ({ page }) => {
      const url = otherUrl ?? page.url()
      this.opened = this.openPage()
      await page.close()
      await this.load(url)
      this.place()
    })
  }

  async contentRendered(): Promise<void> {
    // A page that is gone has nothing left to render.
    await this.opened.then(({ page }) => page.evaluate(CONTENT_RENDERED)).catch(() => undefined)
  }

  decideNewWindows(decide: (url: string) => 'allow' | 'refuse'): void {
    this.decide = decide
  }

  send<E extends EventChannel>(channel: E, payload: BridgeEvents[E]): void {
    this.runInPage(callInPage(DELIVER, channel, payload))
  }

  async clearPageStorage(keys: readonly string[]): Promise<void> {
    const { page, session } = await this.opened
    await page.evaluate(removeStorageKeys(keys))
    const { origin } = new URL(page.url())
    await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'local_storage,cookies' })
  }

  /** Chromium opens DevTools by its own shortcut; a headless window is inspected remotely. */
  openDeveloperTools(): void {}
  /** These windows offer no zoom that a page could keep. */
  resetZoom(): void {}
  /** Chromium's windows have a minimum of their own. */
  setMinimumSize(): void {}

  setTitleBarOverlay(overlay: TitleBarOverlay): void {
    if (!this.overlay) return
    this.overlay = overlay
    this.runInPage(callInPage(PAINT_OVERLAY, overlay))
  }

  show(): void {
    if (this.state === 'minimized') this.state = 'normal'
    this.setVisible(true)
  }
  hide(): void {
    if (!this.visible) return
    this.setVisible(false)
    this.environment.onHidden()
  }
  focus(): void {
    this.environment.onFocus(this)
    if (!this.environment.headless) this.act(({ page }) => page.bringToFront())
  }
  minimize(): void {
    this.state = 'minimized'
    this.place()
  }
  restore(): void {
    this.state = 'normal'
    this.place()
  }
  center(): void {
    const { width, height } = this.options
    this.runInPage(`moveTo((screen.availWidth - ${width}) / 2, (screen.availHeight - ${height}) / 2)`)
  }
  isVisible = (): boolean => this.visible
  isMinimized = (): boolean => this.state === 'minimized'
  isMaximized = (): boolean => this.state === 'maximized'
  isFullScreen = (): boolean => this.state === 'fullscreen'

  close(): void {
    if (this.destroyed || this.closing || !this.emitCancellable('close')) return
    this.closing = true
    // Lets events that the listeners sent reach the page before it closes.
    setImmediate(() => this.destroy())
  }
  destroy(): void {
    if (this.destroyed) return
    this.destroyed = true
    this.visible = false
    this.events.emit('closed', undefined)
    this.environment.onClosed(this)
    this.act(({ page }) => page.close())
  }
  isDestroyed = (): boolean => this.destroyed

  /** This window's entry in the window list. */
  async describe(): Promise<{ id: number; targetId: string; url: string }> {
    const { page, targetId } = await this.opened
    return { id: this.id, targetId, url: page.url() }
  }

  private onLoaded(): void {
    if (!this.readyToShow) this.emit('ready-to-show', undefined)
    this.readyToShow = true
    this.emit('load-finished', undefined)
  }

  private onNavigated(event: 'navigated' | 'navigated-in-page'): void {
    this.emit(event, undefined)
    if (this.overlay && event === 'navigated') this.runInPage(callInPage(PAINT_OVERLAY, this.overlay))
    this.environment.onChange()
  }

  private onReport(report: FrameReport): void {
    if (report.kind === 'focus') this.environment.onFocus(this)
    else if (report.kind === 'leave') this.emitCancellable('will-navigate', report.url)
    else if (report.kind === 'resize') this.act((opened) => this.readState(opened))
    else if (report.button === 'close') this.close()
    else if (report.button === 'minimize') this.minimize()
    else this.act(toggleMaximized)
  }

  /** Chromium sends no event when the user maximises or restores a window. */
  private async readState({ session }: WindowPage): Promise<void> {
    const { bounds } = await session.send('Browser.getWindowForTarget')
    const now = bounds.windowState ?? 'normal'
    const before = this.state
    if (now === before || now === 'minimized' || !this.visible) return
    this.state = now
    if (before === 'maximized') this.emit('unmaximize', undefined)
    if (before === 'fullscreen') this.emit('leave-full-screen', undefined)
    if (now === 'maximized') this.emit('maximize', undefined)
    if (now === 'fullscreen') this.emit('enter-full-screen', undefined)
  }

  private setVisible(visible: boolean): void {
    if (this.destroyed || visible === this.visible) return
    this.visible = visible
    this.place()
    this.environment.onChange()
  }

  private place(): void {
    const isHidden = !this.visible || this.state === 'minimized'
    const size = this.isMaximized() ? 'maximized' : 'normal'
    this.act(({ session }) => setWindowState(session, isHidden ? 'minimized' : size))
  }

  private emit<E extends keyof WindowEvents>(event: E, payload: WindowEvents[E]): void {
    if (!this.destroyed) this.events.emit(event, payload)
  }

  /** True unless a listener cancels. */
  private emitCancellable(event: 'close' | 'will-navigate', url = ''): boolean {
    let cancelled = false
    this.emit(event, { url, cancel: () => (cancelled = true) })
    return !cancelled
  }

  private runInPage(expression: string): void {
    this.act(({ session }) => session.send('Runtime.evaluate', { expression }))
  }

  private act(action: (opened: WindowPage) => Promise<unknown>): void {
    // The page may close at any time, by itself or with the browser; then there is nothing left to do.
    this.opened.then(action).catch(() => undefined)
  }
}
