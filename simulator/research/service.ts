import type { FastifyInstance } from 'fastify'
import type { Users } from '../users'
import { registerLab } from './assets/register'
import { Direction, type Instructions } from './chat/direction'
import { registerChat } from './chat/register'
import { registerConfiguration } from './configuration'
import { EDITIONS, type ResearchContext } from './editions'
import type { Market } from './market/market'
import { registerMarket } from './market/routes'

const OPEN_TO_EVERYONE = /\/yune\/api\/(?:capabilities$|public\/)/

/** The research service stands below the web site's address, once for each edition of the client. */
export async function registerResearchService(site: FastifyInstance, users: Users, market: Market): Promise<void> {
  for (const edition of EDITIONS) {
    const direction = new Direction(edition.answer)
    const context: ResearchContext = {
      edition,
      market,
      userOf: (request) => users.byToken(request.headers.authorization)!,
    }
    await site.register(
      async (api) => {
        api.addHook('preHandler', async (request, reply) => {
          const path = request.url.split('?', 1)[0]
          if (OPEN_TO_EVERYONE.test(path) || users.byToken(request.headers.authorization)) return
          return reply.code(401).send({ error_code: 'authentication_required', detail: 'authentication required' })
        })
        registerConfiguration(api, context)
        registerChat(api, context, direction)
        registerMarket(api, context)
        registerLab(api, site, context)
      },
      { prefix: `${edition.prefix}/yune/api` },
    )
    site.post(`/simulator/research/${edition.capabilities.edition}/chat`, async (request) => {
      direction.follow(request.body as Instructions)
      return { code: 0 }
    })
  }
}
