import type { ProgressReport, SystemPlatform } from './bridge'

/** Every channel of the setup program's pages, with its arguments and its result. */
export interface SetupChannels {
  'get-default-install-dir': () => string
  /** Null when the dialog was cancelled. */
  'select-install-dir': () => string | null
  'minimize-window': () => void
  'close-window': () => void
  'start-install': (folder: string) => void
  'launch-main-app': (folder: string) => void
  'setup-progress-ready': () => void
}

type Call<C extends keyof SetupChannels> = (
  ...args: Parameters<SetupChannels[C]>
) => Promise<ReturnType<SetupChannels[C]>>

/** The object `desktopApi` of the setup window. It has none of the client's other members. */
export interface SetupApi {
  readonly platform: SystemPlatform
  getDefaultInstallDir: Call<'get-default-install-dir'>
  selectInstallDir: Call<'select-install-dir'>
  minimizeWindow: Call<'minimize-window'>
  closeWindow: Call<'close-window'>
  startInstall: Call<'start-install'>
  launchMainApp: Call<'launch-main-app'>
  onInstallProgress(listener: (report: ProgressReport) => void): () => void
  /** The progress page is mounted and has subscribed. */
  notifyProgressReady(): void
}
