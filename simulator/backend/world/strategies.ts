/*
 * Creates, edits and deletes live strategies and drives their run cycle. Requests to start or stop
 * only set STARTING or STOPPING; advanceStrategies, called on each tick, completes the step once
 * enough time has passed since unit.since. A started unit is RUNNING but still prepares data, and
 * it enters the market only when preheating turns ready. Because the waits are measured from
 * unit.since, run changes here go through setRunState.
 */
import { requireConnected } from './connections'
import { unitFigures } from './money'
import { cents, positionsIn, unitLots } from './positions'
import { enterIfFlat } from './signals'
import type { Unit } from './state'
import { removeUnit } from './accounts'
import { addUnit } from './units'
import { Refusal, type World } from './world'

const START_MS = 2000
const STOP_MS = 1000
/**
 * Counted from the moment the unit became RUNNING, so a start needs at least 2 s + 5 s before
 * signals can begin.
 */
const PREPARE_MS = 5000
const NEW_UNIT_CAPITAL = 500_000

/** The workflow was edited since the strategy was bound to it. */
const WORKFLOW_DRIFT = 4102

/**
 * The ids are not those of a Unit: accountId is looked up as the account's code, and strategyId
 * names a workflow.
 */
export interface StrategyForm {
  accountId: string
  strategyId: string
  name: string
  tradeMode?: Unit['tradeMode']
  riskAcknowledged?: boolean
}

export function createStrategy(world: World, form: StrategyForm): Unit {
  const account = world.accountByCode(form.accountId)
  const workflow = world.workflow(form.strategyId)
  // Must come before form.name is trimmed below, since it also refuses a missing name.
  const tradeMode = validTradeMode(form, 'auto_approved')
  // Takes what the account has, up to the limit: cash of 320,000 gives 320,000, cash of 2,000,000
  // gives 500,000, and negative cash gives 0.
  const capital = cents(Math.max(0, Math.min(NEW_UNIT_CAPITAL, account.cash)))
  return addUnit(world, account, { name: form.name.trim(), workflow, tradeMode, capital })
}

export function updateStrategy(world: World, unit: Unit, form: StrategyForm): void {
  if (unit.run !== 'STOPPED') throw new Refusal('请先停止实盘运行，再进行编辑操作')
  const account = world.accountByCode(form.accountId)
  // Read before anything moves, because the transfer below needs the figures as they stood on the
  // former account.
  const { equity, cumulativeProfit, positions } = unitFigures(world.state, unit)
  if (account.id !== unit.accountId && positions.length > 0) throw new Refusal('该实盘仍有持仓，不能更换期货账号')
  const workflow = world.workflow(form.strategyId)
  // The last check that can refuse the form; it throws before the assignment, so a refused form
  // leaves the unit and both accounts unchanged.
  unit.tradeMode = validTradeMode(form, unit.tradeMode)
  if (account.id !== unit.accountId) {
    const former = world.account(unit.accountId)
    // The former account gets the unit's equity as cash and the new one pays for it. With equity
    // 510,000 and profit 10,000, cash shifts by 510,000 and formerProfit by 10,000, in opposite
    // directions on the two accounts.
    former.cash = cents(former.cash + equity)
    account.cash = cents(account.cash - equity)
    // The unit's history moves with it, but its profit was made on the former account.
    former.formerProfit = cents(former.formerProfit + cumulativeProfit)
    account.formerProfit = cents(account.formerProfit - cumulativeProfit)
    // Orders are not in this list and keep the account they were placed on.
    for (const record of [...world.state.lots, ...world.state.differences])
      if (record.unitId === unit.id) record.accountId = account.id
    unit.accountId = account.id
  }
  unit.name = form.name.trim()
  unit.workflowId = workflow.id
  // Saving adopts the current revision, so the next start asks for confirmation only if the
  // workflow changes again.
  unit.workflowRevision = workflow.revision
  world.logUnit(unit, 'LIFECYCLE', '实盘设置已保存')
}

/**
 * Checks the name as well as the mode. A form without a mode keeps the one passed as present.
 */
function validTradeMode({ tradeMode, riskAcknowledged, name }: StrategyForm, present: Unit['tradeMode']) {
  if (!name?.trim()) throw new Refusal('请输入实盘名称')
  if (tradeMode === 'auto_approved' && !riskAcknowledged) throw new Refusal('请先确认风险提示')
  return tradeMode ?? present
}

export function deleteStrategy(world: World, unit: Unit): void {
  if (unit.run !== 'STOPPED') throw new Refusal('请先停止实盘，再删除')
  removeUnit(world, unit)
}

/** All or nothing: a changed workflow needs confirmation before any strategy starts. */
export function startStrategies(world: World, units: Unit[], driftConfirmed: boolean): void {
  // Units in any other run state are passed over silently, so repeating a request does not restart
  // them.
  const stopped = units.filter(({ run }) => run === 'STOPPED')
  // Checks every unit before the loop further down changes one; merging the two loops could leave
  // some units started when a later one is refused.
  for (const unit of stopped) {
    const account = world.account(unit.accountId)
    if (account.mode === 'DIRECT_CLI') throw new Refusal(`期货账号 ${account.code} 已开启 CLI，启动策略前请先关闭`)
    requireConnected(account)
  }
  const drifted = stopped.filter((unit) => unit.workflowRevision !== world.workflow(unit.workflowId).revision)
  if (drifted.length > 0 && !driftConfirmed) throw new Refusal('工作流内容已发生改变，请确认后启动', WORKFLOW_DRIFT)
  for (const unit of stopped) {
    // Stores the confirmed revision, otherwise the same change would need confirming at each
    // start.
    unit.workflowRevision = world.workflow(unit.workflowId).revision
    unit.error = undefined
    setRunState(world, unit, 'STARTING')
    world.logUnit(unit, 'LIFECYCLE', '正在启动实盘')
  }
}

export function stopStrategies(world: World, units: Unit[]): void {
  for (const unit of units) {
    // A unit that is still STARTING is stopped too; its start is then never completed, because
    // advanceStrategies goes by the run state.
    if (unit.run === 'STOPPED') continue
    setRunState(world, unit, 'STOPPING')
    world.logUnit(unit, 'LIFECYCLE', '正在停止实盘', 2)
  }
}

function setRunState(world: World, unit: Unit, run: Unit['run']): void {
  unit.run = run
  unit.since = world.now()
}

/** Completes starts, data preparation and stops when they are due, and lets running strategies log. */
export function advanceStrategies(world: World): void {
  for (const unit of world.state.units) {
    const age = world.now() - unit.since
    if (unit.run === 'STARTING' && age >= START_MS) {
      finishStart(world, unit)
    } else if (unit.run === 'STOPPING' && age >= STOP_MS) {
      setRunState(world, unit, 'STOPPED')
      unit.preheating = 'stopped'
      world.logUnit(unit, 'LIFECYCLE', '实盘已停止', 2)
    } else if (unit.run === 'RUNNING' && unit.preheating === 'preparing' && age >= PREPARE_MS) {
      // A tick takes a unit through one branch only, so start and preparation never complete
      // together.
      finishPreheating(world, unit)
    } else if (unit.run === 'RUNNING' && world.state.autoSignals && Math.random() < 0.08) {
      logRoutineLine(world, unit)
    }
  }
}

/** Applies the failure that was planned for this stage, once. */
function failsAt(world: World, unit: Unit, stage: 'start' | 'preheating'): boolean {
  if (unit.startFailure?.stage !== stage) return false
  unit.error = unit.startFailure.reason
  // Cleared after the reason is copied, so the following start is not hit by the same failure.
  unit.startFailure = undefined
  world.logUnit(unit, 'LIFECYCLE', `${stage === 'start' ? '启动' : '数据准备'}失败：${unit.error}`, 4)
  return true
}

function finishStart(world: World, unit: Unit): void {
  if (failsAt(world, unit, 'start')) return setRunState(world, unit, 'STOPPED')
  setRunState(world, unit, 'RUNNING')
  unit.preheating = 'preparing'
  world.logUnit(unit, 'LIFECYCLE', '实盘已启动，正在准备行情数据')
}

function finishPreheating(world: World, unit: Unit): void {
  // After a failure the unit stays RUNNING, but advanceSignals skips it because preheating is not
  // ready.
  unit.preheating = failsAt(world, unit, 'preheating') ? 'failed' : 'ready'
  if (unit.preheating === 'failed') return
  world.logUnit(unit, 'LIFECYCLE', '行情数据已就绪，开始监听信号')
  // Drops a due time left from an earlier run, which could fire at once; advanceSignals then
  // schedules a full interval. The entry below needs preheating to be ready already.
  unit.nextSignalAt = undefined
  enterIfFlat(world, unit)
}

function logRoutineLine(world: World, unit: Unit): void {
  const [position] = positionsIn(world.state, unitLots(world.state, unit))
  if (!position) return world.logUnit(unit, 'SIGNAL', '本轮计算完成，暂无交易信号', 3)
  const { symbol, quantity, price } = position
  const lines: [string, 1 | 2 | 3][] = [
    [`${symbol} 最新价 ${price}，目标持仓不变`, 1],
    [`本轮计算完成，用时 ${40 + Math.floor(Math.random() * 90)} 毫秒`, 3],
    [`${symbol} 成交量低于近期均值，信号权重下调`, 2],
  ]
  // About one routine line in ten is a table, logged as HTML; the rest are picked evenly from the
  // lines above.
  if (Math.random() < 0.1)
    return world.log(`strategy:${unit.strategyId}`, summaryTable(symbol, quantity, price), 1, { html: true })
  const [message, level] = lines[Math.floor(Math.random() * lines.length)]
  world.logUnit(unit, 'SIGNAL', message, level)
}

export const summaryTable = (symbol: string, quantity: number, price: number) =>
  `<table><thead><tr><th>合约</th><th>持仓</th><th>最新价</th></tr></thead>` +
  `<tbody><tr><td>${symbol}</td><td>${quantity} 手</td><td>${price}</td></tr></tbody></table>`
