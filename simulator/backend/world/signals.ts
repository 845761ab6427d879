import { execute } from './execution'
import type { SignalGroup, Unit } from './state'
import { Refusal, type World } from './world'

const FIRST_SIGNAL_MS = 20_000
const NEXT_SIGNAL_MS = 240_000
const CONFIRM_MS = 90_000

const PROPOSALS: SignalGroup['orders'][] = [
  [
    { requestId: '1', symbol: 'AU2604', action: 'buy_open', amount: 1, remark: '金银比回落至均值下方，补回黄金多头' },
    { requestId: '2', symbol: 'AG2604', action: 'sell_open', amount: 1, remark: '与黄金多头对冲' },
  ],
  [{ requestId: '1', symbol: 'AG2604', action: 'buy_close', amount: 1, remark: '白银空头部分止盈' }],
  [
    { requestId: '1', symbol: 'AU2604', action: 'sell_close', amount: 1, remark: '比价到达目标，兑现黄金多头' },
    { requestId: '2', symbol: 'AG2604', action: 'buy_close', amount: 1 },
  ],
]

/** The agent of a strategy proposes trades that wait for the user until a deadline. */
export function raiseSignal(world: World, unit: Unit, confirmMs = CONFIRM_MS): SignalGroup {
  const now = world.now()
  const number = world.nextId()
  const group: SignalGroup = {
    id: `tg-${number}`,
    unitId: unit.id,
    createdAt: now,
    expiresAt: now + confirmMs,
    orders: PROPOSALS[number % PROPOSALS.length],
  }
  world.state.signals.push(group)
  world.log(`strategy:${unit.strategyId}`, `智能体提出 ${group.orders.length} 笔交易，等待确认`, 2)
  return group
}

export function settleSignal(world: World, id: string, confirmed: boolean): void {
  const { state } = world
  const group = state.signals.find((signal) => signal.id === id)
  if (!group || isExpired(group, world.now())) throw new Refusal('该交易组已失效或已处理')
  state.signals = state.signals.filter((signal) => signal !== group)
  const unit = state.units.find((candidate) => candidate.id === group.unitId)
  if (!unit) throw new Refusal('实盘不存在')
  world.log(`strategy:${unit.strategyId}`, confirmed ? '交易组已确认，开始报单' : '交易组已拒绝', confirmed ? 1 : 2)
  if (confirmed) group.orders.forEach(({ symbol, action, amount }) => execute(world, unit, symbol, action, amount))
}

const isExpired = ({ expiresAt }: SignalGroup, now: number) => expiresAt !== undefined && expiresAt <= now

export function awaitingSignals(world: World): SignalGroup[] {
  return world.state.signals.filter((group) => !isExpired(group, world.now()))
}

export function advanceSignals(world: World): void {
  const { state } = world
  const now = world.now()
  for (const group of state.signals.filter((signal) => isExpired(signal, now))) {
    state.signals = state.signals.filter((signal) => signal !== group)
    const unit = state.units.find((candidate) => candidate.id === group.unitId)
    if (unit) world.log(`strategy:${unit.strategyId}`, '交易组未在规定时间内确认，已失效', 2)
  }
  for (const unit of state.units) {
    if (unit.run !== 'RUNNING' || unit.tradeMode !== 'confirm_required') {
      unit.nextSignalAt = undefined
    } else if (unit.nextSignalAt === undefined) {
      unit.nextSignalAt = now + FIRST_SIGNAL_MS
    } else if (unit.nextSignalAt <= now) {
      raiseSignal(world, unit)
      unit.nextSignalAt = now + NEXT_SIGNAL_MS
    }
  }
}
