import type { BuildInfo, ClientSettings } from '@/common/settings'
import type { OfferedVersion } from '@/common/updates'
import type { DesktopShell, DesktopTray, DesktopWindow } from './desktop/shell'
import { developmentFrom } from './development'
import { createStartupLog } from './files/startup-log'

/**
 * What every part of the main process works with. Platform, clock, processes and folders come from here and are never
 * read from globals, so that tests can simulate any platform and any elapsed time.
 */
export interface Host {
  readonly shell: DesktopShell
  readonly settings: ClientSettings
  readonly buildInfo: BuildInfo
  readonly clock: Clock
  readonly processes: ProcessRunner
  readonly env: Record<string, string | undefined>
  readonly state: ClientState
  /** A line in "startup-update.log" of the per-user folder "logs", and on the console. */
  logStartup(message: string, detail?: unknown): void
}

export interface Clock {
  now(): number
  /** Ends early, without an error, when the signal aborts. */
  sleep(milliseconds: number, signal?: AbortSignal): Promise<void>
  /** Both return a function that stops the timer. */
  after(milliseconds: number, action: () => void): () => void
  every(milliseconds: number, action: () => void): () => void
}

export interface ProcessOptions {
  cwd?: string
  /** Added to the client's own environment. */
  env?: Record<string, string | undefined>
  /** Keeps running after the client exits. */
  detached?: boolean
  /** For a program with windows of its own: Windows would start it with its first window hidden. */
  visible?: boolean
  /** Windows: passes the arguments without quoting. NSIS ignores a quoted "/D=" and installs into its default folder. */
  verbatimArguments?: boolean
  collectOutput?: boolean
  /** Output and errors are appended to this file. */
  outputFile?: string
  /** The process is ended after this time. */
  timeoutMs?: number
  maxOutputBytes?: number
}

export interface ProcessEnd {
  code: number | null
  signal: string | null
  /** What the program printed; after a failure with its error output. */
  output: string
}

export interface RunningProcess {
  readonly pid: number | undefined
  /** Rejects when the program could not be started. */
  readonly ended: Promise<ProcessEnd>
}

export interface ProcessRunner {
  /** Starts a program without a shell; `pid` is undefined when it could not be started. */
  start(command: string, args: readonly string[], options?: ProcessOptions): RunningProcess
  /** Also of another user's process. */
  isRunning(id: string): boolean
}

type WindowSlot =
  | 'splashWindow'
  | 'loginWindow'
  | 'mainWindow'
  | 'downloadWindow'
  | 'updateWindow'
  | 'uninstallConfirmWindow'
  | 'uninstallProgressWindow'

/** Process-wide state, in memory only. */
export interface ClientState extends Partial<Record<WindowSlot, DesktopWindow>> {
  /** Set by the first quit request, never cleared. Every flow checks it after each await and returns quietly. */
  isQuitting: boolean
  /** An installer replaces the client, and starts the next one itself. */
  isBeingReplaced: boolean
  /** The installer of an update has kept this client and started it again, and the user does not know yet. */
  isUpdateFailed: boolean
  uninstallOnlyMode: boolean
  readonly devMode: boolean
  /** URL of the development page server. */
  readonly devServerUrl: string | undefined
  trayIcon?: DesktopTray
  /** Windows whose page is loading and that are not shown yet. */
  readonly loadingWindows: Set<DesktopWindow>
  loginWindowRoute: string
  /** The last wait for the backend ended "ready". */
  backendReady: boolean
  /**
   * The processes of this user that were last found listening on the backend's port. Undefined while it is not known whose
   * program listens there; empty where the system does not say.
   */
  backendListeners?: readonly string[]
  /** For how long nothing has listened on the backend's port. */
  secondsWithoutBackend: number
  /** The pages' commands to which the backend has not responded yet. */
  readonly commandsUnderWay: Set<Promise<unknown>>
  pendingUpdate?: OfferedVersion
  /** The main window may close without asking. */
  closingMainOnPurpose: boolean
}

/** What an adapter's entry point passes to the client. */
export type HostDependencies = Omit<Host, 'state' | 'logStartup'>

export function createHost(dependencies: HostDependencies): Host {
  const { shell, clock, env } = dependencies
  return {
    ...dependencies,
    logStartup: createStartupLog(shell.app.path('userData'), clock.now),
    state: {
      ...developmentFrom(env, shell.app.packaged),
      isQuitting: false,
      isBeingReplaced: false,
      isUpdateFailed: shell.app.args.includes('--update-failed'),
      uninstallOnlyMode: shell.app.args.includes('--uninstall'),
      loadingWindows: new Set(),
      secondsWithoutBackend: 0,
      commandsUnderWay: new Set(),
      loginWindowRoute: 'check-update',
      backendReady: false,
      closingMainOnPurpose: false,
    },
  }
}
