import { connect } from 'node:net'
import type { ApiEnvelope } from '@/common/envelope'
import { BACKEND_HEALTH_PATH } from '@/common/ports'
import type { Host } from '../host'

export type HealthProbe = (timeoutMs?: number, signal?: AbortSignal) => Promise<boolean>

const SINGLE_PROBE_MS = 2000

/** One health check; every kind of failure is a plain "no". */
export function createHealthProbe({ settings, clock }: Host): HealthProbe {
  const address = `http://127.0.0.1:${settings.ports.backend}${BACKEND_HEALTH_PATH}`
  return async (timeoutMs = SINGLE_PROBE_MS, signal) => {
    const timeout = new AbortController()
    const stopTimer = clock.after(timeoutMs, () => timeout.abort())
    try {
      const response = await fetch(address, {
        signal: signal ? AbortSignal.any([signal, timeout.signal]) : timeout.signal,
      })
      const answer = (await response.json()) as ApiEnvelope
      return response.ok && answer.code === 0
    } catch {
      return false
    } finally {
      stopTimer()
    }
  }
}

/** Whether any program listens on the backend's port. */
export function isPortTaken({ clock }: Host, port: number, timeoutMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host: '127.0.0.1', port })
    const settle = (taken: boolean) => {
      stopTimer()
      socket.destroy()
      resolve(taken)
    }
    const stopTimer = clock.after(timeoutMs, () => settle(false))
    socket.once('connect', () => settle(true))
    socket.once('error', () => settle(false))
  })
}
