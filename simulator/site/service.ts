/*
 * Puts the site together on the common service base: notices, public pages, and the research and
 * account routes. All users share one list of notices, made when the service is created; what each
 * of them has read is kept on the user and merged in when the list is requested.
 */
import type { FastifyInstance } from 'fastify'
import { Market } from '../research/market/market'
import { registerResearchService } from '../research/service'
import { createService } from '../service'
import type { Users } from '../users'
import { registerSiteAccount } from './account'
import { createNotices } from './notices'
import { LIVE_CLI_GUIDE, protocolPage } from './pages'

/** The product web site: notices to the user and the public pages that the client opens in the browser. */
export async function createSiteService(users: Users, market = new Market()): Promise<FastifyInstance> {
  const service = await createService()
  const notices = createNotices(Date.now())

  service.post('/simulator/no-notices', async () => {
    // Emptied in place, because the handlers below hold this same array.
    notices.length = 0
    return { code: 200 }
  })

  service.get('/velkoApi/user/notification/list', async (request, reply) => {
    const user = users.byToken(request.headers.authorization)
    if (!user) return reply.code(401).send({ code: 401, message: '登录已失效，请重新登录' })
    const { pageNo = 1, pageSize = 10, type } = request.query as Record<string, string | undefined>
    // Copies, so that one user's read state never gets into the shared list. The flag leaves as 1
    // or 0, not as a boolean.
    const all = notices.map((notice) => ({
      ...notice,
      isRead: notice.isRead || user.readNotices.includes(notice.id) ? 1 : 0,
    }))
    const shown = all.filter((notice) => type === undefined || notice.type === Number(type))
    // Pages count from 1: with 38 notices and a size of 10, page 4 starts at 30 and holds the last
    // 8. The unread total ignores the type filter.
    const start = (Number(pageNo) - 1) * Number(pageSize)
    return {
      code: 200,
      message: '操作成功',
      data: {
        page: { records: shown.slice(start, start + Number(pageSize)), total: shown.length },
        totalUnreadCount: all.filter((notice) => !notice.isRead).length,
      },
    }
  })

  service.post('/velkoApi/user/notification/markRead', async (request, reply) => {
    const user = users.byToken(request.headers.authorization)
    if (!user) return reply.code(401).send({ code: 401, message: '登录已失效，请重新登录' })
    const { ids = [] } = (request.body ?? {}) as { ids?: number[] }
    // No ids, or an empty list, marks every notice as read.
    const read = ids.length > 0 ? ids : notices.map((notice) => notice.id)
    user.readNotices = [...new Set([...user.readNotices, ...read])]
    users.save()
    return { code: 200, message: '操作成功', data: null }
  })

  service.get('/protocol/:name', async (request, reply) => {
    const page = protocolPage((request.params as { name: string }).name)
    return page ? reply.type('text/html; charset=utf-8').send(page) : reply.code(404).send('Not found')
  })

  service.get('/openapi/v1/agent-install-guide/live-cli', async (_request, reply) =>
    reply.type('text/markdown; charset=utf-8').send(LIVE_CLI_GUIDE),
  )

  // The research routes come first, because registering them yields the balance lookup that the
  // account routes need.
  registerSiteAccount(service, users, await registerResearchService(service, users, market))
  return service
}
