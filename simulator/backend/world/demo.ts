/*
 * Builds the first world state from the demo books. Each demo account is added with its units and
 * positions, and figures the books leave out are worked backwards from those they give: opening
 * prices from floating profit, closed profit from equity, and margins from the unit's total. The
 * state object is passed along and filled in place, and ids depend on how much it already holds,
 * so the order of the accounts decides them.
 */
import { BROKERS } from './brokers'
import { cliHistory } from './demo-cli'
import { formerLogs } from './demo-logs'
import { CLI_POSITIONS, HEDGE_UNITS, INDEX_UNITS, MAIN_UNITS, type DemoPosition, type DemoUnit } from './demo-books'
import { instrumentOf, openingPrices } from './instruments'
import { cents } from './money'
import type { Account, Position, WorldState } from './state'
import { dayText, lastAt, timeText } from './time'
import { demoWorkflows } from './workflows'

interface DemoAccount {
  code: string
  name: string
  /**
   * An index into BROKERS, not a brokerId: 3 is the entry whose brokerId is 9999.
   */
  broker: number
  cash: number
  formerProfit: number
  mode?: Account['mode']
  connection: Account['connection']
  units?: DemoUnit[]
  positions?: DemoPosition[]
}

/** The world on the first start of the program. */
export function createDemoWorld(now: number): WorldState {
  const state: WorldState = {
    lastId: 100,
    day: dayText(now),
    marketOpen: true,
    prices: openingPrices(),
    accounts: [],
    units: [],
    positions: [],
    orders: [],
    trades: [],
    signals: [],
    workflows: demoWorkflows(),
    logs: [],
    cliEntry: 'allowed',
    release: {},
  }
  for (const account of demoAccounts(now)) addAccount(state, account, now)
  // Comes after the accounts, because the logs are written for the accounts and units found in the
  // state.
  formerLogs(state, now)
  return state
}

/**
 * Every connection here has a syncedAt, so that logging in again keeps the demo's cash. The
 * account that starts as CONNECTING is carried on by advanceConnections.
 */
function demoAccounts(now: number): DemoAccount[] {
  const connected = (timeOfDay: string): Account['connection'] => {
    const since = lastAt(now, timeOfDay)
    return { state: 'CONNECTED', since, connectedAt: timeText(since), syncedAt: now }
  }
  // Three days earlier, in milliseconds.
  const closed = lastAt(now, '15:16:40') - 3 * 86_400_000
  return [
    {
      code: '88120037',
      name: '主力账户',
      broker: 0,
      cash: 1_218_440.12,
      formerProfit: 70_499.17,
      connection: connected('08:56:12'),
      units: MAIN_UNITS,
    },
    {
      code: '88120052',
      name: '商品对冲账户',
      broker: 0,
      cash: 934_206.55,
      formerProfit: -40_729.65,
      connection: connected('08:56:15'),
      units: HEDGE_UNITS,
    },
    {
      code: '60031874',
      name: '股指账户',
      broker: 2,
      cash: 1_520_300,
      formerProfit: 300,
      connection: { state: 'CONNECTING', since: now, syncedAt: now },
      units: INDEX_UNITS,
    },
    {
      code: '218406',
      name: '策略验证',
      broker: 3,
      cash: 1_000_000,
      formerProfit: 0,
      connection: { state: 'DISCONNECTED', since: closed, disconnectedAt: timeText(closed), syncedAt: closed },
    },
    {
      code: '60032215',
      name: 'AI 交易账户',
      broker: 1,
      cash: 2_386_420.6,
      formerProfit: 84_470.6,
      mode: 'DIRECT_CLI',
      connection: connected('08:57:03'),
      positions: CLI_POSITIONS,
    },
  ]
}

function addAccount(state: WorldState, demo: DemoAccount, now: number): void {
  const broker = BROKERS[demo.broker]
  // The first line is taken whether or not it is marked as default. A broker with an empty server
  // list cannot be used here, as reading its fronts would throw.
  const server = broker.servers[0]
  const id = state.accounts.length + 1
  // Accounts with more than two units get sharedCoordination: the books with five and three units
  // have it, the one with two does not. Brokers with an empty default product fall back to a fixed
  // text.
  state.accounts.push({
    id,
    code: demo.code,
    name: demo.name,
    password: 'demo-pass',
    companyName: broker.companyName,
    productInfo: broker.defaultProductInfo || 'vko_corvane_1.0',
    brokerId: broker.brokerId,
    tradeServerUrl: server.tradeFront,
    marketServerUrl: server.marketFront,
    mode: demo.mode ?? 'PARTITIONED',
    connection: demo.connection,
    sharedCoordination: (demo.units?.length ?? 0) > 2,
    cash: demo.cash,
    formerProfit: demo.formerProfit,
  })
  demo.units?.forEach((unit) => addUnit(state, id, unit, now))
  // These positions get no unit id, since they belong to the account itself.
  demo.positions?.forEach((position) => state.positions.push(demoPosition(state, position, id, now)))
  if (demo.mode === 'DIRECT_CLI') {
    const { orders, trades } = cliHistory(id, now)
    state.orders.push(...orders)
    state.trades.push(...trades)
  }
}

function addUnit(state: WorldState, accountId: number, demo: DemoUnit, now: number): void {
  // Counted over all accounts, before the unit is pushed: the first unit of the second account
  // follows five others and gets 3006, with strategy 506.
  const id = 3001 + state.units.length
  // The demo unit must name a workflow that demoWorkflows supplies; otherwise reading its id below
  // throws.
  const workflow = state.workflows.find((candidate) => candidate.id === demo.workflowId)!
  const positions = demo.positions.map((position) => demoPosition(state, position, accountId, now, id))
  // Sum of the margins computed from the contracts, used as the base for the shares.
  const lots = positions.reduce((total, { margin }) => total + margin, 0)
  // The demo tells the unit's whole margin; each position takes its share.
  positions.forEach((position) => (position.margin = cents((position.margin / lots) * demo.margin)))
  // Rounding can leave the shares slightly off the total, and the first position takes the rest:
  // 100 split three ways gives 33.33 each, and the first becomes 33.34. A unit therefore needs at
  // least one position.
  positions[0].margin += cents(demo.margin - positions.reduce((total, { margin }) => total + margin, 0))
  state.positions.push(...positions)
  // closedProfit is what remains so that capital, closed and floating profit add up to the equity.
  // For the first unit: 3,862,410.35 - 3,500,000 - 28,460 = 333,950.35. A drifted unit is bound
  // one revision behind its workflow.
  state.units.push({
    id,
    strategyId: 501 + state.units.length,
    accountId,
    name: demo.name,
    workflowId: workflow.id,
    workflowRevision: demo.drifted ? workflow.revision - 1 : workflow.revision,
    tradeMode: demo.tradeMode,
    run: demo.run,
    since: now,
    preheating: demo.run === 'STOPPED' ? 'stopped' : (demo.preheating ?? 'ready'),
    allocatedCapital: demo.allocatedCapital,
    closedProfit: cents(
      demo.equity - demo.allocatedCapital - demo.positions.reduce((total, [, , , profit]) => total + profit, 0),
    ),
    closedToday: 0,
  })
}

/**
 * The margin set here is final for positions of the account itself, while addUnit rescales it for
 * those of a unit.
 */
function demoPosition(
  state: WorldState,
  [symbol, direction, quantity, profit]: DemoPosition,
  accountId: number,
  now: number,
  unitId?: number,
): Position {
  const { price, multiplier, marginRate } = instrumentOf(symbol)
  // Profit divided by size is the price move since opening. With a size of 30, a profit of 18,240
  // puts a long's average price 608 below the present one, and a short's 608 above.
  const size = quantity * multiplier
  return {
    id: ++state.lastId,
    accountId,
    unitId,
    symbol,
    direction,
    quantity,
    openedToday: Math.floor(quantity / 3),
    averagePrice: direction === 'LONG' ? price - profit / size : price + profit / size,
    margin: cents(price * size * marginRate),
    openedAt: timeText(lastAt(now, '09:31:20') - 2 * 86_400_000),
  }
}
