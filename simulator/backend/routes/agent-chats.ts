/*
 * Pages through a strategy's chat for the client and lets the agent service read a unit's figures
 * and add new entries. Both sides share world.state.chats, where entries are appended at the end;
 * the paging relies on that order.
 */
import type { FastifyInstance } from 'fastify'
import { ok, paged, type IdRoute } from '../responses'
import { unitFigures } from '../world/money'
import type { AgentChat } from '../world/records'
import type { World } from '../world/world'

type ChatsRoute = { Querystring: { productStrategyId: string; pageNo?: string; pageSize?: string } }

/** The history of a strategy's chat, and the two calls by which the agent service reads and extends it. */
export function agentChatRoutes(service: FastifyInstance, world: World): void {
  service.get<ChatsRoute>('/api/v1/strategies/chats', async ({ query }) => {
    const unit = world.strategy(query.productStrategyId)
    // Paging runs from the newest entry backwards, and each page is then turned round again to
    // read oldest first. Of chats 1 to 5 with page size 2, page 1 is 4, 5 and page 2 is 2, 3. The
    // filter makes a new array, so reversing it leaves the stored order alone.
    const chats = world.state.chats.filter(({ unitId }) => unitId === unit.id).reverse()
    const { items, pagination } = paged(chats, { page: query.pageNo, pageSize: query.pageSize })
    return ok({ items: items.reverse(), pagination })
  })

  // 'wlt-12' becomes '12'; an id without the prefix passes unchanged.
  const unitOf = (workflowLiveTradingId: string) => world.strategy(workflowLiveTradingId.replace('wlt-', ''))

  service.get<IdRoute>('/internal/agents/:id', async ({ params }) => {
    const unit = unitOf(params.id)
    const { equity, todayProfit, positions } = unitFigures(world.state, unit)
    return ok({ name: unit.name, symbols: world.workflow(unit.workflowId).symbols, equity, todayProfit, positions })
  })

  service.post<IdRoute & { Body: AgentChat }>('/internal/agents/:id/chats', async ({ params, body }) => {
    const { message, analysis, decisions } = body
    world.state.chats.push({ id: world.nextId(), unitId: unitOf(params.id).id, message, analysis, decisions })
    return ok()
  })
}
