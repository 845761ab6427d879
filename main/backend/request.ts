import type { ApiEnvelope } from '@/common/envelope'
import type { Host } from '../host'

/**
 * The local backend's response; undefined when it is invalid or late. Never rejects. The request carries no login, so it is
 * only for what the backend tells anyone.
 */
export async function getFromBackend(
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
    const envelope = (await response.json()) as ApiEnvelope | null
    return response.ok && envelope ? envelope : undefined
  } catch {
    // A backend that has not started yet is the usual case, not an error.
    return undefined
  } finally {
    stopTimer()
  }
}
