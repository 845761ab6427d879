/*
 * Mounts one API scope for each edition under its URL prefix, with a separate store of user data,
 * and puts the controls and the breach list outside those scopes. In a scope the login check comes
 * before validation and the handlers, so handlers of closed paths can count on a known user. The
 * editions share the users, the market and the breach list.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { DEMO_LOGIN, type Users } from '../users'
import { credits } from './account/amounts'
import { registerAccountRoutes } from './account/routes'
import { registerLab } from './assets/register'
import { registerChat } from './chat/register'
import { registerConfiguration } from './configuration'
import { enforceContract } from './contract/contract'
import { registerControls } from './controls'
import { EDITIONS, type ResearchContext } from './editions'
import type { Market } from './market/market'
import { registerMarket } from './market/routes'
import { UserDataStore } from './user-data'
import { registerWorkspaceRoutes } from './workspace/routes'

/**
 * `capabilities` must end the path, so the query string has to be cut off before the test, while
 * `public/` opens all paths below it.
 */
const OPEN_TO_EVERYONE = /\/yune\/api\/(?:capabilities$|public\/)/

/** A user's Credits in the edition with that URL prefix. */
export type BalanceOf = (prefix: string, userId: number) => number

/** Mounts the research service on the web site's server, once for each edition of the client. */
export async function registerResearchService(site: FastifyInstance, users: Users, market: Market): Promise<BalanceOf> {
  const stores = new Map<string, UserDataStore>()
  const breaches: string[] = []
  site.get('/simulator/research/breaches', async () => breaches)
  // `splice(0)` empties the array in place and returns what it held. The scopes below hold the
  // same array, so a new one would not receive their breaches.
  site.delete('/simulator/research/breaches', async () => breaches.splice(0))
  const demoUser = users.find(DEMO_LOGIN.countryCode, DEMO_LOGIN.phone)!
  for (const edition of EDITIONS) {
    const context: ResearchContext = {
      edition,
      market,
      userOf: (request) => users.byToken(request.headers.authorization)!,
    }
    const store = new UserDataStore(context)
    stores.set(edition.prefix, store)
    const dataOf = (request: FastifyRequest) => store.of(context.userOf(request).id)
    // Fastify keeps hooks added in a registered scope to that scope, so the login check does not
    // reach the controls or the breach routes.
    await site.register(
      async (api) => {
        api.addHook('preValidation', async (request, reply) => {
          const path = request.url.split('?', 1)[0]
          if (OPEN_TO_EVERYONE.test(path) || users.byToken(request.headers.authorization)) return
          return reply.code(401).send({ error_code: 'authentication_required', detail: 'authentication required' })
        })
        enforceContract(api, edition, (request) => context.userOf(request).id, breaches)
        registerConfiguration(api, context)
        registerChat(api, dataOf)
        registerWorkspaceRoutes(api, dataOf)
        registerAccountRoutes(api, dataOf)
        registerMarket(api, context)
        registerLab(api, site, context)
      },
      { prefix: `${edition.prefix}/yune/api` },
    )
    // Unlike the API, the controls accept a missing or unknown token and then act on the demo
    // user.
    const controlledUser = ({ headers }: FastifyRequest) => (users.byToken(headers.authorization) ?? demoUser).id
    registerControls(site, `/simulator/research/${edition.capabilities.edition}`, store, controlledUser)
  }
  return (prefix, userId) => Number(credits(stores.get(prefix)!.of(userId).ledger.balance))
}
