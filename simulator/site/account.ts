/*
 * Registers the same three account routes under two prefixes, each with its own success code. One
 * wrapper finds the user from the Authorization header, and the small function given for each
 * route then picks the data to return.
 */
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import type { BalanceOf } from '../research/service'
import type { User, Users } from '../users'

/** Each edition of the site has a success code of its own. */
const EDITIONS = [
  { prefix: '/velkoApi', success: 200 },
  { prefix: '/zwkApi', success: 0 },
]

/** What the research app shows of the user's account. */
export function registerSiteAccount(service: FastifyInstance, users: Users, balanceOf: BalanceOf): void {
  for (const { prefix, success } of EDITIONS) {
    // The outer call fixes what a route returns; the inner function is the handler. An unknown
    // token ends in 401 before `read` runs, so `read` can rely on a user.
    const respondWith = (read: (user: User) => object) => async (request: FastifyRequest, reply: FastifyReply) => {
      const user = users.byToken(request.headers.authorization)
      if (!user) return reply.code(401).send({ code: 401, message: '登录已失效，请重新登录' })
      return { code: success, message: '操作成功', data: read(user) }
    }
    service.get(
      `${prefix}/user/info`,
      respondWith(({ id, username }) => ({ id, username, image: null })),
    )
    service.get(
      `${prefix}/userWallet/myWallet`,
      respondWith(({ id }) => ({ computingPower: balanceOf(prefix, id), bonus: 0 })),
    )
    service.post(
      `${prefix}/user/language/update`,
      respondWith(() => ({})),
    )
  }
}
