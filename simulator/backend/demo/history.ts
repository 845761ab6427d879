/*
 * Queues the demo's past: daily round trips, today's trades, log lines and incidents. The
 * schedulers pick times, symbols and sizes right away, using createdAt as the present, and hand
 * callbacks to a Schedule; the callbacks change the world later, when they are played in time
 * order. Trades run through bookTrade, which takes an instruction from leg to order to fill in one
 * go. Accounts and units must exist before incidents are scheduled.
 */
import { closeDifference, ignoreDifference, raiseDifference } from '../world/differences'
import { endOrder, fillOrder, instructionText, placeOrder, recordLeg } from '../world/execution'
import { instructionFor, notional, signOf } from '../world/positions'
import { priceAt, seededRandom } from '../world/prices'
import type { Direction, Instruction, LogCategory, LogLevel } from '../world/records'
import { recordRiskEvent, recordSelfTrade } from '../world/risk'
import type { Unit } from '../world/state'
import { DAY_MS, HOUR_MS, dayStart, dayText, intradayStart, isWeekend } from '../world/time'
import type { World } from '../world/world'
import type { DemoUnit } from './units'

export const HISTORY_DAYS = 130

/** Collects past events; they are played in order of time once all are known. */
export type Schedule = (time: number, event: () => void) => void

const ACCOUNT_LINES: [string, LogLevel][] = [
  ['资金和持仓已同步', 1],
  ['行情前置心跳正常', 3],
  ['结算单已确认', 1],
  ['交易前置响应变慢，已用时 1.8 秒', 2],
  ['查询频率超过柜台限制，稍后重试', 4],
]

const STRATEGY_LINES: [string, LogLevel, LogCategory][] = [
  ['本轮计算完成，目标持仓不变', 1, 'SIGNAL'],
  ['行情数据已就绪', 1, 'LIFECYCLE'],
  ['本轮计算完成，用时 73 毫秒', 3, 'SIGNAL'],
  ['成交量低于近期均值，信号权重下调', 2, 'SIGNAL'],
  ['委托未在 5 秒内成交，已撤单重报', 2, 'ORDER'],
  ['信号计算超时，已跳过本轮', 4, 'SIGNAL'],
]

/** Books a trade without the pre-trade checks. */
export function bookTrade(world: World, unit: Unit, instruction: Instruction, internal?: boolean): void {
  // A signal_only unit also gets AUTO_EXECUTION here, which applies to its trades from earlier
  // days.
  const leg = recordLeg(
    world,
    unit,
    instruction,
    unit.tradeMode === 'confirm_required' ? 'MANUAL_CONFIRM' : 'AUTO_EXECUTION',
  )
  // Set before the order is placed and filled, so both steps receive a leg that already carries
  // the mark.
  leg.internal = internal
  fillOrder(world, placeOrder(world, unit, leg))
}

/** The time at which this share of today's session had passed. */
function earlierToday(now: number, share: number): number {
  // Midnight is the lower bound, so a session that began the evening before does not push events
  // into yesterday.
  const start = Math.max(intradayStart(now), dayStart(dayText(now)))
  // With a start at 09:00 and now at 11:00, a share of 0.5 gives 10:00. Shares below 1 never land
  // after now.
  return Math.ceil(start + (now - start) * share)
}

/** Midnight of each past weekday, oldest first. */
function pastWeekdays(now: number): number[] {
  // Runs from 129 days ago to yesterday; today is left out because its events come from
  // earlierToday.
  const days = Array.from({ length: HISTORY_DAYS - 1 }, (_, index) => now - (HISTORY_DAYS - 1 - index) * DAY_MS)
  return days.filter((time) => !isWeekend(time)).map((time) => dayStart(dayText(time)))
}

/** One round trip a day, its direction chosen in hindsight so that the unit ends near its intended profit. */
export function scheduleTrading(world: World, at: Schedule, unit: Unit, demo: DemoUnit): void {
  const { state } = world
  const now = state.createdAt
  // A positive change opens lots in the direction, a negative one closes them.
  const trade = (time: number, symbol: string, direction: Direction, change: number) =>
    at(time, () => bookTrade(world, unit, instructionFor(symbol, direction, change)))
  const days = pastWeekdays(now)
  let profit = 0
  // A trip closes on the weekday after it opens. Leaving out the last two days means the final
  // trip closes on the last weekday but one, and the last weekday is free for opening the current
  // positions.
  days.slice(0, -2).forEach((day, index) => {
    // Each draw number has its own seed, so the history repeats exactly for the same unit. Draws
    // must stay below 10, or they would run into the seeds of the next unit id.
    const random = (draw: number) => seededRandom(unit.id * 10 + draw, index)
    // Squaring favours the front of the list: of five positions, the first is chosen for any draw
    // below about 0.447.
    const [symbol] = demo.positions[Math.floor(random(0) ** 2 * demo.positions.length)]
    // Opens between 09:06 and 11:24, and closes the next weekday between 13:36 and 14:54.
    const opened = day + Math.round((9.1 + 2.3 * random(1)) * HOUR_MS)
    const closed = days[index + 1] + Math.round((13.6 + 1.3 * random(2)) * HOUR_MS)
    const price = priceAt(state, symbol, opened)
    // Aims at one to two times the capital. With 1,000,000, a draw of 0.5 and 400,000 per lot,
    // 3.75 rounds to 4 lots.
    const quantity = Math.max(
      1,
      Math.round((demo.capital * (1 + random(3))) / notional({ symbol, quantity: 1 }, price)),
    )
    // The result of a long trade; a short one earns the opposite.
    const gain = notional({ symbol, quantity }, priceAt(state, symbol, closed) - price)
    // Below the target so far the chance to win is 0.8, otherwise 0.3. For a profit of 362,000
    // over 92 weekdays, the target at index 41 is 46/92 of it, or 181,000.
    const wins = random(4) < (profit < (demo.profit * (index + 5)) / days.length ? 0.8 : 0.3)
    // Reads as wins === (gain > 0): a win on a falling price is SHORT, and so is a loss on a
    // rising one.
    const direction = wins === gain > 0 ? 'LONG' : 'SHORT'
    profit += gain * signOf(direction)
    trade(opened, symbol, direction, quantity)
    trade(closed, symbol, direction, -quantity)
  })
  demo.positions.forEach(([symbol, direction, quantity], index) => {
    const tradesToday = demo.run === 'RUNNING' && demo.tradeMode !== 'signal_only'
    // For 5 lots, added is 1 and extra is 2: 4 lots open on the last weekday, 1 joins early today,
    // then 2 are bought and sold again, which leaves 5.
    const added = tradesToday ? Math.floor(quantity / 3) : 0
    const extra = Math.ceil(quantity / 4)
    trade(days.at(-1)! + 9.5 * HOUR_MS + index * 437_000, symbol, direction, quantity - added)
    if (added) trade(earlierToday(now, 0.08 + index * 0.03), symbol, direction, added)
    for (const [share, change] of [
      [0.3 + index * 0.05, extra],
      [0.66 + index * 0.04, -extra],
    ]) {
      const time = earlierToday(now, share)
      if (tradesToday) trade(time, symbol, direction, change)
      else if (demo.run === 'RUNNING')
        at(time, () => recordLeg(world, unit, instructionFor(symbol, direction, change), 'SIGNAL_ONLY'))
    }
  })
  const switched = `下单方式已设为${{ auto_approved: '全自动', signal_only: '仅看信号', confirm_required: '人工确认' }[demo.tradeMode]}`
  at(days.at(-1)! + 14.9 * HOUR_MS, () => world.logUnit(unit, 'TRADE_MODE', switched))
}

export function scheduleLogs(world: World, at: Schedule): void {
  const { accounts, units, createdAt } = world.state
  // Rounds lie 95 seconds apart, the oldest almost two hours back. Account lines join for the last
  // 46 rounds only.
  for (let age = 70; age > 0; age--) {
    const [accountLine, accountLevel] = ACCOUNT_LINES[(age * 7) % ACCOUNT_LINES.length]
    const [line, level, category] = STRATEGY_LINES[age % STRATEGY_LINES.length]
    at(createdAt - age * 95_000, () => {
      if (age <= 46) for (const { id } of accounts) world.log(`account:${id}`, accountLine, accountLevel)
      for (const unit of units) world.logUnit(unit, category, line, level)
    })
  }
}

/** What fills the signal, netting and risk pages. */
export function scheduleIncidents(world: World, at: Schedule): void {
  const { state } = world
  const today = (share: number, event: () => void) => at(earlierToday(state.createdAt, share), event)
  // Taken by place in state.units, so reordering MAIN_UNITS or the accounts would give these
  // incidents to other units.
  const [copper, steel, , energy, metals, meal] = state.units

  pastWeekdays(state.createdAt)
    .slice(-12)
    .forEach((day, index) => {
      const [unit, symbol] = index % 2 ? [copper, 'CU2603'] : [steel, 'RB2605']
      const order = instructionFor(symbol, index % 3 ? 'LONG' : 'SHORT', 1 + (index % 4))
      at(day + 10.7 * HOUR_MS + index * 83_000, () =>
        recordSelfTrade(world, unit, { ...order, manual: index % 4 === 0, deferred: index % 3 === 0 }),
      )
      // Raised and settled in the same event, so none of these older differences stays open.
      at(day + 14.1 * HOUR_MS + index * 61_000, () => {
        const difference = raiseDifference(world, unit, order)
        if (index % 3) ignoreDifference(world, difference)
        else closeDifference(world, difference, 'SUPERSEDED')
      })
    })

  today(0.04, () => {
    const content = '连续 5 笔委托失败，已停止策略并撤销在途委托'
    recordRiskEvent(world, energy, { type: 'EMERGENCY_STOP', status: 'RESOLVED', content })
  })
  today(0.27, () => {
    const leg = recordLeg(world, copper, instructionFor('CU2603', 'LONG', 320), 'AUTO_EXECUTION')
    const reason = '超过单笔委托手数上限 300 手'
    // Placed but never filled, which is why bookTrade is not used; 320 lots exceed the 300 named
    // in the reason.
    endOrder(world, placeOrder(world, copper, leg), 'REJECTED', reason)
    recordRiskEvent(world, copper, { type: 'ORDER_REJECTED', content: `${instructionText(leg)}，${reason}` })
  })
  today(0.37, () =>
    recordSelfTrade(world, steel, { ...instructionFor('RB2605', 'LONG', 4), manual: false, deferred: false }),
  )
  today(0.52, () =>
    recordSelfTrade(world, copper, { ...instructionFor('CU2603', 'LONG', -1), manual: true, deferred: true }),
  )

  // The account comes from the first unit, so all units passed in must belong to one account. The
  // price is read when the event plays.
  const hedge = (units: Unit[], symbol: string, quantity: number) => {
    const record = { accountId: units[0].accountId, unitIds: units.map(({ id }) => id), symbol, quantity }
    state.hedges.push({ ...record, id: world.nextId(), occurredAt: world.now(), price: state.prices[symbol] })
  }
  today(0.08, () => hedge([copper], 'CU2603', 2))
  today(0.58, () => {
    // Opposite one-lot trades cancel out within the account, and the hedge record then names both
    // units.
    bookTrade(world, copper, instructionFor('CU2603', 'LONG', 1), true)
    bookTrade(world, metals, instructionFor('CU2603', 'SHORT', 1), true)
    hedge([copper, metals], 'CU2603', 1)
  })

  today(0.86, () => raiseDifference(world, steel, instructionFor('RB2605', 'SHORT', 4)))
  today(0.88, () => raiseDifference(world, copper, instructionFor('CU2603', 'LONG', 1)))
  today(0.9, () => raiseDifference(world, copper, instructionFor('AL2603', 'LONG', 2), 'SIGNAL_LEG'))
  // The 35% in the text repeats the marginRatioLimit of the hedging account in demo.ts; change
  // them together.
  today(0.93, () =>
    recordRiskEvent(world, meal, { type: 'NEAR_THRESHOLD', unitId: undefined, content: '保证金占比已接近上限 35%' }),
  )

  // Each inner list is one signal whose legs share a signalId. The first and third reduce short
  // positions that the unit holds by then.
  const waitingSignals = [
    [instructionFor('AG2604', 'SHORT', -1)],
    [instructionFor('AU2604', 'LONG', 1), instructionFor('AG2604', 'SHORT', 1)],
    [instructionFor('CU2603', 'SHORT', -1)],
  ]
  waitingSignals.forEach((legs, index) =>
    today(0.95 + index * 0.015, () => {
      const signalId = world.nextId()
      for (const leg of legs) recordLeg(world, metals, leg, 'MANUAL_CONFIRM', signalId)
    }),
  )

  today(0.8, () => {
    const issue = { accountId: copper.accountId, observedAt: world.now() }
    state.issues.push(
      {
        ...issue,
        id: 71,
        type: 'ACCOUNT_TRADE_WITHOUT_ASSET_TRADE',
        status: 'OPEN',
        note: '柜台有 1 手 AU2604 多头成交未对应到任何资产单元',
        unbooked: { symbol: 'AU2604', quantity: 1 },
      },
      {
        ...issue,
        id: 72,
        type: 'UNKNOWN_ORDER',
        status: 'ACKNOWLEDGED',
        note: 'TA605 一笔委托未收到柜台回报，等待结算单核实',
      },
    )
  })
}
