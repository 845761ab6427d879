import { BrowserWindow, type WebContents } from 'electron'
import type { BridgeEvents, EventChannel } from '@/common/bridge'
import { EventSource } from '../events'
import { CONTENT_RENDERED, removeStorageKeys, reportHidden } from '../page-expressions'
import type { DesktopWindow, Size, TitleBarOverlay, WindowEvents, WindowOptions } from '../shell'
import { EVENT } from './channels'
import { showTextMenu } from './text-menu'
import { createVisibility } from './visibility'
import { constructorOptions, type PageFacts } from './window-options'

const ABORTED = -3

export class ElectronWindow implements DesktopWindow {
  readonly id: number
  private readonly events = new EventSource<WindowEvents>()
  private readonly native: BrowserWindow
  private readonly page: WebContents
  private readonly visibility: ReturnType<typeof createVisibility>
  private decide: (url: string) => 'allow' | 'refuse' = () => 'refuse'
  /** Set while the page's process is being ended for it. */
  private loadAgain: (() => void) | undefined
  /** The page's process has ended, also by a clean exit or to save memory, which Electron's `isCrashed` may not count. */
  private isGone = false

  constructor(options: WindowOptions, facts: PageFacts) {
    const parent = options.modalTo instanceof ElectronWindow ? options.modalTo.native : undefined
    this.native = new BrowserWindow({ ...constructorOptions(options, facts), ...(parent && { parent, modal: true }) })
    this.page = this.native.webContents
    this.id = this.native.id
    this.visibility = createVisibility(this.native, process.platform)
    this.forwardWindowEvents()
    this.forwardPageEvents()
    if (options.unthrottled) this.reportVisibility()
  }

  on: DesktopWindow['on'] = (event, listener) => this.events.on(event, listener)
  owns = (page: WebContents): boolean => page === this.page

  load = (url: string): Promise<void> => this.native.loadURL(url)
  reload(url?: string): void {
    const loadAgain = () => (url ? void this.load(url).catch(() => undefined) : this.page.reload())
    if (this.isGone) return loadAgain()
    // A page that hangs would never give way to the next one.
    this.loadAgain = loadAgain
    this.page.forcefullyCrashRenderer()
  }
  async contentRendered(): Promise<void> {
    try {
      // The page's own `executeJavaScript` would wait for its last picture.
      await this.page.mainFrame.executeJavaScript(CONTENT_RENDERED)
    } catch {
      // A page that is gone has nothing left to render.
    }
  }
  decideNewWindows(decide: (url: string) => 'allow' | 'refuse'): void {
    this.decide = decide
  }
  send<E extends EventChannel>(channel: E, payload: BridgeEvents[E]): void {
    if (!this.page.isDestroyed()) this.page.send(EVENT, channel, payload)
  }
  async clearPageStorage(keys: readonly string[]): Promise<void> {
    await this.page.executeJavaScript(removeStorageKeys(keys))
    await this.page.session.clearStorageData({ storages: ['localstorage', 'cookies'] })
  }
  openDeveloperTools = (): void => this.page.openDevTools({ mode: 'detach' })
  resetZoom = (): void => this.page.setZoomFactor(1)
  setTitleBarOverlay = (overlay: TitleBarOverlay): void => this.native.setTitleBarOverlay(overlay)
  setMinimumSize = ({ width, height }: Size): void => this.native.setMinimumSize(width, height)

  show = (): void => this.visibility.show()
  hide = (): void => this.visibility.hide()
  focus = (): void => this.native.focus()
  minimize = (): void => this.native.minimize()
  restore = (): void => this.native.restore()
  center = (): void => this.native.center()
  isVisible = (): boolean => this.visibility.isVisible()
  isMinimized = (): boolean => this.native.isMinimized()
  isMaximized = (): boolean => this.native.isMaximized()
  isFullScreen = (): boolean => this.native.isFullScreen()
  isFocused = (): boolean => this.native.isFocused()
  /** Undefined while the window is not on the screen: a dialog over it could be as invisible. */
  dialogParent(): BrowserWindow | undefined {
    const { native } = this
    const isOnScreen = !native.isDestroyed() && native.isVisible() && !native.isMinimized()
    return isOnScreen ? native : undefined
  }

  close = (): void => this.native.close()
  destroy = (): void => this.native.destroy()
  isDestroyed = (): boolean => this.native.isDestroyed()

  private forwardWindowEvents(): void {
    const { native, events } = this
    native.on('close', (event) => events.emit('close', { cancel: () => event.preventDefault() }))
    native.on('closed', () => events.emit('closed', undefined))
    native.on('ready-to-show', () => events.emit('ready-to-show', undefined))
    native.on('maximize', () => events.emit('maximize', undefined))
    native.on('unmaximize', () => events.emit('unmaximize', undefined))
    native.on('enter-full-screen', () => events.emit('enter-full-screen', undefined))
    native.on('leave-full-screen', () => events.emit('leave-full-screen', undefined))
  }

  private forwardPageEvents(): void {
    const { page, events } = this
    page.on('did-finish-load', () => events.emit('load-finished', undefined))
    page.on('did-fail-load', (_, code, description, _url, isMainFrame) => {
      // A load that another one replaced is no failure of the page.
      if (isMainFrame && code !== ABORTED) events.emit('load-failed', { code, description })
    })
    page.on('render-process-gone', (_, { reason, exitCode }) => {
      this.isGone = true
      const { loadAgain } = this
      // Electron must not start a navigation from inside this notification.
      if (loadAgain) setImmediate(() => this.isDestroyed() || loadAgain())
      else if (reason !== 'clean-exit') events.emit('crashed', { reason: `${reason} (${exitCode})` })
      this.loadAgain = undefined
    })
    page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
      if (level !== 'error' || !message.startsWith('Uncaught')) return
      events.emit('page-error', `${message} (${sourceId}:${lineNumber})`)
    })
    page.on('did-navigate', () => {
      this.isGone = false
      events.emit('navigated', undefined)
    })
    page.on('did-navigate-in-page', (_, _url, isMainFrame) => {
      if (isMainFrame) events.emit('navigated-in-page', undefined)
    })
    this.guard(page)
  }

  /** Without background throttling a page stays "visible" in the tray, and its polls and feeds would never pause. */
  private reportVisibility(): void {
    const { native, page } = this
    const report = () => {
      if (native.isDestroyed()) return
      // A page that is gone has nothing left to pause.
      page.executeJavaScript(reportHidden(!native.isVisible() || native.isMinimized())).catch(() => undefined)
    }
    // The first load happens before the window is shown, and must not wait for that.
    native.once('show', () => {
      native.on('show', report).on('hide', report).on('focus', report)
      native.on('minimize', report).on('maximize', report).on('restore', report)
      page.on('did-finish-load', report)
    })
  }

  /** Popups follow their opener's rules for navigation and new windows, and have its menu. */
  private guard(page: WebContents): void {
    page.on('context-menu', (_, clicked) => showTextMenu(clicked))
    page.on('will-navigate', (event) =>
      this.events.emit('will-navigate', { url: event.url, cancel: () => event.preventDefault() }),
    )
    page.setWindowOpenHandler(({ url }) => ({
      action: this.decide(url) === 'allow' ? 'allow' : 'deny',
    }))
    page.on('did-create-window', (opened) => {
      this.guard(opened.webContents)
      // It shares the process of its opener, which alone could fill it again.
      opened.webContents.on('render-process-gone', () => setImmediate(() => opened.isDestroyed() || opened.destroy()))
    })
  }
}
