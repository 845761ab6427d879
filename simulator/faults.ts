import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { CORRUPTIONS, type Corruption } from './corruptions'

/** An injected fault: requests whose path begins with `path` are delayed, rejected or disconnected. */
export interface Fault {
  path: string
  method?: string
  /** How many requests it affects; by default all, until the faults are replaced. */
  times?: number
  delayMs?: number
  status?: number
  headers?: Record<string, string>
  body?: unknown
  hangUp?: boolean
  /** The service handles the request first: only the response is affected. */
  afterwards?: boolean
  /** With `afterwards`: spoils the real JSON response. */
  corrupt?: Corruption
}

/** `POST /simulator/faults` with a list of faults replaces the current ones; an empty list clears them. */
export function addFaults(service: FastifyInstance): void {
  let faults: Fault[] = []

  service.post('/simulator/faults', async (request) => {
    faults = (request.body as Fault[] | undefined) ?? []
    return { code: 0 }
  })

  const faultOf = (request: FastifyRequest, afterwards: boolean) => {
    if (request.method === 'OPTIONS' || request.url.startsWith('/simulator/')) return undefined
    const fault = faults.find((candidate) => {
      const { path, method, afterwards: afterHandler = false } = candidate
      return request.url.startsWith(path) && (!method || method === request.method) && afterHandler === afterwards
    })
    if (fault?.times !== undefined && --fault.times <= 0) faults = faults.filter((other) => other !== fault)
    return fault
  }

  service.addHook('onRequest', async (request, reply) => {
    const fault = faultOf(request, false)
    if (!fault) return
    if (fault.delayMs) await sleep(fault.delayMs)
    if (fault.hangUp) {
      request.raw.socket.destroy()
      return reply.hijack()
    }
    if (fault.status === undefined && fault.body === undefined) return
    return reply
      .code(fault.status ?? 200)
      .headers(fault.headers ?? {})
      .send(fault.body ?? messageFor(fault))
  })

  service.addHook('onSend', async (request, reply, payload) => {
    const fault = faultOf(request, true)
    if (!fault) return payload
    if (fault.delayMs) await sleep(fault.delayMs)
    if (fault.hangUp) request.raw.socket.destroy()
    if (fault.corrupt) return JSON.stringify(CORRUPTIONS[fault.corrupt](JSON.parse(String(payload))))
    if (fault.status === undefined && fault.body === undefined) return payload
    reply.code(fault.status ?? 200).headers(fault.headers ?? {})
    reply.removeHeader('content-length')
    return JSON.stringify(fault.body ?? messageFor(fault))
  })
}

const messageFor = ({ status }: Fault) => ({ code: status, message: '模拟的服务故障' })
