import { computeUpdatePlan, type UpdatePlan, type VersionRecord, type VersionUpdateState } from '@/common/updates'
import { portOpens } from '../backend/port-access'
import { getFromBackend } from '../backend/request'
import type { Host } from '../host'
import type { VersionOffer } from './contract'

const RECORD_LIMIT_MS = 5000
/** Backends are released under these versions only; any other marker counts as no backend. */
const RELEASED_BACKEND = /^\d+\.\d+\.\d+(?:[-+][0-9A-Za-z.-]+)?$/

/** The release record of the local backend; null when it returns none. */
export async function fetchLocalVersionRecord(
  host: Host,
  signal?: AbortSignal,
  timeoutMs = RECORD_LIMIT_MS,
): Promise<VersionRecord | null> {
  // Another user's program would offer a "release" of its own.
  if (!(await portOpens(host, timeoutMs))) return null
  const envelope = await getFromBackend(host, '/api/v1/version/latest', timeoutMs, signal)
  const usable = envelope && [0, 200, '0', '200'].includes(envelope.code)
  const data = usable ? envelope.data : null
  return typeof data === 'object' && data !== null && !Array.isArray(data) ? (data as VersionRecord) : null
}

export function planFor(host: Host, record: VersionRecord, serverVersion: string | undefined): UpdatePlan | null {
  const { shell, buildInfo } = host
  return computeUpdatePlan(record, {
    clientVersion: shell.app.version,
    clientBuildId: buildInfo.buildId,
    serverVersion,
  })
}

/** Compares what runs with the newest release, and notifies every window when that changes. */
export function createVersionCheck(host: Host, readInstalledBackendVersion: () => string | undefined) {
  let state: VersionUpdateState = { hasUpdate: false, data: null }

  async function checkVersion(signal?: AbortSignal): Promise<VersionOffer | null> {
    const record = await fetchLocalVersionRecord(host, signal)
    if (signal?.aborted) return null
    if (!record) {
      console.log('[版本检查] 后端未就绪或接口无响应，跳过')
      return null
    }
    const installed = readInstalledBackendVersion()
    const plan = planFor(host, record, installed && RELEASED_BACKEND.test(installed) ? installed : undefined)
    if (!plan) {
      host.logStartup('版本发布信息不完整，本次无法判断更新')
      return null
    }
    const { hasUpdate } = plan
    const data = { ...record, _updatePlan: plan }
    const changed = hasUpdate !== state.hasUpdate
    state = { hasUpdate, data: hasUpdate ? data : null }
    if (changed || hasUpdate) for (const window of host.shell.windows()) window.send('version-update-state', state)
    return { hasUpdate, data, plan }
  }

  return { checkVersion, versionUpdateState: () => state }
}
