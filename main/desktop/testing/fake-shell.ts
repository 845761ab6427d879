/*
 * Stands in for a real desktop in unit tests. Calls from the client are recorded in public arrays
 * and fields that a test reads, while methods such as startDownload, call and navigate let the
 * test play the page or the user. Windows share their shell: a load goes through its loadPage,
 * focus is kept there, and destroying the last window raises the shell's all-windows-closed event.
 * Requests through httpGet are the exception, as they use the real implementation.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { SystemPlatform } from '@/common/bridge'
import { httpGet } from '../chromium/http-get'
import { EventSource } from '../events'
import type {
  AppEvents,
  BridgeCaller,
  ChoiceBoxOptions,
  DesktopShell,
  DesktopWindow,
  PageDownload,
  TrayOptions,
  WindowEvents,
  WindowOptions,
} from '../shell'

const PAGES = 'file:///app/index.html'

export interface FakeShellOptions {
  platform?: SystemPlatform
  args?: string[]
  packaged?: boolean
  lockRefused?: boolean
  /**
   * Takes precedence over lockRefused: the request for the lock then rejects instead of answering
   * false.
   */
  lockError?: Error
  executablePath?: string
  protectedStorage?: boolean
}

/** A desktop in memory for unit tests: records what it is asked for and lets a test act as user and system. */
export class FakeShell implements DesktopShell {
  readonly platform: SystemPlatform
  readonly events = new EventSource<AppEvents>()
  /**
   * Destroyed windows stay in this list, which also supplies the ids; windows() leaves them out.
   */
  readonly everyWindow: FakeWindow[] = []
  readonly errorBoxes: { title: string; message: string; about?: DesktopWindow }[] = []
  /**
   * A question stays open until the test calls choose on its entry or its signal aborts. Calling
   * choose without a label answers undefined.
   */
  readonly choiceBoxes: (ChoiceBoxOptions & { choose(label?: string): void })[] = []
  readonly openedUrls: string[] = []
  readonly openedFiles: string[] = []
  readonly shownInFolder: string[] = []
  readonly trashed: string[] = []
  readonly notifications: { title: string; body: string; onClick?: () => void }[] = []
  readonly app: DesktopShell['app'] & { exitCode?: number; relaunched?: boolean }
  readonly protectedStorage: DesktopShell['protectedStorage']
  tray: TrayOptions | undefined
  focused: FakeWindow | undefined
  /** Decides how a load goes; by default every page loads at once and is ready to show. */
  loadPage: (window: FakeWindow, url: string) => Promise<void> = async (window) => window.finishLoad()
  /**
   * Until the client registers a handler, calls from pages resolve to undefined.
   */
  private callHandler: Parameters<DesktopShell['handleCalls']>[0] = async () => undefined

  constructor(options: FakeShellOptions = {}) {
    this.platform = options.platform ?? 'linux'
    const home = mkdtempSync(join(tmpdir(), 'fake-shell-'))
    // Vitest ties this cleanup to the running test, so a FakeShell has to be created inside a test
    // or a beforeEach hook.
    onTestFinished(() => rmSync(home, { recursive: true, force: true }))
    const { events } = this
    this.app = {
      args: options.args ?? [],
      packaged: options.packaged ?? false,
      version: '1.0.0',
      architecture: 'x64',
      executablePath: options.executablePath ?? '/opt/corvane/corvane',
      resourcesPath: join(home, 'resources'),
      pagesUrl: PAGES,
      componentVersions: { shell: '1', engine: '2', runtime: '3' },
      // Only joins the name to the temporary home and creates no folder.
      path: (name) => join(home, name),
      setEngineSwitch: () => undefined,
      async requestSingleInstanceLock() {
        if (options.lockError) throw options.lockError
        return !options.lockRefused
      },
      whenReady: async () => undefined,
      on: (event, listener) => events.on(event, listener),
      // Asks the before-quit listeners first and exits with 0 if none cancels. The answer is read
      // as soon as emit returns, so a listener must cancel during the event.
      quit() {
        let cancelled = false
        events.emit('before-quit', { cancel: () => (cancelled = true) })
        if (!cancelled) this.exit(0)
      },
      exit(code) {
        // The first exit code stays: after exit(1), a later quit() leaves it at 1.
        this.exitCode ??= code
      },
      relaunch() {
        this.relaunched = true
      },
    }
    this.protectedStorage = {
      available: () => options.protectedStorage ?? true,
      // Reversing the UTF-8 bytes makes stored text differ from its source in a way a test can
      // undo: 'abc' is stored as 'cba'.
      encrypt: (text) => Buffer.from(text, 'utf8').reverse(),
      // Buffer.from copies first, because reverse works in place and would otherwise change the
      // caller's bytes.
      decrypt: (bytes) => Buffer.from(bytes).reverse().toString('utf8'),
    }
  }

  createWindow(options: WindowOptions): FakeWindow {
    // Ids count from 1 and are not reused, since the list never shrinks.
    const window = new FakeWindow(this, this.everyWindow.length + 1, options)
    this.everyWindow.push(window)
    return window
  }
  windows = () => this.everyWindow.filter((window) => !window.isDestroyed())
  /** What the user sees: the routes of the visible windows, "splash" for the page without a route. */
  visible = () => this.windows().flatMap((window) => (window.isVisible() ? [window.route] : []))
  at = (route: string) => this.windows().find((window) => window.route === route)
  focusedWindow = () => this.focused
  removeApplicationMenu = () => undefined
  createTray(options: TrayOptions) {
    this.tray = options
    return { destroy: () => (this.tray = undefined) }
  }
  showNotification(title: string, body: string, onClick?: () => void) {
    this.notifications.push({ title, body, onClick })
  }
  async showErrorBox(title: string, message: string, about?: DesktopWindow) {
    this.errorBoxes.push({ title, message, about })
  }
  showChoiceBox(options: ChoiceBoxOptions) {
    return new Promise<string | undefined>((choose) => {
      this.choiceBoxes.push({ ...options, choose })
      // Whichever comes first, a choice or the abort, settles the promise; the other then has no
      // effect.
      options.signal?.addEventListener('abort', () => choose(undefined))
    })
  }
  chooseFolder = async () => undefined
  openUrl = async (url: string) => void this.openedUrls.push(url)
  openFile = async (path: string) => void this.openedFiles.push(path)
  showInFolder = (path: string) => void this.shownInFolder.push(path)
  moveToTrash = async (path: string) => void this.trashed.push(path)
  /** A page starts a download; false when the client leaves it to the system. */
  startDownload: (download: PageDownload) => boolean = () => false
  handleDownloads(handler: typeof this.startDownload) {
    this.startDownload = handler
  }
  httpGet = httpGet
  handleCalls(handler: typeof this.callHandler) {
    this.callHandler = handler
  }

  /** A call of `desktopApi` from the page of a window. */
  call(window: FakeWindow | undefined, channel: string, ...args: unknown[]): Promise<unknown> {
    // Poses as the top frame at the window's current URL. For a frame or a foreign address, a test
    // describes the caller itself through callFrom.
    return this.callFrom({ window, isTopFrame: true, frameUrl: window?.url ?? '' }, channel, ...args)
  }
  callFrom(caller: BridgeCaller, channel: string, ...args: unknown[]): Promise<unknown> {
    return this.callHandler(caller, channel, args)
  }
}

/**
 * A window without a page: it keeps the last URL, what was sent to it and a few flags, and raises
 * its events when the test or the client calls its methods.
 */
export class FakeWindow implements DesktopWindow {
  readonly events = new EventSource<WindowEvents>()
  readonly sent: { channel: string; payload: unknown }[] = []
  url = ''
  overlay: unknown
  reloads = 0
  clearedKeys: readonly string[] = []
  /**
   * New windows are refused until the client sets its own rule.
   */
  decide: (url: string) => 'allow' | 'refuse' = () => 'refuse'
  private state = { visible: false, minimized: false, destroyed: false }

  constructor(
    private readonly shell: FakeShell,
    readonly id: number,
    readonly options: WindowOptions,
  ) {}

  get route(): string {
    return this.url.startsWith('data:') ? 'splash' : (this.url.split('#/')[1] ?? '')
  }
  /** The text of a generated page. */
  get html(): string {
    // Cuts everything up to the first comma and decodes the rest, so 'data:text/html,%3Cp%3E'
    // becomes '<p>'.
    return decodeURIComponent(this.url.replace(/^data:[^,]*,/, ''))
  }
  on: DesktopWindow['on'] = (event, listener) => this.events.on(event, listener)

  load(url: string): Promise<void> {
    // Set before loadPage runs, so that a test's own loadPage can already tell windows apart by
    // route.
    this.url = url
    return this.shell.loadPage(this, url)
  }
  /**
   * Just counts and notes the address. It does not go through loadPage and raises no events; a
   * test that needs them calls finishLoad.
   */
  reload(url = this.url): void {
    this.reloads++
    this.url = url
  }
  contentRendered = async (): Promise<void> => undefined
  finishLoad(): void {
    // Under the default loadPage, which is async, this error reaches the caller of load as a
    // rejection.
    if (this.state.destroyed) throw new Error('the window is gone')
    this.events.emit('navigated', undefined)
    this.events.emit('load-finished', undefined)
    this.events.emit('ready-to-show', undefined)
  }
  /** The page follows a link; true when the client lets it. */
  navigate(url: string): boolean {
    let allowed = true
    // The verdict is read right after emit, so a cancel that comes later has no effect.
    this.events.emit('will-navigate', { url, cancel: () => (allowed = false) })
    return allowed
  }
  decideNewWindows(decide: typeof this.decide) {
    this.decide = decide
  }
  send(channel: string, payload: unknown) {
    if (this.state.destroyed) throw new Error('the window is gone')
    this.sent.push({ channel, payload })
  }
  async clearPageStorage(keys: readonly string[]) {
    this.clearedKeys = keys
  }
  openDeveloperTools = () => undefined
  resetZoom = () => undefined
  setTitleBarOverlay(overlay: unknown) {
    this.overlay = overlay
  }
  setMinimumSize = () => undefined

  show = () => (this.state.visible = true)
  hide = () => (this.state.visible = false)
  focus = () => (this.shell.focused = this)
  /**
   * Leaves visible as it is, so a minimized window still counts among the visible ones.
   */
  minimize = () => (this.state.minimized = true)
  restore = () => (this.state.minimized = false)
  center = () => undefined
  isVisible = () => this.state.visible
  isMinimized = () => this.state.minimized
  isMaximized = () => false
  isFullScreen = () => false

  /**
   * Listeners may cancel this, unlike destroy, which skips the 'close' event. Closing a window
   * that is already gone does nothing.
   */
  close(): void {
    if (this.state.destroyed) return
    let cancelled = false
    this.events.emit('close', { cancel: () => (cancelled = true) })
    if (!cancelled) this.destroy()
  }
  destroy(): void {
    if (this.state.destroyed) return
    // The state changes before the events go out, so listeners of 'closed' find the window
    // destroyed, and the count below no longer includes it.
    this.state = { ...this.state, destroyed: true, visible: false }
    if (this.shell.focused === this) this.shell.focused = undefined
    this.events.emit('closed', undefined)
    if (this.shell.windows().length === 0) this.shell.events.emit('all-windows-closed', undefined)
  }
  isDestroyed = () => this.state.destroyed
}
