/*
 * Checks for the backend and, when it is missing, installs it while the download window shows the
 * progress. Both entry points go through install, which keeps a single running installation and
 * turns its outcome into a message for the page and a boolean. A retry from the page continues
 * into the startup flow by itself.
 */
import type { ProgressReport } from '@/common/bridge'
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import type { RunStartupFlow } from './startup-flow'

/**
 * Leaves the success message on the page for a moment before the client starts.
 */
const START_AFTER_RETRY_MS = 1500

export interface FirstInstall {
  /**
   * True when the backend is installed. Otherwise it is installed now, in the download window, and the start continues
   * from that page.
   */
  ensureBackendInstalled(): Promise<boolean>
  /** Installs again after a failure, then starts the client. */
  retryDownload(): Promise<void>
}

export function createFirstInstall(
  host: Host,
  backendPackage: BackendPackage,
  backend: Pick<BackendSupervisor, 'stopBackendService'>,
  showDownloadWindow: (retry: () => unknown) => Promise<boolean>,
  runStartupFlow: RunStartupFlow,
): FirstInstall {
  const { state, clock } = host
  let installing: Promise<boolean> | undefined

  function install(window: DesktopWindow): Promise<boolean> {
    const send: DesktopWindow['send'] = (channel, payload) => {
      // The user may close the window during the install; the messages are then dropped and the
      // install goes on.
      if (!window.isDestroyed()) window.send(channel, payload)
    }
    const report = (progress: ProgressReport) => send('download-progress', progress)
    // A call during an install joins it, and the progress keeps going to the window of the first
    // call. Failure resolves to false instead of rejecting, and the field is cleared afterwards so
    // that a retry installs anew.
    installing ??= backendPackage
      .installBackend(report, backend.stopBackendService)
      .then(
        () => {
          send('download-done', { success: true })
          return true
        },
        (error: Error) => {
          host.logStartup('[后端下载] 失败', error)
          send('download-done', { success: false, error: error.message })
          return false
        },
      )
      .finally(() => (installing = undefined))
    return installing
  }

  async function ensureBackendInstalled(): Promise<boolean> {
    if (state.devMode) {
      console.log('[后端检查] 开发模式，跳过后端安装检查')
      return true
    }
    if (backendPackage.isBackendInstalled()) {
      console.log('[后端检查] velko_trading 已存在，跳过下载')
      return true
    }
    console.log('[后端检查] 首次安装，启动后端下载...')
    const shown = await showDownloadWindow(async () => {
      if (await ensureBackendInstalled()) await runStartupFlow()
    })
    // The window may have closed, or a quit begun, while it was being shown.
    if (shown && !state.isQuitting && state.downloadWindow) await install(state.downloadWindow)
    return false
  }

  return {
    ensureBackendInstalled,
    async retryDownload() {
      // A failed retry stops here; the page has already received the error and can ask again.
      if (!state.downloadWindow || !(await install(state.downloadWindow))) return
      await clock.sleep(START_AFTER_RETRY_MS)
      await runStartupFlow()
    },
  }
}
