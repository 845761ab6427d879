import type { ContinueResult } from '@/common/bridge'
import type { VersionRecord } from '@/common/updates'
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import type { createBackendUpdate } from './backend-update'
import type { VersionOffer } from './contract'
import { planFor } from './version-check'

const READY_LIMIT_MS = 30_000
const UPDATING = '更新正在进行，请等待完成。'
const UNFINISHED = '本地服务更新尚未完成，请重试更新或退出客户端。'
const REQUIRED = '此版本需要更新完成后才能继续使用。'

export interface ContinueDependencies {
  backendPackage: BackendPackage
  backend: BackendSupervisor
  backendUpdate: ReturnType<typeof createBackendUpdate>
  closeUpdateWindow(): void
  markPrompted(): void
}

/** Whether and how the client continues past an offered update. */
export function createContinueRules(host: Host, deps: ContinueDependencies) {
  const { shell, state, logStartup } = host
  const { backendUpdate } = deps
  let continuing: Promise<ContinueResult> | undefined

  function isStillDue(record: VersionRecord): boolean {
    const serverVersion = backendUpdate.updatedVersion() ?? deps.backendPackage.readInstalledBackendVersion()
    return planFor(host, record, serverVersion)?.hasUpdate ?? true
  }

  async function canContinue({ data, plan }: VersionOffer): Promise<string | undefined> {
    await backendUpdate.settled()
    if (backendUpdate.hasFailed()) return UNFINISHED
    if (plan.required && isStillDue(data)) return REQUIRED
    if (backendUpdate.updatedVersion() && !state.devMode) {
      if (!(await deps.backend.waitForBackendReady(READY_LIMIT_MS))) return '本地服务还未准备好，请稍后重试。'
    }
    deps.markPrompted()
    return undefined
  }

  async function proceed(): Promise<ContinueResult> {
    const refuse = (message: string) => ({ continued: false, message })
    const pending = state.pendingUpdate
    if (backendUpdate.isRunning()) return refuse(UPDATING)
    if (backendUpdate.hasFailed()) return refuse(UNFINISHED)
    if (pending?._updatePlan?.required && isStillDue(pending)) return refuse(REQUIRED)
    if (state.isQuitting) return { continued: false }
    if (backendUpdate.updatedVersion()) {
      // The client restarts together with the new backend.
      shell.app.relaunch()
      shell.app.quit()
    } else {
      deps.closeUpdateWindow()
    }
    return { continued: true }
  }

  function continueRunningUpdate(): Promise<ContinueResult> {
    continuing ??= proceed()
      .catch((error) => {
        logStartup('恢复客户端失败', error)
        return { continued: false, message: '暂时无法返回客户端，请重试更新或退出客户端。' }
      })
      .finally(() => (continuing = undefined))
    return continuing
  }

  return { canContinue, continueRunningUpdate, isContinuing: () => continuing !== undefined }
}
