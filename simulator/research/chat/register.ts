/*
 * Connects the chat routes to the API. The route groups get a function instead of a store, so the
 * conversations are looked up anew for the user data of each request.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { queryOf, type DataOf } from '../requests'
import { registerMessageRoutes } from './routes/message-routes'
import { registerRunRoutes } from './routes/run-routes'
import { registerSessionRoutes } from './routes/session-routes'

export function registerChat(api: FastifyInstance, dataOf: DataOf): void {
  const storeOf = (request: FastifyRequest) => dataOf(request).conversations
  registerSessionRoutes(api, storeOf)
  registerMessageRoutes(api, storeOf)
  registerRunRoutes(api, storeOf)
  api.get('/asset-references/search', async (request) => {
    // Query values are text, hence the quoted default that Number converts below.
    const { q = '', limit = '20' } = queryOf(request)
    return { items: dataOf(request).library.references(q).slice(0, Number(limit)) }
  })
}
