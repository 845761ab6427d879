import axios from 'axios'
import type { ApiEnvelope } from '@/common/envelope'
import { httpPost } from '@/renderer/shell/http'
import { getToken } from '@/renderer/shell/auth/session'
import { settings } from '@/renderer/utils/settings'

const PERMISSION = `http://127.0.0.1:${settings.ports.backend}/api/v1/clientFeatures/cli-entry`
const ANSWER_LIMIT_MS = 8000

/** Whether the user may trade an account through the CLI; "unavailable" when no decision could be read. */
export type CliEntryStatus = 'allowed' | 'denied' | 'unavailable'

interface Permission {
  cliEntryVisible?: unknown
  cliEntryStatus?: unknown
}

/** Asks once. Not through the shared client: whatever comes of it, nobody is signed out. */
export async function probeCliEntry(signal: AbortSignal): Promise<CliEntryStatus> {
  const token = getToken()
  if (!token) return 'denied'
  try {
    const request = { headers: { Authorization: token }, signal, timeout: ANSWER_LIMIT_MS }
    const { status, data: answer } = await axios.get<ApiEnvelope<Permission>>(PERMISSION, request)
    // This service's success is 200, unlike its neighbours'.
    if (getToken() !== token || status !== 200 || Number(answer.code) !== 200) return 'unavailable'
    return decisionOf(answer.data ?? {})
  } catch {
    // No decision: the gate asks again by itself.
    return 'unavailable'
  }
}

function decisionOf({ cliEntryVisible, cliEntryStatus }: Permission): CliEntryStatus {
  if (cliEntryStatus === undefined) {
    return cliEntryVisible === true ? 'allowed' : cliEntryVisible === false ? 'denied' : 'unavailable'
  }
  // A status that contradicts the flag is no decision.
  const isAllowed = cliEntryStatus === 'allowed'
  if (isAllowed !== (cliEntryVisible === true)) return 'unavailable'
  return isAllowed || cliEntryStatus === 'denied' ? cliEntryStatus : 'unavailable'
}

/** Telemetry of a copied guide: nobody waits for it or hears of its failure. */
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
