/*
 * Serves one account's position differences of scope NETTING_HISTORY as netting batches: a list
 * split into pending and handled, a detail view, and the repair and ignore actions. Each request
 * finds the batches through the account in the path and derives its rows afresh from legs and lots
 * in the world state. The list and the detail share batchRow, which takes its participants from
 * participantsOf. Both of these add missingQuantity to a held quantity to get a target. Nothing is
 * cached here, so a read reflects the state of that moment.
 */
import type { FastifyInstance } from 'fastify'
import { includesText, ok, oncePerRequest, paged, type IdRoute } from '../responses'
import { ignoreDifference, isPending, repairDifference } from '../world/differences'
import { contractFields } from '../world/instruments'
import { accountLots, netQuantity, unitLots } from '../world/positions'
import type { Difference } from '../world/records'
import { dayText, timeText } from '../world/time'
import { found, type World } from '../world/world'

const BASE = '/api/v1/accountingViews/realAccounts/:id/nettingSummary'

type SummaryField =
  'pendingPage' | 'pendingPageSize' | 'historyPage' | 'historyPageSize' | 'keyword' | 'startDate' | 'endDate'
type BatchRoute = { Params: { id: string; historyId: string } }

/** Position differences as netting batches of the account. */
export function nettingRoutes(service: FastifyInstance, world: World): void {
  // filter returns a new array, so reverse turns that copy and leaves the stored order of the
  // differences alone. The batch stored last comes first.
  const batchesOf = (accountId: string) => {
    const { id } = world.account(Number(accountId))
    return world.state.differences.filter((each) => each.accountId === id && each.scope === 'NETTING_HISTORY').reverse()
  }
  // Searches only the batches of the account in the path, so a batch id that belongs to another
  // account counts as not found.
  const batchOf = ({ id, historyId }: BatchRoute['Params']) =>
    found(
      batchesOf(id).find((batch) => batch.id === Number(historyId)),
      '轧差批次不存在',
    )

  service.get<IdRoute & { Querystring: Partial<Record<SummaryField, string>> }>(BASE, async ({ params, query }) => {
    const { keyword, startDate, endDate } = query
    // Rows are built before filtering and paging because the keyword is matched against derived
    // fields such as the unit labels.
    const rows = (batches: Difference[]) =>
      batches
        .map((batch) => batchRow(world, batch))
        .filter((row) => includesText([row.symbol, row.varietyName, ...row.unitLabels], keyword))
    // Days compare correctly as plain text because the year comes first. Both ends are inclusive,
    // and an absent or empty bound leaves that side open.
    const inRange = (day: string) => (!startDate || day >= startDate) && (!endDate || day <= endDate)
    const batches = batchesOf(params.id)
    // The date range narrows the history only; a pending batch stays listed whatever its day.
    const handled = batches.filter((batch) => !isPending(batch) && inRange(dayText(batch.createdAt)))
    return ok({
      pending: paged(rows(batches.filter(isPending)), { page: query.pendingPage, pageSize: query.pendingPageSize }),
      history: paged(rows(handled), { page: query.historyPage, pageSize: query.historyPageSize }),
    })
  })

  service.get<BatchRoute>(`${BASE}/history/:historyId`, async ({ params }) => {
    const batch = batchOf(params)
    const history = batchRow(world, batch)
    const participants = participantsOf(world, batch)
    const open = isPending(batch)
    return ok({
      history,
      participants,
      calculationProcess: {
        targetVersion: `v${world.leg(batch.legId).signalId}`,
        targetTime: history.nettingTime,
        previousTargetVersionCount: 0,
        targetTerms: participants.map(({ targetNetQuantity }) => ({ netQuantity: targetNetQuantity })),
        targetNetQuantity: history.targetNetQuantity,
        managedActualNetQuantity: history.managedNetQuantity,
        differenceBeforeActiveOrders: history.difference,
        pendingExecutionNetQuantity: history.difference,
        brokerSnapshotTime: timeText(world.account(batch.accountId).connection.syncedAt ?? batch.createdAt),
        executionMethodLabel: '按账户净差额报单',
        internalOffsetRule: '同一合约的多空目标先在账户内部抵消，只有净差额报入柜台',
      },
      availableActions: { canRepairAll: open, canIgnoreAll: open, canKeepPending: open },
    })
  })

  // The object keys become the last path segment, so adding an entry adds a route. The batch is
  // looked up inside the callback, which means only when oncePerRequest runs it.
  for (const [decision, decide] of Object.entries({ repair: repairDifference, ignore: ignoreDifference }))
    service.post<BatchRoute>(`${BASE}/history/:historyId/${decision}`, async (request) =>
      oncePerRequest(world, request, () => decide(world, batchOf(request.params))),
    )
}

/** Signed lots that were not executed; positive means buy. */
function missingQuantity(world: World, batch: Difference): number {
  // A BUY leg of 2 lots gives 2 and a SELL leg of 2 lots gives -2. Every status other than ALIGNED
  // keeps the leg's quantity, pending or not.
  if (batch.status === 'ALIGNED') return 0
  const { side, quantity } = world.leg(batch.legId)
  return side === 'BUY' ? quantity : -quantity
}

/**
 * While a batch is pending without a final quantity, the targets add up to the account's target.
 * If the owner holds 3, another unit holds -1 and a BUY of 2 is missing, the targets are 5 and -1.
 * Their sum of 4 equals the account's net 2 plus 2.
 */
function participantsOf(world: World, batch: Difference) {
  const { symbol } = world.leg(batch.legId)
  return world.unitsOf(world.account(batch.accountId)).flatMap((unit) => {
    const isOwner = unit.id === batch.unitId
    const held = netQuantity(unitLots(world.state, unit), symbol)
    // An empty array makes flatMap drop the unit. The owner always stays, even with no lots; other
    // units appear only while the batch is pending and they hold a net quantity in the symbol.
    if (!isOwner && (held === 0 || !isPending(batch))) return []
    const { name } = world.workflow(unit.workflowId)
    return {
      assetUnitId: unit.id,
      assetUnitName: unit.name,
      assetUnitCode: `AU-${unit.id}`,
      strategyName: name,
      workflowName: name,
      symbol,
      targetNetQuantity: isOwner ? (batch.finalNetQuantity ?? held) + missingQuantity(world, batch) : held,
      includedInExecution: true,
      canLocate: true,
      locateAction: { assetUnitId: unit.id, symbol },
    }
  })
}

function batchRow(world: World, batch: Difference) {
  const { symbol } = world.leg(batch.legId)
  const participants = participantsOf(world, batch)
  // A recorded final quantity wins over the current lots, so later trades don't change that row.
  // The ?? operator keeps a recorded 0, which || would replace with the current holding.
  const held = batch.finalNetQuantity ?? netQuantity(accountLots(world.state, world.account(batch.accountId)), symbol)
  const difference = missingQuantity(world, batch)
  return {
    historyId: batch.id,
    ...contractFields(symbol),
    nettingTime: timeText(batch.createdAt),
    targetNetQuantity: held + difference,
    brokerNetQuantity: held,
    managedNetQuantity: held,
    difference,
    resultStatus: batch.status,
    canRepair: isPending(batch),
    participatingStrategies: participants,
    participatingAssetUnitCount: participants.length,
    participatingStrategyCount: participants.length,
    unitLabels: participants.map(({ assetUnitName }) => assetUnitName),
  }
}
