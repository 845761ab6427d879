import type { IncomingHttpHeaders } from 'node:http'
import type { Readable } from 'node:stream'
import type { BridgeEvents, EventChannel, SystemPlatform } from '@/common/bridge'
import type { InstallerFeed } from './installer-feed'

/**
 * The one interface between the client and the operating system's windows. Adapters are thin: every decision lives in
 * the code that calls them.
 */
export interface DesktopShell {
  readonly platform: SystemPlatform
  readonly app: DesktopApp
  readonly protectedStorage: ProtectedStorage

  createWindow(options: WindowOptions): DesktopWindow
  /** All windows that are not destroyed. */
  windows(): DesktopWindow[]
  focusedWindow(): DesktopWindow | undefined
  removeApplicationMenu(): void
  createTray(options: TrayOptions): DesktopTray

  /** Does nothing where the system has no notifications. The click works as long as the notification is shown. */
  showNotification(title: string, body: string, onClick?: () => void): void
  /**
   * Resolves when the user has closed the box. The system's dialogs stay in front of the window that they are about;
   * where that is hidden or gone, they appear alone. Also works before `whenReady`.
   */
  showErrorBox(title: string, message: string, about?: DesktopWindow): Promise<void>
  /** An error box with several buttons; resolves with the label of the chosen one, undefined when it was closed. */
  showChoiceBox(options: ChoiceBoxOptions): Promise<string | undefined>
  chooseFolder(options: { title: string; defaultPath?: string; about?: DesktopWindow }): Promise<string | undefined>

  /** Opens a URL with the system's program for its scheme. Callers have checked the scheme. */
  openUrl(url: string): Promise<void>
  /** Rejects when no program opens the file. */
  openFile(path: string): Promise<void>
  showInFolder(path: string): void
  moveToTrash(path: string): Promise<void>

  /**
   * Called for each download that a page starts; true takes it over. For any other the system asks the user where to save
   * it. Exists only where it does.
   */
  handleDownloads?(handler: (download: PageDownload) => boolean): void

  /** Asked before each request of a page to a configured service; false cancels it. Exists only where that is possible. */
  limitRequests?(mayRequest: (url: string) => boolean): void

  /** Exists only where windows are on the system's own displays. */
  readonly displays?: Displays

  /** Exists only where the client can update itself with an installer. Follows only URLs that `isSafeUrl` accepts. */
  openInstallerFeed?(url: string, isSafeUrl: (url: string) => boolean): Promise<InstallerFeed>

  /**
   * A GET request over the system's proxy that trusts the system's certificates. It follows no redirect and has no time
   * limit. The signal ends it at any moment; whoever leaves a body unread must use that.
   */
  httpGet(url: string, headers: Record<string, string>, signal: AbortSignal): Promise<HttpResponse>

  /** Calls of `desktopApi`. A rejection's message reaches the page. */
  handleCalls(handler: (caller: BridgeCaller, channel: string, args: unknown[]) => Promise<unknown>): void
}

export interface PageDownload {
  /** Undefined for a window that a page has opened. */
  readonly window?: DesktopWindow
  readonly url: string
  readonly name: string
  /** Reads the content in the page: nobody else can read a "blob:" URL. */
  read(): Promise<unknown>
}

export interface ChoiceBoxOptions {
  title: string
  message: string
  buttons: readonly string[]
  about?: DesktopWindow
  /** Closes the box once its question has settled itself. */
  signal?: AbortSignal
}

export interface HttpResponse {
  status: number
  headers: IncomingHttpHeaders
  body: Readable
}

export interface DesktopApp {
  /** The arguments given by the user, without the runtime and the entry file. */
  readonly args: readonly string[]
  readonly packaged: boolean
  readonly version: string
  /** The processor that the client was built for, as "x64" or "arm64". */
  readonly architecture: string
  readonly executablePath: string
  /** The client's own resources: icons, backend scripts, launcher. */
  readonly resourcesPath: string
  /** URL of the built entry page, without a fragment. */
  readonly pagesUrl: string
  readonly componentVersions: { shell: string; engine: string; runtime: string }
  path(name: 'userData' | 'appData' | 'temp' | 'home' | 'downloads' | 'desktop' | 'documents'): string
  setEngineSwitch(name: string, value: string): void

  /**
   * False when another instance holds the lock; that instance gets "second-instance". Rejects with the system's error
   * when nobody can have the lock, as in a user folder that cannot be written.
   */
  requestSingleInstanceLock(): Promise<boolean>
  whenReady(): Promise<void>
  on<E extends keyof AppEvents>(event: E, listener: (payload: AppEvents[E]) => void): () => void

  /** Asks to quit: "before-quit" is sent and may cancel. */
  quit(): void
  /** Ends the process at once, without "before-quit". */
  exit(code: number): void
  /** Starts the client again once this process has ended. */
  relaunch(): void
}

interface Cancellable {
  cancel(): void
}

export interface AppEvents {
  'second-instance': undefined
  activate: undefined
  'all-windows-closed': undefined
  'before-quit': Cancellable
}

export interface ProtectedStorage {
  /** False where the system would only hide a secret behind a key that everyone knows. */
  available(): boolean
  encrypt(text: string): Buffer
  decrypt(bytes: Buffer): string
}

export interface Size {
  width: number
  height: number
}

/** Sizes of what the system's own bars leave free, in the pixels of a page. */
export interface Displays {
  main(): Size
  all(): Size[]
  /** Returns a function that ends the subscription. */
  onChange(listener: () => void): () => void
}

export interface TitleBarOverlay {
  color: string
  symbolColor: string
  height: number
}

export interface WindowOptions extends Size {
  title?: string
  icon?: string
  minimum?: Size
  resizable?: boolean
  centered?: boolean
  backgroundColor?: string
  /**
   * "frameless": nothing of the system's frame. "overlay": the system's window buttons over the page's own header
   * (macOS: at `buttonsAt`). "inset": macOS window buttons inside a hidden title bar.
   */
  frame: 'frameless' | 'overlay' | 'inset'
  overlay?: TitleBarOverlay
  buttonsAt?: { x: number; y: number }
  vibrancy?: boolean
  /** Whether the page gets `desktopApi`. Pages are always isolated and sandboxed. */
  bridge: boolean
  fixedZoom?: boolean
  /** The page's timers keep their pace while the window is hidden. */
  unthrottled?: boolean
  alwaysOnTop?: boolean
  /** Opens as a modal child of this window. */
  modalTo?: DesktopWindow
}

export interface WindowEvents {
  /** The user or the client asks to close the window; cancelling keeps it. */
  close: Cancellable
  closed: undefined
  'ready-to-show': undefined
  'load-finished': undefined
  'load-failed': { code: number; description: string }
  /** The page's process has died; the window stays blank until `reload`. */
  crashed: { reason: string }
  /** An uncaught error or unhandled rejection of the page, as text. */
  'page-error': string
  /** The page is about to navigate its top frame to another document. Not sent for `load`. */
  'will-navigate': Cancellable & { url: string }
  /** The top frame shows another document. */
  navigated: undefined
  /** The top frame moved within its document. */
  'navigated-in-page': undefined
  maximize: undefined
  unmaximize: undefined
  'enter-full-screen': undefined
  'leave-full-screen': undefined
}

/** A window is created hidden. */
export interface DesktopWindow {
  readonly id: number
  on<E extends keyof WindowEvents>(event: E, listener: (payload: WindowEvents[E]) => void): () => void

  /** Resolves when the document has loaded, rejects with the reason when it has not. */
  load(url: string): Promise<void>
  /** Loads the current URL, or another one, in a new process: also after a crash or while the page hangs. */
  reload(url?: string): void
  /** Resolves once the loaded document shows text; never rejects. Lazy routes render well after the load event. */
  contentRendered(): Promise<void>
  /** Decides what happens when the page asks for a new window; without a decision it is refused. */
  decideNewWindows(decide: (url: string) => 'allow' | 'refuse'): void
  send<E extends EventChannel>(channel: E, payload: BridgeEvents[E]): void
  /** Removes these keys of the page's local storage, then its stored local storage and cookies. */
  clearPageStorage(keys: readonly string[]): Promise<void>
  openDeveloperTools(): void
  resetZoom(): void
  setTitleBarOverlay(overlay: TitleBarOverlay): void
  setMinimumSize(size: Size): void

  show(): void
  hide(): void
  focus(): void
  minimize(): void
  restore(): void
  center(): void
  isVisible(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isFullScreen(): boolean

  /** Asks the window to close ("close" may cancel). */
  close(): void
  /** Removes the window without asking. */
  destroy(): void
  isDestroyed(): boolean
}

export interface TrayOptions {
  icon: string
  iconSize?: number
  tooltip: string
  menu: readonly (TrayEntry | 'separator')[]
  onClick(): void
}

interface TrayEntry {
  label: string
  onClick(): void
}

export interface DesktopTray {
  destroy(): void
}

/** Where a bridge call comes from. */
export interface BridgeCaller {
  /** Undefined when the window is gone. */
  window: DesktopWindow | undefined
  isTopFrame: boolean
  frameUrl: string
}
