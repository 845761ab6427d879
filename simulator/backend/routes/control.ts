import type { FastifyInstance } from 'fastify'
import { fillAccounts, fillUnits } from '../demo/crowd'
import { emptyState } from '../demo/demo'
import { bookTrade } from '../demo/history'
import { ok } from '../responses'
import { raiseDifference } from '../world/differences'
import { instructionFor } from '../world/positions'
import type { Difference, Instruction, LogEntry } from '../world/records'
import { recordSelfTrade } from '../world/risk'
import { raiseSignal } from '../world/signals'
import type { Unit, WorldState } from '../world/state'
import { proposeTradeGroup } from '../world/trade-groups'
import type { World } from '../world/world'

type Patch = { [Key in keyof WorldState]?: unknown }
type Identified = { id: unknown }
type UnitBody = { assetUnitId: number; count?: number; scope?: Difference['scope'] } & Partial<
  Instruction & Pick<LogEntry, 'message' | 'level' | 'html'>
>

/** Control routes for journeys and benchmarks; the real backend has none of them. */
export function controlRoutes(service: FastifyInstance, world: World): void {
  const commands: { path: string; body: unknown }[] = []
  service.addHook('preHandler', async ({ method, url, body }) => {
    // The client repeats its login every half minute, whatever the user does.
    if (url.startsWith('/simulator/') || url.endsWith('/cli-session')) return
    if (method !== 'GET') commands.push({ path: url.split('?')[0], body })
  })
  /** Everything that the client has asked this backend to change, each as often as it arrived. */
  service.get('/simulator/commands', async () => commands)

  service.get('/simulator/world', async () => ok(world.state))

  /** List records are merged by id and prices by symbol; other values are replaced. */
  service.post<{ Body: Patch }>('/simulator/world', async ({ body }) => {
    for (const [key, value] of Object.entries(body)) {
      const present: unknown = world.state[key as keyof WorldState]
      if (Array.isArray(present) && Array.isArray(value)) mergeRecords(present as Identified[], value as Identified[])
      else if (key === 'prices') Object.assign(world.state.prices, value)
      else Object.assign(world.state, { [key]: value })
    }
    // After a slow start the first proposal is already there, and its dialog would cover the page.
    if (body.autoSignals === false) world.state.tradeGroups = []
    return ok()
  })

  /** The world of a new user: no accounts, units or history. */
  service.post('/simulator/empty', async () => {
    Object.assign(world.state, emptyState(world.now()), { workflows: [] })
    return ok()
  })

  service.post<{ Body: { count: number } }>('/simulator/accounts', async ({ body }) => {
    fillAccounts(world, body.count)
    return ok()
  })

  service.post<{ Body: { productStrategyId: number; confirmSeconds?: number; staysListed?: boolean } }>(
    '/simulator/trade-groups',
    async ({ body }) => {
      const { productStrategyId, confirmSeconds = 90, staysListed } = body
      const group = proposeTradeGroup(world, world.strategy(productStrategyId), confirmSeconds * 1000)
      group.staysListed = staysListed
      return ok({ tradeGroupId: group.id })
    },
  )

  service.post<{ Body: { count: number; positions?: number; realAccountId?: number } }>(
    '/simulator/units',
    async ({ body }) => {
      fillUnits(world, world.account(body.realAccountId ?? 1), body.count, body.positions ?? 0)
      return ok()
    },
  )

  /** Runs `count` times on a unit and returns the last result. */
  const unitRoute = (path: string, act: (unit: Unit, body: UnitBody, index: number) => unknown) =>
    service.post<{ Body: UnitBody }>(`/simulator/${path}`, async ({ body }) => {
      const unit = world.unit(body.assetUnitId)
      return ok(Array.from({ length: body.count ?? 1 }, (_, index) => act(unit, body, index)).at(-1))
    })
  const instructionOf = (unit: Unit, body: UnitBody): Instruction => {
    const { symbol = world.workflow(unit.workflowId).symbols[0], side = 'BUY', offset = 'OPEN', quantity = 1 } = body
    return { symbol, side, offset, quantity }
  }

  unitRoute('signals', (unit, body) => raiseSignal(world, unit, [instructionOf(unit, body)])[0])
  unitRoute('differences', (unit, body) => raiseDifference(world, unit, instructionOf(unit, body), body.scope))
  unitRoute('self-trades', (unit, body) =>
    recordSelfTrade(world, unit, { ...instructionOf(unit, body), manual: false, deferred: false }),
  )
  unitRoute('trades', (unit, body, index) =>
    bookTrade(world, unit, instructionFor(instructionOf(unit, body).symbol, 'LONG', index % 2 ? -1 : 1)),
  )
  unitRoute('logs', ({ strategyId }, { message, level, html }, index) =>
    world.log(`strategy:${strategyId}`, message ?? `批量日志 ${index + 1}`, level, { category: 'SIGNAL', html }),
  )
}

function mergeRecords(records: Identified[], patches: Identified[]): void {
  for (const patch of patches) {
    const known = records.find(({ id }) => id === patch.id)
    if (known) Object.assign(known, patch)
    else records.push(patch)
  }
}
