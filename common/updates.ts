import { normalizeReleaseDate } from './release-dates'
import { compareSemver, parseSemver, type SemverValue } from './semver'

/** The release record that the local backend returns, field names as it sends them. */
export interface VersionRecord {
  update_type: 'client_only' | 'server_only' | 'both'
  force_update: boolean | number
  latest_client_version: string
  latest_server_version: string
  min_supported_client_version?: string | null
  min_supported_server_version?: string | null
  release_date?: string | null
  release_notes: string[]
  client_download_url: Record<string, string>
  server_download_url: Record<string, string>
}

/** Which parts a release updates, and whether the user may continue without it. */
export interface UpdatePlan {
  client: boolean
  server: boolean
  required: boolean
  hasUpdate: boolean
}

/** A release record that the main process keeps for a page, with its flags. */
export interface OfferedVersion extends VersionRecord {
  _updatePlan?: UpdatePlan
  _fromStartup?: boolean
  _fromMain?: boolean
}

export interface VersionUpdateState {
  hasUpdate: boolean
  data: OfferedVersion | null
}

export interface RunningVersions {
  clientVersion: string
  /** Time of the client's build, "YYYY-MM-DD HH:MM:SS". */
  clientBuildId: string
  /** Undefined when no backend is installed. */
  serverVersion: string | null | undefined
}

/** The key of a platform's package in a release record. */
export function packageKey(platform: string): 'win' | 'darwin' | 'linux' {
  if (platform === 'win32') return 'win'
  return platform === 'darwin' ? 'darwin' : 'linux'
}

/**
 * Null when the record or the running versions allow no decision. A client is offered an update when the release is
 * dated after its build, a backend when its version is older than the released one.
 */
export function computeUpdatePlan(record: unknown, running: RunningVersions): UpdatePlan | null {
  if (!isReadable(record)) return null
  const latestClient = parseSemver(record.latest_client_version)
  const latestServer = parseSemver(record.latest_server_version)
  const clientMinimum = readMinimum(record.min_supported_client_version)
  const serverMinimum = readMinimum(record.min_supported_server_version)
  const client = parseSemver(running.clientVersion)
  const server = parseSemver(running.serverVersion)
  if (!latestClient || !latestServer || clientMinimum === null || serverMinimum === null) return null
  if (clientMinimum && (!client || isBelow(latestClient, clientMinimum))) return null
  if (serverMinimum && isBelow(latestServer, serverMinimum)) return null

  const builtAt = normalizeReleaseDate(running.clientBuildId)
  const releasedAt = normalizeReleaseDate(record.release_date)
  if (!releasedAt && (record.release_date ?? null) !== null) return null
  const datesKnown = builtAt !== null && releasedAt !== null
  const isNewRelease = datesKnown && releasedAt > builtAt

  const clientTooOld = isBelow(client, clientMinimum) && (!datesKnown || isNewRelease)
  const serverTooOld = isBelow(server, serverMinimum)
  const plan = { client: clientTooOld, server: serverTooOld }
  if (record.update_type !== 'server_only') {
    if (!clientTooOld && !datesKnown) return null
    plan.client ||= isNewRelease
  }
  if (record.update_type !== 'client_only') plan.server ||= !server || isBelow(server, latestServer)

  const hasUpdate = plan.client || plan.server
  const forced = record.force_update === true || record.force_update === 1
  return { ...plan, hasUpdate, required: hasUpdate && (forced || clientTooOld || serverTooOld) }
}

function isReadable(record: unknown): record is VersionRecord {
  if (typeof record !== 'object' || record === null || Array.isArray(record)) return false
  const { update_type, force_update } = record as Partial<VersionRecord>
  return (
    ['client_only', 'server_only', 'both'].includes(update_type as string) &&
    [true, false, 1, 0].includes(force_update as boolean)
  )
}

/** Undefined without a minimum, null for one that cannot be read. */
function readMinimum(text: string | null | undefined): SemverValue | null | undefined {
  return (text ?? null) === null ? undefined : parseSemver(text)
}

function isBelow(version: SemverValue | null, limit: SemverValue | undefined): boolean {
  return Boolean(version && limit && compareSemver(version, limit) < 0)
}
