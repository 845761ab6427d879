import axios from 'axios'
import type { ApiEnvelope } from '@/common/envelope'
import { httpPost } from '@/renderer/shell/http'
import { getToken } from '@/renderer/shell/auth/session'
import { settings } from '@/renderer/utils/settings'

const PERMISSION = `http://127.0.0.1:${settings.ports.backend}/api/v1/clientFeatures/cli-entry`
const PROBE_TIMEOUT_MS = 8000

/** Whether the user may trade an account through the CLI; "unavailable" when no decision could be read. */
export type CliEntryStatus = 'allowed' | 'denied' | 'unavailable'

interface Permission {
  cliEntryVisible?: unknown
  cliEntryStatus?: unknown
}

/** One probe. Bypasses the shared HTTP client, so that a 401 never signs the user out. */
export async function probeCliEntry(signal: AbortSignal): Promise<CliEntryStatus> {
  const token = getToken()
  if (!token) return 'denied'
  try {
    const request = { headers: { Authorization: token }, signal, timeout: PROBE_TIMEOUT_MS }
    const { status, data: body } = await axios.get<ApiEnvelope<Permission>>(PERMISSION, request)
    // This endpoint's success code is 200, not 0.
    if (getToken() !== token || status !== 200 || Number(body.code) !== 200) return 'unavailable'
    return decisionOf(body.data ?? {})
  } catch {
    // The gate retries by itself.
    return 'unavailable'
  }
}

function decisionOf({ cliEntryVisible, cliEntryStatus }: Permission): CliEntryStatus {
  if (cliEntryStatus === undefined) {
    if (cliEntryVisible === true) return 'allowed'
    return cliEntryVisible === false ? 'denied' : 'unavailable'
  }
  // A status that contradicts the flag is no decision.
  const isAllowed = cliEntryStatus === 'allowed'
  if (isAllowed !== (cliEntryVisible === true)) return 'unavailable'
  return isAllowed || cliEntryStatus === 'denied' ? cliEntryStatus : 'unavailable'
}

/** Fire-and-forget telemetry for a copied guide; failures are ignored. */
export function reportCliGuideCopied(realAccountId?: number): void {
  try {
    const event = {
      eventType: 'CLI_GUIDE_COPIED',
      clientEventId: crypto.randomUUID(),
      ...(Number.isSafeInteger(realAccountId) && Number(realAccountId) > 0 && { realAccountId }),
    }
    httpPost('/api/v1/clientTelemetry/cli-events', event, { skipAuthLogout: true }).catch(() => undefined)
  } catch {
    // Without a random source there is no event.
  }
}
