/*
 * Lets a unit's agent propose groups of orders that trade only after the user confirms. Groups
 * wait in state.tradeGroups; advanceTradeGroups drops the lapsed ones and makes new proposals for
 * running units in confirm_required mode. decideTradeGroup takes a group off the list and, if it
 * was confirmed, sends each order through recordLeg and executeLeg.
 */
import { recordLeg } from './execution'
import type { Instruction, TradeGroup } from './records'
import { executeLeg } from './signals'
import type { Unit } from './state'
import { Refusal, type World } from './world'

const FIRST_PROPOSAL_MS = 20_000
const NEXT_PROPOSAL_MS = 240_000
const CONFIRM_MS = 90_000

/**
 * Groups refer to these arrays directly, so editing a group's orders would alter later proposals
 * as well.
 */
const PROPOSALS: TradeGroup['orders'][] = [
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
export function proposeTradeGroup(world: World, unit: Unit, confirmMs = CONFIRM_MS, proposal = 0): TradeGroup {
  const now = world.now()
  const number = world.nextId()
  const group: TradeGroup = {
    id: `tg-${number}`,
    unitId: unit.id,
    createdAt: now,
    expiresAt: now + confirmMs,
    orders: PROPOSALS[proposal],
  }
  world.state.tradeGroups.push(group)
  world.logUnit(unit, 'SIGNAL', `智能体提出 ${group.orders.length} 笔交易，等待确认`, 2)
  return group
}

export function decideTradeGroup(world: World, id: string, confirmed: boolean): void {
  const { state } = world
  const group = state.tradeGroups.find((other) => other.id === id)
  // The deadline counts even for a group with staysListed, which can remain visible after it can
  // no longer be decided.
  if (!group || isExpired(group, world.now())) throw new Refusal('该交易组已失效或已处理')
  // Removed before any order is sent, so a second decision on the same id is refused instead of
  // trading twice.
  state.tradeGroups = state.tradeGroups.filter((other) => other !== group)
  const unit = state.units.find((candidate) => candidate.id === group.unitId)
  if (!unit) throw new Refusal('实盘不存在')
  world.logUnit(unit, 'SIGNAL', confirmed ? '交易组已确认，开始报单' : '交易组已拒绝', confirmed ? 1 : 2)
  if (!confirmed) return
  const signalId = world.nextId()
  for (const { symbol, action, amount: quantity } of group.orders) {
    // The action holds both parts: "sell_open" gives side SELL and offset OPEN.
    const side = action.startsWith('buy') ? 'BUY' : 'SELL'
    const instruction: Instruction = { symbol, side, offset: action.endsWith('open') ? 'OPEN' : 'CLOSE', quantity }
    executeLeg(world, unit, recordLeg(world, unit, instruction, 'MANUAL_CONFIRM', signalId))
  }
}

/**
 * The deadline itself already counts as expired; a group without one never expires.
 */
const isExpired = ({ expiresAt }: TradeGroup, now: number) => expiresAt !== undefined && expiresAt <= now

export function awaitingTradeGroups(world: World): TradeGroup[] {
  return world.state.tradeGroups.filter((group) => group.staysListed || !isExpired(group, world.now()))
}

export function advanceTradeGroups(world: World): void {
  const { state } = world
  const now = world.now()
  for (const group of state.tradeGroups.filter((other) => !other.staysListed && isExpired(other, now))) {
    state.tradeGroups = state.tradeGroups.filter((other) => other !== group)
    const unit = state.units.find((candidate) => candidate.id === group.unitId)
    if (unit) world.logUnit(unit, 'SIGNAL', '交易组未在规定时间内确认，已失效', 2)
  }
  for (const unit of state.units) {
    if (unit.run !== 'RUNNING' || unit.tradeMode !== 'confirm_required') {
      // Forgetting the time makes a unit that returns to this mode wait the short first delay
      // again.
      unit.nextTradeGroupAt = undefined
    } else if (unit.nextTradeGroupAt === undefined) {
      unit.nextTradeGroupAt = now + FIRST_PROPOSAL_MS
    } else if (unit.nextTradeGroupAt <= now) {
      // The clock picks the proposal: at 960,000 ms, 4 % 3 = 1 gives the second one. With
      // autoSignals off the turn is skipped, yet the next time is still set.
      if (state.autoSignals)
        proposeTradeGroup(world, unit, CONFIRM_MS, Math.floor(now / NEXT_PROPOSAL_MS) % PROPOSALS.length)
      unit.nextTradeGroupAt = now + NEXT_PROPOSAL_MS
    }
  }
}
