import cors from '@fastify/cors'
import Fastify, { type FastifyInstance } from 'fastify'
import { addFaults } from './faults'
import { addSlowness } from './slowness'

export type Log = (line: string) => void

/** The base of every service: its API is open to any origin, its control routes only to local scripts. */
export async function createService(): Promise<FastifyInstance> {
  const service = Fastify({
    forceCloseConnections: true,
    bodyLimit: 64 * 1024 * 1024,
    // A request is checked as it was sent, not mended first.
    ajv: { customOptions: { coerceTypes: false, removeAdditional: false, useDefaults: false } },
  })
  protectControlRoutes(service)
  await service.register(cors, {
    origin: true,
    credentials: true,
    methods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
    exposedHeaders: ['Retry-After', 'Content-Range', 'Content-Disposition', 'ETag', 'Date'],
    maxAge: 600,
  })
  acceptEmptyJson(service)
  addSlowness(service)
  addFaults(service)
  return service
}

/** Any web page can reach a loopback port. None may read or change the simulator through "/simulator/…". */
function protectControlRoutes(service: FastifyInstance): void {
  service.addHook('onRequest', async ({ routeOptions, headers, hostname }, reply) => {
    // The matched route, because the raw URL may be percent-encoded.
    if (!routeOptions.url?.startsWith('/simulator/')) return
    const fromPage = headers.origin !== undefined || (headers['sec-fetch-site'] ?? 'none') !== 'none'
    // After DNS rebinding a page sends neither header, but its own host name.
    if (fromPage || !['127.0.0.1', 'localhost'].includes(hostname)) {
      return reply.code(403).send({ code: 403, message: 'Control routes are closed to web pages' })
    }
  })
}

/** Callers declare JSON as the content type even when they send no body. */
function acceptEmptyJson(service: FastifyInstance): void {
  service.removeContentTypeParser('application/json')
  service.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, text, done) => {
    try {
      done(null, text === '' ? undefined : JSON.parse(text as string))
    } catch {
      done(Object.assign(new Error('请求体不是有效的 JSON'), { statusCode: 400 }))
    }
  })
}

export async function listen(service: FastifyInstance, port: number): Promise<void> {
  await service.listen({ host: '127.0.0.1', port })
}
