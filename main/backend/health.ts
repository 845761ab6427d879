/*
 * Answers two separate questions: whether the local backend reports itself healthy over HTTP, and
 * whether a port accepts a TCP connection at all.
 */
import { connect } from 'node:net'
import { BACKEND_HEALTH_PATH } from '@/common/ports'
import type { Host } from '../host'
import { getFromBackend } from './request'

export type HealthProbe = (timeoutMs?: number, signal?: AbortSignal) => Promise<boolean>

const SINGLE_PROBE_MS = 2000
const PORT_TEST_MS = 800

export function createHealthProbe(host: Host): HealthProbe {
  // No answer gives undefined, which is not 0 and so counts as unhealthy.
  return async (timeoutMs = SINGLE_PROBE_MS, signal) =>
    (await getFromBackend(host, BACKEND_HEALTH_PATH, timeoutMs, signal))?.code === 0
}

/** Whether any program listens on the backend's port. */
export function isPortTaken({ clock }: Host, port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host: '127.0.0.1', port })
    // The first of connection, error and timeout decides; a port that stays silent counts as free.
    const settle = (taken: boolean) => {
      stopTimer()
      socket.destroy()
      resolve(taken)
    }
    const stopTimer = clock.after(PORT_TEST_MS, () => settle(false))
    socket.once('connect', () => settle(true))
    socket.once('error', () => settle(false))
  })
}
