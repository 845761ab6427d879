import { requireConnected } from './connections'
import { cents } from './money'
import type { Unit } from './state'
import { removeUnit } from './accounts'
import { Refusal, type World } from './world'

const START_MS = 2000
const STOP_MS = 1000
const PREPARE_MS = 5000
const NEW_UNIT_CAPITAL = 500_000

/** The workflow was edited since the strategy was bound to it. */
const WORKFLOW_DRIFT = 4102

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
  const tradeMode = checkedTradeMode(form)
  const { units } = world.state
  const allocatedCapital = cents(Math.max(0, Math.min(NEW_UNIT_CAPITAL, account.cash)))
  account.cash = cents(account.cash - allocatedCapital)
  const unit: Unit = {
    id: Math.max(3000, ...units.map(({ id }) => id)) + 1,
    strategyId: Math.max(500, ...units.map(({ strategyId }) => strategyId)) + 1,
    accountId: account.id,
    name: form.name.trim(),
    workflowId: workflow.id,
    workflowRevision: workflow.revision,
    tradeMode,
    run: 'STOPPED',
    since: world.now(),
    preheating: 'stopped',
    allocatedCapital,
    closedProfit: 0,
    closedToday: 0,
  }
  units.push(unit)
  world.log(`strategy:${unit.strategyId}`, `实盘已创建，绑定工作流「${workflow.name}」`)
  return unit
}

export function updateStrategy(world: World, unit: Unit, form: StrategyForm): void {
  if (unit.run !== 'STOPPED') throw new Refusal('请先停止实盘运行，再进行编辑操作')
  const account = world.accountByCode(form.accountId)
  if (account.id !== unit.accountId && world.state.positions.some(({ unitId }) => unitId === unit.id))
    throw new Refusal('该实盘仍有持仓，不能更换期货账号')
  const workflow = world.workflow(form.strategyId)
  unit.tradeMode = checkedTradeMode(form)
  if (account.id !== unit.accountId) {
    const money = unit.allocatedCapital + unit.closedProfit
    const former = world.account(unit.accountId)
    former.cash = cents(former.cash + money)
    account.cash = cents(account.cash - money)
    unit.accountId = account.id
  }
  unit.name = form.name.trim()
  unit.workflowId = workflow.id
  unit.workflowRevision = workflow.revision
  world.log(`strategy:${unit.strategyId}`, '实盘设置已保存')
}

function checkedTradeMode({ tradeMode, riskAcknowledged, name }: StrategyForm): Unit['tradeMode'] {
  if (!name?.trim()) throw new Refusal('请输入实盘名称')
  if (tradeMode === 'auto_approved' && !riskAcknowledged) throw new Refusal('请先确认风险提示')
  return tradeMode ?? 'auto_approved'
}

export function deleteStrategy(world: World, unit: Unit): void {
  if (unit.run !== 'STOPPED') throw new Refusal('请先停止实盘，再删除')
  removeUnit(world, unit)
}

/** All or nothing: one changed workflow asks its question before any strategy starts. */
export function startStrategies(world: World, units: Unit[], driftConfirmed: boolean): void {
  const stopped = units.filter(({ run }) => run === 'STOPPED')
  for (const unit of stopped) {
    const account = world.account(unit.accountId)
    if (account.mode === 'DIRECT_CLI') throw new Refusal(`期货账号 ${account.code} 已开启 CLI，启动策略前请先关闭`)
    requireConnected(account)
  }
  const drifted = stopped.filter((unit) => unit.workflowRevision !== world.workflow(unit.workflowId).revision)
  if (drifted.length > 0 && !driftConfirmed) throw new Refusal('工作流内容已发生改变，请确认后启动', WORKFLOW_DRIFT)
  for (const unit of stopped) {
    unit.workflowRevision = world.workflow(unit.workflowId).revision
    unit.error = undefined
    enter(world, unit, 'STARTING')
    world.log(`strategy:${unit.strategyId}`, '正在启动实盘')
  }
}

export function stopStrategies(world: World, units: Unit[]): void {
  for (const unit of units) {
    if (unit.run === 'STOPPED') continue
    enter(world, unit, 'STOPPING')
    world.log(`strategy:${unit.strategyId}`, '正在停止实盘', 2)
  }
}

function enter(world: World, unit: Unit, run: Unit['run']): void {
  unit.run = run
  unit.since = world.now()
}

/** Carries starts, data preparation and stops on when their time has come, and lets running strategies talk. */
export function advanceStrategies(world: World): void {
  for (const unit of world.state.units) {
    const age = world.now() - unit.since
    const subject = `strategy:${unit.strategyId}` as const
    if (unit.run === 'STARTING' && age >= START_MS) {
      enter(world, unit, 'RUNNING')
      unit.preheating = 'preparing'
      world.log(subject, '实盘已启动，正在准备行情数据')
    } else if (unit.run === 'STOPPING' && age >= STOP_MS) {
      enter(world, unit, 'STOPPED')
      unit.preheating = 'stopped'
      world.log(subject, '实盘已停止', 2)
    } else if (unit.run === 'RUNNING' && unit.preheating === 'preparing' && age >= PREPARE_MS) {
      unit.preheating = 'ready'
      world.log(subject, '行情数据已就绪，开始监听信号')
    } else if (unit.run === 'RUNNING' && Math.random() < 0.08) {
      talk(world, unit)
    }
  }
}

function talk(world: World, unit: Unit): void {
  const subject = `strategy:${unit.strategyId}` as const
  const position = world.state.positions.find(({ unitId }) => unitId === unit.id)
  if (!position) return world.log(subject, '本轮计算完成，暂无交易信号', 3)
  const price = world.state.prices[position.symbol]
  const lines: [string, 1 | 2 | 3][] = [
    [`${position.symbol} 最新价 ${price}，目标持仓不变`, 1],
    [`本轮计算完成，用时 ${40 + Math.floor(Math.random() * 90)} 毫秒`, 3],
    [`${position.symbol} 成交量低于近期均值，信号权重下调`, 2],
  ]
  if (Math.random() < 0.1) return world.log(subject, summaryTable(position.symbol, position.quantity, price), 1, true)
  const [message, level] = lines[Math.floor(Math.random() * lines.length)]
  world.log(subject, message, level)
}

const summaryTable = (symbol: string, quantity: number, price: number) =>
  `<table><thead><tr><th>合约</th><th>持仓</th><th>最新价</th></tr></thead>` +
  `<tbody><tr><td>${symbol}</td><td>${quantity} 手</td><td>${price}</td></tr></tbody></table>`
