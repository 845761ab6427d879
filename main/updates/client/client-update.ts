/*
 * Takes one client update at a time from a page's request to the quit of the client. The attempt
 * holds the shared state: `begin` opens it, and handles from `current` stop having any effect once
 * it is abandoned. On macOS `updateMacApp` does the work and calls back just before the swap to
 * have the backend stopped; other platforms go to `checkWindowsFeed`.
 */
import type { ProgressReport } from '@/common/bridge'
import type { VersionRecord } from '@/common/updates'
import type { Host } from '../../host'
import { fetchLocalVersionRecord } from '../version-check'
import { createUpdateAttempt } from './attempt'
import type { BackendPause } from './backend-pause'
import { updateMacApp } from './mac-update'
import { createWindowsUpdate } from './windows-update'

export interface ClientUpdateDependencies {
  pause: BackendPause
  /** Why no update may begin now. */
  refusal(): string | undefined
  /** The release that the user is looking at. */
  offeredRecord(): VersionRecord | undefined
}

export type ClientUpdate = ReturnType<typeof createClientUpdate>

/** Replaces the client program itself. A successful update ends with the client quitting. */
export function createClientUpdate(host: Host, { pause, refusal, offeredRecord }: ClientUpdateDependencies) {
  const { shell, state } = host
  const attempt = createUpdateAttempt(host, pause)
  /** The last update on macOS; after a cancellation it may still be unpacking. */
  let macUpdate = Promise.resolve()
  const checkWindowsFeed = createWindowsUpdate(host, attempt, pause)

  async function download(packageUrl?: unknown): Promise<void> {
    if (attempt.isRunning()) return
    const reason = refusal()
    if (reason) throw new Error(reason)
    if (state.devMode) return attempt.report({ phase: 'error', percent: 0, message: '开发环境，跳过客户端自动更新' })

    attempt.begin()
    const { fail } = attempt.current()
    if (shell.platform === 'darwin') {
      // Queued behind the previous macOS run, because both would use the same zip and staging
      // folder. `catch(fail)` keeps the chain resolved, so a failure does not block the next
      // update, and the caller learns of it only through the reported progress.
      macUpdate = macUpdate.then(() => updateOnMac(packageUrl)).catch(fail)
      return macUpdate
    }
    await checkWindowsFeed(offeredRecord()).catch((error) => {
      fail(error)
      throw error
    })
  }

  async function updateOnMac(requestedUrl: unknown): Promise<void> {
    const record = (requestedUrl ? offeredRecord() : undefined) ?? (await fetchLocalVersionRecord(host))
    const url = record?.client_download_url?.darwin
    if (!url) return attempt.abandon('未获取到 Mac 客户端下载地址，请联系管理员')
    // A page names the package, but only the announced one is ever installed.
    if (requestedUrl && requestedUrl !== url) throw new Error('更新信息已发生变化，请退出后重新检查。')

    const { isActive, signal, afterInstallDelay } = attempt.current()
    const report = (progress: ProgressReport) => isActive() && attempt.report(progress)
    // Keeps the path up to the last `.app/`, so `/Applications/Corvane.app/Contents/MacOS/Corvane`
    // gives `/Applications/Corvane.app`.
    const bundle = /^(.*\.app)\//.exec(shell.app.executablePath)?.[1] ?? '/Applications/Corvane.app'
    await updateMacApp(host, report, url, bundle, { signal, beforeSwap: () => stopBackendBeforeSwap(signal) })
    attempt.beginInstalling()
    afterInstallDelay(() => {
      state.isQuitting = true
      shell.app.quit()
    })
  }

  async function stopBackendBeforeSwap(cancellation: AbortSignal): Promise<void> {
    // A cancelled update ends here with the backend still running. After `commit` a cancel is
    // refused, so none can slip in while the backend is being stopped.
    cancellation.throwIfAborted()
    attempt.commit()
    if (!state.isQuitting) await pause.stopBackend()
    // The quit may have begun during the wait. Throwing keeps `updateMacApp` from starting the
    // script and makes it remove the staged bundle.
    if (state.isQuitting) throw new Error('客户端正在退出')
  }

  return { download, cancel: attempt.cancel, isRunning: attempt.isRunning, settled: attempt.settled }
}
