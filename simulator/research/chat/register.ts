import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { ResearchContext } from '../editions'
import { Desk } from './desk'
import type { Direction } from './direction'
import { registerMessageRoutes } from './message-routes'
import { Refusal } from './refusal'
import { registerRunRoutes } from './run-routes'
import { registerSessionRoutes } from './session-routes'

/** Conversations with an agent, kept in memory for each user. */
export function registerChat(api: FastifyInstance, { edition, userOf }: ResearchContext, direction: Direction): void {
  const desks = new Map<number, Desk>()
  const deskOf = (request: FastifyRequest): Desk => {
    const { id } = userOf(request)
    if (!desks.has(id)) desks.set(id, new Desk(edition, direction))
    return desks.get(id)!
  }
  api.setErrorHandler<Error>((error, _request, reply) => {
    if (!(error instanceof Refusal)) throw error
    return reply.code(error.statusCode).send({ error_code: error.error_code })
  })
  registerSessionRoutes(api, deskOf)
  registerMessageRoutes(api, deskOf)
  registerRunRoutes(api, deskOf)
}
