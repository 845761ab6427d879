import type { ProgressReport } from '@/common/bridge'

/** How a wait for the local backend ended. */
export type WaitOutcome = 'ready' | 'restart' | 'exited' | 'timeout' | 'aborted'
/** "start": first start. "wait": keep waiting, restart only a stopped backend. "restart": stop and start. */
export type StartMode = 'start' | 'wait' | 'restart'

/** The installed package of the local backend. */
export interface BackendPackage {
  getBackendRoot(): string
  executablePath(): string
  isBackendInstalled(): boolean
  /** None while an install is unfinished or its marker is invalid. */
  readInstalledBackendVersion(): string | undefined
  backendPackageUrl(): string
  /** First install; rejects with the sentence to show. A call while one runs joins it and gets its further reports. */
  installBackend(report: (progress: ProgressReport) => void, address?: string): Promise<void>
  /** The caller has stopped the backend and starts it afterwards. */
  updateBackendPackage(report: (progress: ProgressReport) => void, address: string, version: string): Promise<void>
}

/** Starting, stopping and waiting for the local backend. */
export interface BackendSupervisor {
  startBackendService(): void
  stopBackendService(): Promise<void>
  probeBackendHealth(timeoutMs?: number, signal?: AbortSignal): Promise<boolean>
  waitForBackendReady(limitMs?: number, stepMs?: number, signal?: AbortSignal): Promise<boolean>
  /** The start wait with the platform's limits, reminders and restart offer. */
  waitForBackendStartup(): Promise<WaitOutcome>
  /** macOS: keeps waiting after the application opened; then `onReady` runs (the missed version check). */
  waitForBackendInBackground(onReady: (signal: AbortSignal) => Promise<unknown>): void
  prepareBackendRestart(mode: StartMode): Promise<boolean>
  restartBackendOnRequest(): Promise<void>
  isBackendPortTaken(timeoutMs?: number): Promise<boolean>
}

/** What the supervisor needs of the splash. */
export interface WaitingScreen {
  /** The waiting time and whether a restart may be offered; the screen builds the reminder and shows a new one once. */
  showWaiting(elapsedMs: number, allowRestart: boolean): boolean
  /** Back to the plain loading page. */
  showLoading(): Promise<void>
  /** The restart link calls this while a wait runs. */
  setRestartHandler(handler: (() => void) | undefined): void
}
