/*
 * Pads a world with bulk accounts, units and positions. Both functions count what is already there
 * and add just the shortfall, so a target that has been reached adds nothing. Extra accounts get
 * their single lot written straight into the state, without an order or trade, while extra
 * positions of a unit go through bookTrade like other demo trades.
 */
import { INSTRUMENTS } from '../world/instruments'
import { instructionFor, positionsIn, unitLots } from '../world/positions'
import { DEFAULT_THRESHOLDS } from '../world/risk'
import type { Account } from '../world/state'
import { timeText } from '../world/time'
import { addUnit } from '../world/units'
import type { World } from '../world/world'
import { bookTrade } from './history'

const CROWD_UNIT_CAPITAL = 5_000_000

/** Stable connection states, assigned in turn. */
const STATES: Account['connection']['state'][] = ['CONNECTED', 'CONNECTED', 'DISCONNECTED', 'CONNECTED', 'FAILED']

/** Adds accounts with very long names until there are `count`. */
export function fillAccounts(world: World, count: number): void {
  const { accounts, lots, prices } = world.state
  const now = world.now()
  for (let number = accounts.length + 1; number <= count; number++) {
    // One above the highest id, not the running number: with ids 1 and 5 the third account gets 6.
    // The 0 covers an empty list.
    const id = Math.max(0, ...accounts.map((account) => account.id)) + 1
    // Number 7 gives index 2, DISCONNECTED, and number 9 gives index 4, FAILED.
    const state = STATES[number % STATES.length]
    accounts.push({
      id,
      code: String(70_000_000 + number),
      name: `华东量化多策略商品期货跨期对冲增强三号私募证券投资基金 ${number}`,
      password: 'demo-pass',
      companyName: '东港期货',
      productInfo: 'vko_corvane_1.0',
      brokerId: '6090',
      tradeServerUrl: 'tcp://180.0.2.11:41205',
      marketServerUrl: 'tcp://180.0.2.11:41213',
      mode: 'PARTITIONED',
      connection: {
        state,
        since: now,
        syncedAt: now,
        connectedAt: state === 'CONNECTED' ? timeText(now) : undefined,
        disconnectedAt: state === 'DISCONNECTED' ? timeText(now) : undefined,
        error: state === 'FAILED' ? 'CTP：不合法的登录，请检查账号和密码' : undefined,
      },
      sharedCoordination: false,
      cash: 800_000 + number * 1234.56,
      formerProfit: (number % 7) * 5200 - 12_000,
      thresholds: { ...DEFAULT_THRESHOLDS },
    })
    const { symbol } = INSTRUMENTS[number % INSTRUMENTS.length]
    const direction = number % 2 ? 'LONG' : 'SHORT'
    lots.push({
      id: world.nextId(),
      accountId: id,
      symbol,
      direction,
      quantity: 1,
      openedAt: now,
      openPrice: prices[symbol],
    })
  }
}

/** Adds running units until the account has `count`, and positions until its first unit has `positions`. */
export function fillUnits(world: World, account: Account, count: number, positions: number): void {
  const { state } = world
  for (let number = world.unitsOf(account).length + 1; number <= count; number++) {
    // Cash grows by the same amount as the unit's capital, so three new units bring 15,000,000
    // into the account.
    account.cash += CROWD_UNIT_CAPITAL
    const name = `跨品种多周期趋势跟踪与期限结构增强组合 ${number}`
    const unit = addUnit(world, account, {
      name,
      workflow: state.workflows[0],
      tradeMode: 'auto_approved',
      capital: CROWD_UNIT_CAPITAL,
    })
    Object.assign(unit, { run: 'RUNNING', preheating: 'ready' })
  }
  // The account must have a unit by now, so count has to be at least 1 if it started with none.
  const [unit] = world.unitsOf(account)
  const held = positionsIn(state, unitLots(state, unit))
  const unheld = INSTRUMENTS.filter(({ symbol }) => !held.some((position) => position.symbol === symbol))
  // The cheapest contracts, so that the margin stays within the unit's equity.
  unheld.sort((one, other) => one.price * one.multiplier - other.price * other.multiplier)
  // The lower bound of 0 matters because a negative end would make slice count from the back and
  // book nearly every contract. Directions alternate, starting with LONG. When fewer unheld
  // instruments are left than wanted, the unit ends up with fewer positions.
  unheld
    .slice(0, Math.max(0, positions - held.length))
    .forEach(({ symbol }, index) => bookTrade(world, unit, instructionFor(symbol, index % 2 ? 'SHORT' : 'LONG', 1)))
}
