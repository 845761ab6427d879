/*
 * Manages capital units: creating them, moving cash, switching the trade mode, closing and
 * resuming contracts, and stopping in an emergency. Money leaves account.cash as it enters a unit,
 * and each such move appends a funding entry from which NAV is measured. Closing and resuming
 * belong together: a close may pause the contract and store its former size, which resumeContract
 * later rebuilds through raiseSignal.
 */
import { endOrder, recordLeg, workingOrders } from './execution'
import { accountFigures, unitFigures } from './money'
import { cents, directionOf, heldQuantity, instructionFor, unitLots } from './positions'
import type { Direction } from './records'
import { DEFAULT_THRESHOLDS, recordRiskEvent } from './risk'
import { enterIfFlat, executeLeg, isPaused, raiseSignal } from './signals'
import type { Account, Unit, Workflow } from './state'
import { Refusal, type World } from './world'

const MODE_LABELS = { auto_approved: '全自动', signal_only: '仅看信号', confirm_required: '人工确认' }

export interface NewUnit {
  name: string
  workflow: Workflow
  tradeMode: Unit['tradeMode']
  capital: number
}

/** Adds a stopped unit, funded from the account's cash. */
export function addUnit(world: World, account: Account, { name, workflow, tradeMode, capital }: NewUnit): Unit {
  const { units } = world.state
  const now = world.now()
  // Ids go one above the highest in use, starting at 3001 and 501. Shares equal to the capital
  // make the first NAV 1.
  const unit: Unit = {
    id: Math.max(3000, ...units.map(({ id }) => id)) + 1,
    strategyId: Math.max(500, ...units.map(({ strategyId }) => strategyId)) + 1,
    accountId: account.id,
    name,
    workflowId: workflow.id,
    workflowRevision: workflow.revision,
    tradeMode,
    run: 'STOPPED',
    since: now,
    preheating: 'stopped',
    funding: [{ at: now, capital, shares: capital }],
    cycleStart: now,
    paused: [],
    rules: {},
    thresholds: { ...DEFAULT_THRESHOLDS },
  }
  // Not checked against the account's cash here; the caller has to choose a capital that the
  // account can cover.
  account.cash = cents(account.cash - capital)
  units.push(unit)
  world.logUnit(unit, 'LIFECYCLE', `实盘已创建，绑定工作流「${workflow.name}」`)
  return unit
}

/**
 * Names are unique within one account only. The unit being renamed is left out, so it may keep its
 * own name.
 */
export function validUnitName(world: World, accountId: number, text: string | undefined, renamed?: Unit): string {
  const name = text?.trim()
  if (!name) throw new Refusal('请输入资金单元名称')
  if (world.state.units.some((unit) => unit !== renamed && unit.accountId === accountId && unit.name === name))
    throw Refusal.withChecks('资金单元名称已存在', [`该期货账号下已有名为「${name}」的资金单元`])
  return name
}

export function requireAllocatable(world: World, account: Account, amount: number): void {
  // Written as a negation so that NaN is refused too; zero passes.
  if (!(amount >= 0)) throw new Refusal('金额无效')
  if (amount > Math.max(0, accountFigures(world.state, account).availableCash))
    throw new Refusal('期货账号可分配资金不足')
}

/** Positive amounts move from the account into the unit. Shares change hands at the NAV, which therefore stays. */
export function transferCash(world: World, unit: Unit, amount: number): void {
  const account = world.account(unit.accountId)
  // Taken before any cash moves, since the new shares must be priced at the old NAV.
  const { capital, equity, netAssetValue, availableCash } = unitFigures(world.state, unit)
  if (amount > 0) requireAllocatable(world, account, amount)
  else if (-amount > availableCash) throw new Refusal('资金单元可用资金不足')
  account.cash = cents(account.cash - amount)
  // With equity 600,000 and NAV 1.2, adding 120,000 gives 720,000 / 1.2 = 600,000 shares, and the
  // NAV is still 1.2. The fallback of 1 avoids dividing by a zero NAV.
  unit.funding.push({
    at: world.now(),
    capital: cents(capital + amount),
    shares: cents(equity + amount) / (netAssetValue || 1),
  })
  world.logUnit(unit, 'LIFECYCLE', `${amount > 0 ? '入金' : '出金'} ${Math.abs(amount).toFixed(2)} 元`)
}

export function setTradeMode(
  world: World,
  unit: Unit,
  tradeMode: Unit['tradeMode'],
  restartPerformance: boolean,
): void {
  // Looks at own keys only, so an inherited name such as "toString" is refused.
  if (!Object.hasOwn(MODE_LABELS, tradeMode)) throw new Refusal('不支持的下单方式')
  if (tradeMode === unit.tradeMode) return
  // Has to come before the assignment, because the text names the old mode.
  world.logUnit(unit, 'TRADE_MODE', `下单方式由${MODE_LABELS[unit.tradeMode]}切换为${MODE_LABELS[tradeMode]}`)
  unit.tradeMode = tradeMode
  if (restartPerformance) {
    const { capital, equity } = unitFigures(world.state, unit)
    unit.cycleStart = world.now()
    // Shares equal to equity put the NAV back to 1 for the new cycle, while the paid-in capital is
    // carried over unchanged.
    unit.funding.push({ at: world.now(), capital, shares: equity })
  }
  // A flat running unit signals right away, and under the new mode, as that is already set.
  enterIfFlat(world, unit)
}

export interface CloseRequest {
  symbol: string
  positionSide: Direction
  quantity: number
  afterClose?: 'CONTINUE' | 'PAUSE'
}

/**
 * Without a direction, orders of both directions match, which is how resumeContract checks a whole
 * symbol.
 */
export const closingOrders = (world: World, unit: Unit, symbol: string, direction?: Direction) =>
  workingOrders(world, unit).filter(
    (order) => order.symbol === symbol && (!direction || directionOf(order) === direction),
  )

export function closePosition(world: World, unit: Unit, request: CloseRequest): void {
  const { symbol, positionSide: direction, quantity } = request
  const refusal = (reason: string) => Refusal.withChecks('平仓未受理', [reason])
  // Read before the order goes out, because it also becomes the target that a pause remembers.
  const held = heldQuantity(unitLots(world.state, unit), symbol, direction)
  if (closingOrders(world, unit, symbol, direction).length > 0) throw refusal('该方向已有平仓任务在执行')
  // Only whole lots from 1 up to the held quantity pass, so a close cannot turn the position
  // round.
  if (!(Number.isInteger(quantity) && quantity > 0 && quantity <= held)) throw refusal('持仓已变化，请刷新后重试')
  const leg = recordLeg(world, unit, instructionFor(symbol, direction, -quantity), 'MANUAL_CLOSE')
  // With a delay the order is still working afterwards; until it ends, the check above refuses
  // another close in this direction.
  executeLeg(world, unit, leg, world.state.closeDelayMs)
  // A refused close ends here, before the pause, so the contract keeps trading automatically.
  if (leg.failureReason) throw refusal(leg.failureReason)
  if (request.afterClose !== 'PAUSE' || isPaused(unit, symbol)) return
  // The target is the size before the close: closing 2 of 5 lots stores 5, and resuming then finds
  // 2 missing.
  unit.paused.push({ symbol, direction, target: held, pausedAt: world.now() })
  world.logUnit(unit, 'ORDER', `${symbol} 已暂停自动执行`, 2)
}

/** A running strategy rebuilds the position that it still targets. */
export function resumeContract(world: World, unit: Unit, symbol: string): void {
  const contract = unit.paused.find((each) => each.symbol === symbol)
  if (!contract) throw Refusal.withChecks('无法恢复执行', ['该合约未暂停'])
  if (closingOrders(world, unit, symbol).length > 0) throw Refusal.withChecks('无法恢复执行', ['平仓任务尚未完成'])
  // Must precede raiseSignal, which cancels legs of a paused symbol.
  unit.paused = unit.paused.filter((other) => other !== contract)
  world.logUnit(unit, 'ORDER', `${symbol} 已恢复自动执行`)
  const missing = contract.target - heldQuantity(unitLots(world.state, unit), symbol, contract.direction)
  // A unit that is not running is only unpaused. For a running one the trade mode still applies,
  // so the rebuild may wait for confirmation.
  if (unit.run === 'RUNNING' && missing > 0)
    raiseSignal(world, unit, [instructionFor(symbol, contract.direction, missing)])
}

/** Stops at once and cancels working orders; positions stay. */
export function emergencyStop(world: World, units: Unit[], reason: string): void {
  for (const unit of units) {
    // Comes before the run check, so a unit that is already stopped also loses its working orders.
    for (const order of workingOrders(world, unit)) endOrder(world, order, 'CANCELLED', '策略急停')
    if (unit.run === 'STOPPED') continue
    // Goes straight to STOPPED without the STOPPING wait, so no later tick has to complete it.
    Object.assign(unit, { run: 'STOPPED', preheating: 'stopped', since: world.now() })
    const content = `${reason}，已停止策略并撤销在途委托`
    recordRiskEvent(world, unit, { type: 'EMERGENCY_STOP', status: 'RESOLVED', content })
    world.logUnit(unit, 'LIFECYCLE', content, 2)
  }
}
