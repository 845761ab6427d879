import type { ApiEnvelope } from '@/common/envelope'
import type { Host } from '../host'

/** What the local backend answers; nothing when it does not answer properly and in time. Never rejects. */
export async function askBackend(
  { settings, clock }: Host,
  path: string,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<ApiEnvelope | undefined> {
  const timeout = new AbortController()
  const stopTimer = clock.after(timeoutMs, () => timeout.abort())
  try {
    const response = await fetch(`http://127.0.0.1:${settings.ports.backend}${path}`, {
      signal: signal ? AbortSignal.any([signal, timeout.signal]) : timeout.signal,
    })
    const answer = (await response.json()) as ApiEnvelope | null
    return response.ok && answer ? answer : undefined
  } catch {
    // A backend that is not there yet is the usual case, not a fault.
    return undefined
  } finally {
    stopTimer()
  }
}
