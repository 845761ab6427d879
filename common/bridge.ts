import type {
  LiveCliAccount,
  LiveCliPage,
  LiveCliQuery,
  LiveCliReconcileRequest,
  LiveCliReconciliationList,
} from './live-cli'
import type { OfferedVersion, VersionRecord, VersionUpdateState } from './updates'

export type SystemPlatform = 'win32' | 'darwin' | 'linux'
export type ClosePreference = 'quit' | 'minimize'

interface AppInfo {
  platform: SystemPlatform
  version: string
  /** Null when no backend is installed or an install is unfinished. */
  backendVersion: string | null
  shellVersion: string
  engineVersion: string
  runtimeVersion: string
}

interface WindowDisplayState {
  isMaximized: boolean
  isFullScreen: boolean
}

export interface ContinueResult {
  continued: boolean
  message?: string
}

export interface UpdateDialogAnswer {
  hasUpdate: boolean
  checkFailed?: true
}

/** The saved login; it opens the main window without a login page. */
export interface AuthTokenRecord {
  token: string
  userId?: string
}

/** The remembered login of the login page; the password is its MD5 hex digest. */
export interface SavedCredentials {
  countryCode: string
  phoneNumber: string
  password: string
}

export interface ProgressReport {
  phase: string
  /** 0 to 100, over the whole job. */
  percent: number
  message: string
  speed?: number
  downloaded?: number
  total?: number
  stage?: 'frontend' | 'backend'
  installDir?: string
}

/** A request that changes something in the local backend. */
export interface BackendCommand {
  method: string
  url: string
  headers: Record<string, string>
  body?: string
}

/** `lost`: nothing tells whether the backend has carried the command out. `unsent`: it has not, nobody listened. */
export type BackendReply = { status: number; headers: Record<string, string>; body: string } | 'lost' | 'unsent'

/** A message for the agent of a live strategy. */
export interface AgentMessage {
  url: string
  headers: Record<string, string>
  body: string
}

/** What has arrived of an agent's reply since the last read; `content` is empty at its end. The words as above. */
export type AgentReplyPart = { status: number; content: Uint8Array } | 'lost' | 'unsent'

export type DownloadDone = { success: true } | { success: false; error: string }
export interface SavedFile {
  filePath: string
}

/** Every invoke channel of the client's pages, with its arguments and its result. */
export interface BridgeChannels {
  'get-app-info': () => AppInfo
  'open-external-url': (url: string) => void
  'show-notification': (title: string, body: string) => void
  'exit-app': () => void
  'relaunch-app': () => void
  'close-window': () => ContinueResult | void
  'close-main-window': () => void
  'minimize-window': () => void
  'get-window-display-state': () => WindowDisplayState
  'window-close-action': (action: string) => void
  'update-dialog-state': (open: boolean, id?: string) => void
  'set-title-bar-theme': (theme: string) => void

  'launch-app': () => void
  'retry-download': () => void
  'login-success': () => void
  logout: () => void
  'set-login-window-mode': (route: string) => void
  'continue-startup-update': () => ContinueResult

  'get-pending-update': () => OfferedVersion | null
  'get-version-update-state': () => VersionUpdateState
  'open-update-dialog': () => UpdateDialogAnswer
  'show-update-from-main': (record: VersionRecord) => void
  'continue-running-update': () => ContinueResult
  'update-backend': (url: string, version: string) => void
  'download-client-update': (packageUrl?: string) => void

  'risk-disclosure:get': () => unknown
  'risk-disclosure:set': (value: unknown) => void
  'credentials:get': () => SavedCredentials | null
  'credentials:set': (record: SavedCredentials) => void
  'credentials:clear': () => void
  'auth-token:get': () => AuthTokenRecord | null
  'auth-token:set': (record: AuthTokenRecord) => void
  'auth-token:clear': () => void
  'close-pref:get': () => ClosePreference | null
  'close-pref:set': (action: string) => void
  'close-pref:clear': () => void

  'send-backend-command': (command: BackendCommand) => BackendReply

  /** Gives the number by which the reply is read and stopped. */
  'send-agent-message': (message: AgentMessage) => number
  'read-agent-reply': (id: number) => AgentReplyPart
  'stop-agent-reply': (id: number) => void

  'save-report-file': (name: string, content: Uint8Array) => SavedFile
  'save-yune-download': (name: string, content: Uint8Array) => SavedFile

  'live-cli:guide': () => string
  'live-cli:read': (query: LiveCliQuery) => LiveCliPage
  'live-cli:reconcile': (request: LiveCliReconcileRequest) => LiveCliReconciliationList | { account: LiveCliAccount }

  'start-uninstall': () => void
  'confirm-uninstall': () => void
  'cancel-uninstall': () => void
}

/** Every event channel from the main process to the pages, with its payload. */
export interface BridgeEvents {
  'window-display-state-change': WindowDisplayState
  /** Right before: a page can't tell whether its window was hidden. */
  'window-shown': undefined
  'cleanup-before-close': undefined
  'request-close-action': undefined
  'download-progress': ProgressReport
  'download-done': DownloadDone
  'update-backend-progress': ProgressReport
  'client-update-progress': ProgressReport
  'version-update-state': VersionUpdateState
  /** Whether the local backend has ended for good. */
  'backend-gone': boolean
  'uninstall-progress': ProgressReport
  /** The setup program only. */
  'install-progress': ProgressReport
}

export type InvokeChannel = keyof BridgeChannels
export type EventChannel = keyof BridgeEvents
type Call<C extends InvokeChannel> = (...args: Parameters<BridgeChannels[C]>) => Promise<ReturnType<BridgeChannels[C]>>
type Subscribe<E extends EventChannel> = (listener: (payload: BridgeEvents[E]) => void) => () => void

/** The object `desktopApi` of every page window: the page's only way to the main process. */
export interface DesktopApi {
  readonly platform: SystemPlatform
  readonly isDev: boolean

  getAppInfo: Call<'get-app-info'>
  openExternalUrl: Call<'open-external-url'>
  showNotification: Call<'show-notification'>
  exitApp: Call<'exit-app'>
  relaunchApp: Call<'relaunch-app'>
  closeWindow: Call<'close-window'>
  closeMainWindow: Call<'close-main-window'>
  minimizeWindow: Call<'minimize-window'>
  getWindowDisplayState: Call<'get-window-display-state'>
  sendCloseAction: Call<'window-close-action'>
  updateDialogState(open: boolean, id?: string): void
  setTitleBarTheme(theme: string): void

  launchApp: Call<'launch-app'>
  retryDownload: Call<'retry-download'>
  loginSuccess: Call<'login-success'>
  logout: Call<'logout'>
  setLoginWindowMode: Call<'set-login-window-mode'>
  continueStartupUpdate: Call<'continue-startup-update'>

  getPendingUpdate: Call<'get-pending-update'>
  getVersionUpdateState: Call<'get-version-update-state'>
  openUpdateDialog: Call<'open-update-dialog'>
  showUpdateFromMain: Call<'show-update-from-main'>
  continueRunningUpdate: Call<'continue-running-update'>
  updateBackend: Call<'update-backend'>
  downloadClientUpdate: Call<'download-client-update'>

  getRiskDisclosure: Call<'risk-disclosure:get'>
  setRiskDisclosure: Call<'risk-disclosure:set'>
  getSavedCredentials: Call<'credentials:get'>
  setSavedCredentials: Call<'credentials:set'>
  clearSavedCredentials: Call<'credentials:clear'>
  getAuthToken: Call<'auth-token:get'>
  setAuthToken: Call<'auth-token:set'>
  clearAuthToken: Call<'auth-token:clear'>
  getClosePref: Call<'close-pref:get'>
  setClosePref: Call<'close-pref:set'>
  clearClosePref: Call<'close-pref:clear'>

  sendBackendCommand: Call<'send-backend-command'>

  sendAgentMessage: Call<'send-agent-message'>
  readAgentReply: Call<'read-agent-reply'>
  stopAgentReply: Call<'stop-agent-reply'>

  saveReportFile: Call<'save-report-file'>
  saveYuneDownload: Call<'save-yune-download'>

  getLiveCliGuide: Call<'live-cli:guide'>
  readLiveCli: Call<'live-cli:read'>
  reconcileLiveCli: Call<'live-cli:reconcile'>

  startUninstall: Call<'start-uninstall'>
  confirmUninstall: Call<'confirm-uninstall'>
  cancelUninstall: Call<'cancel-uninstall'>

  onWindowDisplayStateChange: Subscribe<'window-display-state-change'>
  onWindowShown: Subscribe<'window-shown'>
  onBeforeWindowClose(listener: () => void): void
  removeBeforeWindowCloseListener(listener: () => void): void
  onRequestCloseAction: Subscribe<'request-close-action'>
  onDownloadProgress: Subscribe<'download-progress'>
  onDownloadDone: Subscribe<'download-done'>
  onUpdateBackendProgress: Subscribe<'update-backend-progress'>
  onClientUpdateProgress: Subscribe<'client-update-progress'>
  onVersionUpdateState: Subscribe<'version-update-state'>
  onBackendGone: Subscribe<'backend-gone'>
  onUninstallProgress: Subscribe<'uninstall-progress'>
}
