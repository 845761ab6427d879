/*
 * Handles requests that change capital units: creating, renaming, switching strategy or trade
 * mode, removing, moving cash, closing positions, settling differences and stopping. Handlers turn
 * ids into live records, throw a Refusal for input they reject, and leave most of the change to
 * the world functions. Commands below a unit's path are registered through `command`, which runs
 * them inside oncePerRequest, as the global stop does too. Strategy changes and removal
 * additionally require that the unit is stopped.
 */
import type { FastifyInstance } from 'fastify'
import { ok, oncePerRequest, type IdRoute } from '../../responses'
import { removeUnit } from '../../world/accounts'
import { ignoreDifference, repairDifference } from '../../world/differences'
import { positionsIn, unitLots } from '../../world/positions'
import type { Thresholds } from '../../world/records'
import type { Unit } from '../../world/state'
import {
  addUnit,
  closePosition,
  emergencyStop,
  requireAllocatable,
  resumeContract,
  setTradeMode,
  transferCash,
  validUnitName,
  type CloseRequest,
} from '../../world/units'
import { found, Refusal, type World } from '../../world/world'
import { UNIT } from './filters'
import { unitRecord } from './overview'

const HIERARCHY = '/api/v1/accountHierarchy/assetUnits'

/**
 * Either id may name the strategy. When both are sent, sourceVersionId wins.
 */
interface UnitBody {
  assetUnitName?: string
  workflowId?: string
  sourceVersionId?: string
}

/**
 * The thresholds are optional; those left out keep the values the new unit already has.
 */
interface CreateBody extends UnitBody, Partial<Thresholds> {
  realAccountId: number
  allocatedCapital: number
  tradeMode: 'REAL_TRADING' | 'PAPER_TRADING'
  riskAcknowledged?: boolean
}

interface ModeBody {
  tradeMode: Unit['tradeMode']
  riskAcknowledged?: boolean
  performanceResetPolicy?: string
}

/** Everything that changes a capital unit. */
export function unitCommandRoutes(service: FastifyInstance, world: World): void {
  // A research workflow that carries an unavailableReason cannot be used, and that reason becomes
  // the message of the refusal.
  const strategyOf = ({ sourceVersionId, workflowId }: UnitBody) => {
    const workflow = world.workflow(sourceVersionId ?? workflowId)
    if (workflow.research?.unavailableReason) throw new Refusal(workflow.research.unavailableReason)
    return workflow
  }
  // Anything but STOPPED is refused, so a unit that is still starting or stopping cannot be
  // switched or removed either.
  const requireStopped = (unit: Unit, message: string) => {
    if (unit.run !== 'STOPPED') throw Refusal.withChecks(message, ['策略仍在运行，请先停止'])
  }

  service.post<{ Body: CreateBody }>(`${HIERARCHY}/withStrategy`, async ({ body }) => {
    const account = world.account(Number(body.realAccountId))
    if (account.mode === 'DIRECT_CLI') throw new Refusal('该期货账号已开启 CLI，不能创建资金单元')
    // Only REAL_TRADING leads to automatic approval. Any other value, even an unknown one, falls
    // back to signal_only, which needs no risk acknowledgement.
    const tradeMode = body.tradeMode === 'REAL_TRADING' ? 'auto_approved' : 'signal_only'
    if (tradeMode === 'auto_approved' && !body.riskAcknowledged) throw new Refusal('请先确认风险提示')
    const name = validUnitName(world, account.id, body.assetUnitName)
    const capital = Number(body.allocatedCapital)
    // Name and capital are checked before addUnit, and strategyOf runs while its arguments are
    // built. A refusal at any of these points therefore leaves no half-made unit behind.
    requireAllocatable(world, account, capital)
    const unit = addUnit(world, account, { name, workflow: strategyOf(body), tradeMode, capital })
    // The nullish operator keeps an explicit limit of 0; a plain `||` would replace it with the
    // default.
    unit.thresholds.dailyLossLimit = body.dailyLossLimit ?? unit.thresholds.dailyLossLimit
    unit.thresholds.marginRatioLimit = body.marginRatioLimit ?? unit.thresholds.marginRatioLimit
    return ok({ assetUnit: unitRecord(world, unit) })
  })

  service.put<IdRoute & { Body: UnitBody }>(`${HIERARCHY}/:id`, async ({ params, body }) => {
    const unit = world.unit(params.id)
    // One route serves two edits. If a strategy id is present the unit is switched and a name in
    // the same body is ignored; otherwise the unit is renamed, running or not.
    if (body.sourceVersionId ?? body.workflowId) {
      requireStopped(unit, '无法切换策略')
      const { id, revision, name } = strategyOf(body)
      // Id and revision are written together, so the unit does not pair a new workflow with the
      // revision of the old one.
      Object.assign(unit, { workflowId: id, workflowRevision: revision })
      world.logUnit(unit, 'LIFECYCLE', `策略已切换为「${name}」`)
    } else {
      unit.name = validUnitName(world, unit.accountId, body.assetUnitName, unit)
    }
    return ok()
  })

  service.delete<IdRoute>(`${HIERARCHY}/:id`, async ({ params }) => {
    const unit = world.unit(params.id)
    requireStopped(unit, '无法删除资金单元')
    removeUnit(world, unit)
    return ok()
  })

  service.post<IdRoute & { Body: ModeBody }>('/api/v1/strategies/:id/trade-mode', async ({ params, body }) => {
    if (body.tradeMode === 'auto_approved' && !body.riskAcknowledged) throw new Refusal('请先确认风险提示')
    // The id in this path is a strategyId, not a unit id. The performance cycle restarts only for
    // the exact value START_NEW_CYCLE; a missing or different policy passes false.
    setTradeMode(world, world.strategy(params.id), body.tradeMode, body.performanceResetPolicy === 'START_NEW_CYCLE')
    return ok()
  })

  // Body is only a cast and nothing is checked at run time, so each `write` must validate the
  // fields it relies on.
  function command<Body>(path: string, write: (unit: Unit, body: Body) => void) {
    service.post<IdRoute>(`${UNIT}/${path}`, async (request) =>
      oncePerRequest(world, request, () => write(world.unit(request.params.id), request.body as Body)),
    )
  }
  // The unit is compared as well as the leg, so a leg id belonging to another unit is reported as
  // not found.
  const differenceOf = (unit: Unit, legId: unknown) =>
    found(
      world.state.differences.find((each) => each.unitId === unit.id && each.legId === Number(legId)),
      '仓差不存在',
    )

  command<{ adjustmentType: string; amount: number }>('cashTransfer', (unit, { adjustmentType, amount }) => {
    // Written as a negated comparison so that NaN and a missing amount are refused too; `amount <=
    // 0` is false for both and would let them pass.
    if (!(amount > 0) || !['DEPOSIT', 'WITHDRAW'].includes(adjustmentType)) throw new Refusal('划转类型或金额无效')
    // The sign carries the direction: a deposit of 200 is passed as 200 and a withdrawal as -200.
    // Number and the unary minus both convert an amount sent as text.
    transferCash(world, unit, adjustmentType === 'DEPOSIT' ? Number(amount) : -amount)
  })
  command<CloseRequest>('positions/close', (unit, body) => closePosition(world, unit, body))
  command<{ symbol: string }>('positions/execution/resume', (unit, { symbol }) => resumeContract(world, unit, symbol))
  command<{ legId: number }>('positionComparisons/supplement', (unit, { legId }) =>
    repairDifference(world, differenceOf(unit, legId)),
  )
  command<{ legId: number }>('positionComparisons/acknowledgeMismatch', (unit, { legId }) =>
    ignoreDifference(world, differenceOf(unit, legId)),
  )
  command('closeAll', (unit) => {
    // The list of positions is worked out once before the loop, so closing one does not disturb
    // the walk over the rest. A symbol held both long and short is closed side by side in two
    // calls.
    for (const { symbol, direction, quantity } of positionsIn(world.state, unitLots(world.state, unit)))
      closePosition(world, unit, { symbol, positionSide: direction, quantity })
  })

  service.post<{ Body?: { reason?: string } }>('/api/v1/liveTrading/stopAll', async (request) =>
    oncePerRequest(world, request, () => emergencyStop(world, world.state.units, request.body?.reason ?? '一键急停')),
  )

  service.post<IdRoute>('/api/v1/liveTrading/realAccounts/:id/stopAll', async ({ params }) => {
    emergencyStop(world, world.unitsOf(world.account(Number(params.id))), '停止账号下全部策略')
    return ok()
  })
}
