import type { FastifyInstance } from 'fastify'
import { createService } from '../service'

/** The local agent service; it only says that it is there. */
export async function createAgentService(): Promise<FastifyInstance> {
  const service = await createService()
  service.get('/health', async () => ({ code: 0, message: 'ok' }))
  return service
}
