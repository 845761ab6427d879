import cors from '@fastify/cors'
import Fastify, { type FastifyInstance } from 'fastify'
import { addFaults } from './faults'

export type Log = (line: string) => void

/** What every service has in common: pages of any origin may call it, and a script may make it misbehave. */
export async function createService(): Promise<FastifyInstance> {
  const service = Fastify({ forceCloseConnections: true, bodyLimit: 64 * 1024 * 1024 })
  await service.register(cors, {
    origin: true,
    credentials: true,
    methods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
    exposedHeaders: ['Retry-After', 'Content-Range', 'Content-Disposition', 'ETag'],
    maxAge: 600,
  })
  acceptEmptyJson(service)
  addFaults(service)
  return service
}

/** Callers name JSON as the content type even where they send no body. */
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
