import type { FastifyInstance } from 'fastify'
import { Refusal } from './world/world'

/** The pages show a message in place of their own text, so only answers with something to tell carry one. */
export const ok = (data: unknown = null, message = '') => ({ code: 0, message, data })

export function answerRefusals(service: FastifyInstance): void {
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

/** Waits for the world to get there, as a counter that answers late does. */
export async function until(condition: () => boolean, limitMs: number): Promise<void> {
  const deadline = Date.now() + limitMs
  while (!condition() && Date.now() < deadline) await new Promise((resolve) => setTimeout(resolve, 100))
}

export function pageOf<T>(rows: T[], { page = 1, pageSize = 20 }: { page?: unknown; pageSize?: unknown }): T[] {
  const size = Math.max(1, Number(pageSize))
  return rows.slice((Number(page) - 1) * size, Number(page) * size)
}
