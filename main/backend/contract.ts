import type { ProgressReport } from '@/common/bridge'

/** How a wait for the local backend ended; "restart": the user asked for one on the splash. */
export type WaitOutcome = StartOutcome | 'restart'
/** "taken": the port belongs to another program, which may be another user's backend. */
export type StartOutcome = 'ready' | 'taken' | 'exited' | 'timeout' | 'aborted'
/** "start": first start. "wait": keep waiting, restart only a stopped backend. "restart": stop and start. */
export type StartMode = 'start' | 'wait' | 'restart'

/** The installed package of the local backend. */
export interface BackendPackage {
  getBackendRoot(): string
  executablePath(): string
  isBackendInstalled(): boolean
  /** Undefined while an install is unfinished or its marker is invalid. */
  readInstalledBackendVersion(): string | undefined
  /** Resolves when no files are being replaced. */
  replaced(): Promise<void>
  /** Installs the newest package, also over an older backend; rejects with the message to show. */
  installBackend(report: (progress: ProgressReport) => void, stopBackend: StopBackend): Promise<void>
  /** The caller starts the backend again. */
  updateBackendPackage(
    report: (progress: ProgressReport) => void,
    stopBackend: StopBackend,
    url: string,
    version: string,
    /** Ends the update, unless the backend is being stopped already. */
    signal?: AbortSignal,
  ): Promise<void>
}

/** Called when a checked package is about to replace the installed backend; a rejection leaves that as it is. */
export type StopBackend = () => Promise<void>

/** Starting, stopping and waiting for the local backend. */
export interface BackendSupervisor {
  startBackendService(): void
  /** Resolves when the client may end: a backend whose files were only half replaced would be of no use. */
  stopBackendService(): Promise<void>
  /** False also when another user's backend responds in place of this one. */
  waitForBackendReady(limitMs?: number, stepMs?: number, signal?: AbortSignal): Promise<boolean>
  /** Starts the backend as asked and waits with the platform's limit, reminders and restart offer. */
  startBackendAndWait(mode: StartMode): Promise<StartOutcome>
  /** macOS: keeps waiting after the application opened, then makes up for the missed version check. */
  waitForBackendInBackground(): void
  isBackendPortTaken(): Promise<boolean>
}

/** What the supervisor needs of the splash. */
export interface WaitingScreen {
  /** The waiting time and whether a restart may be offered; the screen builds the reminder and shows a new one once. */
  showSplashReminder(elapsedMs: number, allowRestart: boolean): boolean
  /** Back to the plain loading page. */
  showLoading(): Promise<void>
  /** The restart link calls the handler until the returned function is called. */
  offerRestart(handler: () => void): () => void
}
