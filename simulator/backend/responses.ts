import type { FastifyInstance, FastifyRequest } from 'fastify'
import { Refusal, type World } from './world/world'

const REMEMBERED_REQUESTS = 500

export type IdRoute = { Params: { id: string } }
export type PageQuery = { page?: unknown; pageSize?: unknown }

/** The pages show a message in place of their own text, so most responses carry none. */
export const ok = (data: unknown = null, message = '') => ({ code: 0, message, data })

export function handleErrors(service: FastifyInstance): void {
  service.setErrorHandler((error: Error & { statusCode?: number }, _request, reply) => {
    if (error instanceof Refusal)
      return reply.code(200).send({ code: error.code, message: error.message, data: error.data })
    const status = error.statusCode ?? 500
    if (status >= 500) console.error(error)
    return reply.code(status).send({ code: status, message: error.message, data: null })
  })
  service.setNotFoundHandler((request, reply) =>
    reply.code(404).send({ code: 404, message: `接口不存在：${request.method} ${request.url}`, data: null }),
  )
}

/** Holds a response back until the simulation has reached a state. */
export async function waitUntil(condition: () => boolean, limitMs: number): Promise<void> {
  const deadline = Date.now() + limitMs
  while (!condition() && Date.now() < deadline) await new Promise((resolve) => setTimeout(resolve, 100))
}

/** One page of rows. The totals are sent in both places where clients look for them. */
export function paged<T>(rows: T[], query: PageQuery) {
  const page = Math.max(1, Number(query.page) || 1)
  const pageSize = Math.max(1, Number(query.pageSize) || 20)
  const totals = { total: rows.length, totalPages: Math.ceil(rows.length / pageSize) }
  return {
    items: rows.slice((page - 1) * pageSize, page * pageSize),
    ...totals,
    pagination: { page, pageSize, ...totals },
  }
}

export const includesText = (values: unknown[], search?: string) =>
  !search || values.some((value) => typeof value === 'string' && value.toLowerCase().includes(search.toLowerCase()))

/** A request id that has succeeded before succeeds again without a second write. */
export function oncePerRequest(world: World, { url, body }: FastifyRequest, write: () => void) {
  const { state } = world
  const requestId = (body as { requestId?: string } | undefined)?.requestId
  const key = `${url} ${requestId}`
  if (state.handledRequests.includes(key)) return ok()
  write()
  if (requestId) state.handledRequests = [...state.handledRequests, key].slice(-REMEMBERED_REQUESTS)
  return ok()
}
