import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'

/** A planned misbehaviour: calls whose path begins with `path` are late, refused or cut off. */
export interface Fault {
  path: string
  method?: string
  /** Number of calls it lasts; without it, until the faults are replaced. */
  times?: number
  delayMs?: number
  status?: number
  headers?: Record<string, string>
  body?: unknown
  hangUp?: boolean
}

/** `POST /simulator/faults` with a list of faults replaces the present ones; an empty list heals the service. */
export function addFaults(service: FastifyInstance): void {
  let faults: Fault[] = []

  service.post('/simulator/faults', async (request) => {
    faults = (request.body as Fault[] | undefined) ?? []
    return { code: 0 }
  })

  service.addHook('onRequest', async (request, reply) => {
    if (request.method === 'OPTIONS' || request.url.startsWith('/simulator/')) return
    const fault = faults.find(
      ({ path, method }) => request.url.startsWith(path) && (!method || method === request.method),
    )
    if (!fault) return
    if (fault.times !== undefined && --fault.times <= 0) faults = faults.filter((other) => other !== fault)
    if (fault.delayMs) await sleep(fault.delayMs)
    if (fault.hangUp) {
      request.raw.socket.destroy()
      return reply.hijack()
    }
    if (fault.status === undefined && fault.body === undefined) return
    return reply
      .code(fault.status ?? 200)
      .headers(fault.headers ?? {})
      .send(fault.body ?? { code: fault.status, message: '模拟的服务故障' })
  })
}
