import type { FastifyInstance } from 'fastify'
import { ok } from '../responses'
import { fillAccounts } from '../world/crowd'
import { raiseSignal } from '../world/signals'
import type { WorldState } from '../world/state'
import type { World } from '../world/world'

type Patch = { [Key in keyof WorldState]?: unknown }
type Identified = { id: unknown }

/** Levers for tests; the product's backend has none of these. */
export function controlRoutes(service: FastifyInstance, world: World): void {
  service.get('/simulator/world', async () => ok(world.state))

  /** Lists take their records by id: known ones get the given fields, new ones are added. Other values are replaced. */
  service.post<{ Body: Patch }>('/simulator/world', async ({ body }) => {
    for (const [key, value] of Object.entries(body)) {
      const present: unknown = world.state[key as keyof WorldState]
      if (Array.isArray(present) && Array.isArray(value)) mergeRecords(present as Identified[], value as Identified[])
      else Object.assign(world.state, { [key]: value })
    }
    return ok()
  })

  service.post<{ Body: { count: number } }>('/simulator/accounts', async ({ body }) => {
    fillAccounts(world, body.count)
    return ok()
  })

  service.post<{ Body: { productStrategyId: number; confirmSeconds?: number } }>(
    '/simulator/trade-groups',
    async ({ body }) => {
      const { productStrategyId, confirmSeconds = 90 } = body
      return ok({ tradeGroupId: raiseSignal(world, world.strategy(productStrategyId), confirmSeconds * 1000).id })
    },
  )
}

function mergeRecords(records: Identified[], patches: Identified[]): void {
  for (const patch of patches) {
    const known = records.find(({ id }) => id === patch.id)
    if (known) Object.assign(known, patch)
    else records.push(patch)
  }
}
