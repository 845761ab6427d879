/*
 * Serves strategies under their strategyId: reading, editing, starting and stopping them, and
 * searching their logs, along with trade group decisions and the workflow list. A strategy is the
 * same Unit record that the capital unit routes use, so a change made through one is seen through
 * the other. Start and stop pass the request to the world functions and then hold the reply until
 * the chosen units have left the transitional state. strategyStatus condenses run state, error and
 * account connection into one number, which the unit records send too.
 */
import type { FastifyInstance } from 'fastify'
import { ok, waitUntil } from '../responses'
import type { Unit } from '../world/state'
import {
  createStrategy,
  deleteStrategy,
  startStrategies,
  stopStrategies,
  updateStrategy,
  type StrategyForm,
} from '../world/strategies'
import { awaitingTradeGroups, decideTradeGroup } from '../world/trade-groups'
import type { World } from '../world/world'

/**
 * Leaving out productStrategyId addresses every unit. Only the start route reads
 * confirmWorkflowDrift, and only a literal true counts as consent.
 */
interface RunBody {
  productStrategyId?: number
  confirmWorkflowDrift?: boolean
}

/**
 * Query values arrive as text, so lastId and count are converted before use, while the two times
 * are compared as text.
 */
interface LogQuery {
  productStrategyId: string
  lastId?: string
  count?: string
  startTime?: string
  endTime?: string
  keyword?: string
}

/** Live strategies, their logs, the trade groups that wait for the user, and the workflows they run. */
export function strategyRoutes(service: FastifyInstance, world: World): void {
  service.get('/api/v1/strategies/list', async () => ok(world.state.units.map((unit) => strategyOf(world, unit))))

  service.get<{ Querystring: { strategyId: string } }>('/api/v1/strategies/detail', async ({ query }) => {
    const unit = world.strategy(query.strategyId)
    return ok({ ...strategyOf(world, unit), futureAccount: world.account(unit.accountId).code })
  })

  service.post<{ Body: StrategyForm }>('/api/v1/strategies/create', async ({ body }) => {
    const unit = createStrategy(world, body)
    return ok({ id: unit.strategyId })
  })

  service.put<{ Body: StrategyForm & { id: number } }>('/api/v1/strategies/update', async ({ body }) => {
    updateStrategy(world, world.strategy(body.id), body)
    return ok()
  })

  service.delete<{ Body: { productStrategyId: number } }>('/api/v1/strategies/delete', async ({ body }) => {
    deleteStrategy(world, world.strategy(body.productStrategyId))
    return ok()
  })

  // An id of 0 counts as missing and selects all units. In that case the result is the live state
  // array itself, so callers must not reorder or edit it.
  const selectedUnits = (id: number | undefined) => (id ? [world.strategy(id)] : world.state.units)

  service.post<{ Body: RunBody }>('/api/v1/strategies/startTrade', async ({ body }) => {
    const units = selectedUnits(body.productStrategyId)
    startStrategies(world, units, body.confirmWorkflowDrift === true)
    // The wait ends once no chosen unit is STARTING, which a unit that fell back to STOPPED also
    // satisfies. A normal reply therefore does not prove that trading runs; the status has to be
    // read for that.
    await waitUntil(() => units.every(({ run }) => run !== 'STARTING'), 10_000)
    return ok()
  })

  service.post<{ Body: RunBody }>('/api/v1/strategies/stopTrade', async ({ body }) => {
    const units = selectedUnits(body.productStrategyId)
    stopStrategies(world, units)
    // Without this wait a client that reloads straight after the reply could still read units as
    // STOPPING.
    await waitUntil(() => units.every(({ run }) => run !== 'STOPPING'), 10_000)
    return ok()
  })

  service.get<{ Querystring: LogQuery }>('/api/v1/strategies/getVelkoUserStrategyLog', async ({ query }) => {
    const unit = world.strategy(query.productStrategyId)
    const { lastId, count = 20, startTime, endTime, keyword } = query
    // Filtering comes before slicing, so count limits the matching lines and not the lines
    // searched. lastId is an exclusive cursor: 120 returns ids of 119 and below. Since slice takes
    // the head of the list, paging this way relies on logsOf giving the newest lines first. Both
    // time limits are inclusive, and the keyword ignores case.
    const lines = world
      .logsOf(`strategy:${unit.strategyId}`)
      .filter(
        ({ id, time, message }) =>
          (!lastId || id < Number(lastId)) &&
          (!startTime || time >= startTime) &&
          (!endTime || time <= endTime) &&
          (!keyword || message.toLowerCase().includes(keyword.toLowerCase())),
      )
      .slice(0, Number(count))
    const logs = lines.map(({ id, time, level, message, html }) => {
      return { id, createdAt: time, level, name: unit.name, message, contentType: html ? 1 : 0 }
    })
    return ok({ logs })
  })

  service.get('/api/v1/trade-groups/awaiting-confirmation', async () =>
    ok(
      awaitingTradeGroups(world).flatMap((group) => {
        // The unit is looked up with find so that a group whose unit is gone can be skipped:
        // returning an empty array from flatMap drops it without failing the whole list. A group
        // without an expiry passes its empty value on and is not turned into a date.
        const unit = world.state.units.find(({ id }) => id === group.unitId)
        const account = unit && world.account(unit.accountId)
        if (!unit || !account) return []
        return {
          tradeGroupId: group.id,
          futureAccount: account.code,
          accountId: account.code,
          productStrategyId: unit.strategyId,
          productStrategyName: unit.name,
          createdAt: new Date(group.createdAt).toISOString(),
          confirmExpiresAt: group.expiresAt && new Date(group.expiresAt).toISOString(),
          orders: group.orders,
        }
      }),
    ),
  )

  // Both routes share one handler; the decision becomes a boolean that is true for confirm.
  for (const decision of ['confirm', 'reject'] as const) {
    service.post<{ Params: { id: string } }>(`/api/v1/trade-groups/:id/${decision}`, async ({ params }) => {
      decideTradeGroup(world, params.id, decision === 'confirm')
      return ok()
    })
  }

  service.post<{ Body: { productStrategyId: string } }>('/api/v1/factor/fill', async ({ body }) => {
    const unit = world.strategy(body.productStrategyId)
    world.logUnit(unit, 'LIFECYCLE', '因子数据回补任务已提交')
    return ok()
  })

  // Research workflows are left out. productId joins all digits of the id, so `wf-12` would give
  // 12 and an id without digits 0. The live trading id here is built from the workflow id, whereas
  // strategyOf builds it from the strategy id.
  service.get('/api/v1/workflows/list', async () =>
    ok(
      world.state.workflows
        .filter(({ research }) => !research)
        .map(({ id, name, type, description, symbols }) => ({
          id,
          name,
          workflowType: type,
          workflowName: name,
          strategyName: name,
          strategyDesc: description,
          poolTxt: symbols.join('、'),
          workflowLiveTradingId: `wlt-${id}`,
          productId: Number(id.replace(/\D/g, '')),
        })),
    ),
  )
}

/**
 * A stopped unit gives -1 with an error and 0 without, and a starting one gives 2. Every other run
 * state, stopping included, depends on the account: 1 while connected, otherwise 3. An error is
 * looked at only when the unit is stopped.
 */
export function strategyStatus(world: World, { run, error, accountId }: Unit): number {
  if (run === 'STOPPED') return error ? -1 : 0
  if (run === 'STARTING') return 2
  return world.account(accountId).connection.state === 'CONNECTED' ? 1 : 3
}

/**
 * Two ids are easily confused here: `id` and productId carry the unit's strategyId, while the
 * field called strategyId carries the id of the workflow it runs.
 */
function strategyOf(world: World, unit: Unit) {
  const account = world.account(unit.accountId)
  const workflow = world.workflow(unit.workflowId)
  return {
    id: unit.strategyId,
    name: unit.name,
    status: strategyStatus(world, unit),
    accountName: account.name,
    accountId: account.code,
    strategyId: workflow.id,
    strategyName: workflow.name,
    workflowName: workflow.name,
    workflowType: workflow.type,
    workflowLiveTradingId: `wlt-${unit.strategyId}`,
    tradeMode: unit.tradeMode,
    productId: unit.strategyId,
    accountType: 1,
    assetAccount: account.code,
    stockAccount: '',
    fundAccount: '',
  }
}
