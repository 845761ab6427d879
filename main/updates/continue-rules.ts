/*
 * Decides whether the user may get past an offered update, both at the start and in the update
 * window of the running client. The start waits for a backend update to settle, while the running
 * client tries to cancel what is under way. Both then refuse after an unfinished backend update,
 * bring the backend back and look once more for a running update, because one may have begun
 * during the waits.
 */
import type { ContinueResult } from '@/common/bridge'
import type { VersionRecord } from '@/common/updates'
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import type { createBackendUpdate } from './backend-update'
import type { BackendPause } from './client/backend-pause'
import type { ClientUpdate } from './client/client-update'
import type { VersionOffer } from './contract'
import { planFor } from './version-check'

const READY_LIMIT_MS = 30_000
const UPDATING = '更新正在进行，请等待完成。'
const UNFINISHED = '本地服务更新尚未完成，请重试更新或退出客户端。'
const NOT_RESTORED = '本地服务还未恢复，请重试更新或退出客户端。'
const REQUIRED = '此版本需要更新完成后才能继续使用。'

export interface ContinueDependencies {
  backendPackage: BackendPackage
  backend: BackendSupervisor
  backendUpdate: ReturnType<typeof createBackendUpdate>
  clientUpdate: ClientUpdate
  pause: BackendPause
  closeUpdateWindow(): void
  markPrompted(): void
}

/** Whether and how the client continues past an offered update. */
export function createContinueRules(host: Host, deps: ContinueDependencies) {
  const { shell, state, logStartup } = host
  const { backendUpdate, clientUpdate, pause } = deps
  let continueJob: Promise<ContinueResult> | undefined

  const isUpdating = () => backendUpdate.isRunning() || clientUpdate.isRunning()

  // A backend updated in this session counts before the installed version. If 1.1.0 is required
  // and 1.0.0 installed, the update is due; once 1.1.0 is there, it is not. Without a plan the
  // update counts as due, so a required one is not skipped by mistake.
  function isStillDue(record: VersionRecord): boolean {
    const serverVersion = backendUpdate.updatedBackendVersion() ?? deps.backendPackage.readInstalledBackendVersion()
    return planFor(host, record, serverVersion)?.hasUpdate ?? true
  }

  async function canContinue({ data, plan }: VersionOffer): Promise<string | undefined> {
    if (clientUpdate.isRunning()) return UPDATING
    await backendUpdate.settled()
    if (backendUpdate.hasFailed()) return UNFINISHED
    if (!(await pause.restoreBackendAfterClientUpdate())) return NOT_RESTORED
    if (plan.required && isStillDue(data)) return REQUIRED
    // Only a backend replaced in this session is waited for, up to 30 seconds; development mode
    // skips the wait.
    if (backendUpdate.updatedBackendVersion() && !state.devMode) {
      if (!(await deps.backend.waitForBackendReady(READY_LIMIT_MS))) return '本地服务还未准备好，请稍后重试。'
    }
    // An update may have begun during the waits above.
    if (isUpdating()) return UPDATING
    deps.markPrompted()
    return undefined
  }

  async function proceed(): Promise<ContinueResult> {
    const refuse = (message: string) => ({ continued: false, message })
    const pending = state.pendingUpdate
    // Stands before the cancelling, so that a refused wish to leave does not abort the download of
    // a required update.
    if (pending?._updatePlan?.required && isStillDue(pending)) return refuse(isUpdating() ? UPDATING : REQUIRED)
    // Strategies trade on during a download, and must stay within reach.
    if (!backendUpdate.cancel() || !clientUpdate.cancel()) return refuse(UPDATING)
    if (backendUpdate.hasFailed()) return refuse(UNFINISHED)
    if (!(await pause.restoreBackendAfterClientUpdate())) return refuse(NOT_RESTORED)
    // Quitting may have begun during the wait. No message is given, and nothing may be relaunched
    // or closed any more.
    if (state.isQuitting) return { continued: false }
    if (isUpdating()) return refuse(UPDATING)
    if (backendUpdate.updatedBackendVersion()) {
      // The client restarts together with the new backend.
      await backendUpdate.firstStarted()
      if (state.isQuitting) return { continued: false }
      shell.app.relaunch()
      shell.app.quit()
    } else {
      deps.closeUpdateWindow()
    }
    return { continued: true }
  }

  // Calls that overlap share one run and its answer, so the cancelling and the restart happen
  // once. An error becomes a refusal with a message, and the job is cleared afterwards so that the
  // user can try again.
  function continueRunningUpdate(): Promise<ContinueResult> {
    continueJob ??= proceed()
      .catch((error) => {
        logStartup('恢复客户端失败', error)
        return { continued: false, message: '暂时无法返回客户端，请重试更新或退出客户端。' }
      })
      .finally(() => (continueJob = undefined))
    return continueJob
  }

  return {
    canContinue,
    continueRunningUpdate,
    isUpdating,
    // Lets other updates be refused while the client is on its way back.
    isResuming: () => continueJob !== undefined || pause.isRestoring(),
  }
}
