/*
 * Opens the saved world, or builds a demo state by replaying invented months of trading. Accounts
 * and units are added first, because the schedulers look them up, and each scheduler puts timed
 * callbacks into one list. The list is then sorted and played against a movable clock, so legs,
 * orders and logs are made at their own past moments. Current quotes, a strategy summary and chats
 * follow once the clock has reached the present.
 */
import { BROKERS } from '../world/brokers'
import { openingPrices } from '../world/instruments'
import { priceAt, updateQuotes } from '../world/prices'
import type { Thresholds } from '../world/records'
import { DEFAULT_THRESHOLDS } from '../world/risk'
import { STATE_FORMAT, type Account, type WorldState } from '../world/state'
import { summaryTable } from '../world/strategies'
import { DAY_MS, dayText, lastAt, timeText } from '../world/time'
import { addUnit } from '../world/units'
import { readState, World } from '../world/world'
import { addChats } from './chats'
import { cliHistory } from './cli-orders'
import { HISTORY_DAYS, scheduleIncidents, scheduleLogs, scheduleTrading, type Schedule } from './history'
import { CLI_POSITIONS, HEDGE_UNITS, INDEX_UNITS, MAIN_UNITS, type DemoPosition, type DemoUnit } from './units'
import { demoWorkflows } from './workflows'

interface DemoAccount {
  code: string
  name: string
  /**
   * Index into BROKERS, so the order of that list decides which broker the account gets.
   */
  broker: number
  cash: number
  formerProfit: number
  mode?: Account['mode']
  connection: Account['connection']
  thresholds?: Partial<Thresholds>
  units?: DemoUnit[]
  /**
   * Written directly as lots, whereas the positions of units are built up by scheduled trades.
   */
  positions?: DemoPosition[]
}

/** The saved world, or the demo on the first start. */
export const openWorld = (file: string, now: () => number = Date.now) =>
  new World(file, readState(file) ?? createDemoState(now()), now)

/** Plays the past months through the code that trades live, so that history and present agree. */
function createDemoState(now: number): WorldState {
  const state = emptyState(now)
  // The world reads this variable through its closure, so moving it changes what world.now()
  // returns.
  let clock = now - HISTORY_DAYS * DAY_MS
  const world = new World('', state, () => clock)
  const events: { time: number; event: () => void }[] = []
  const at: Schedule = (time, event) => events.push({ time, event })
  // While accounts are added the clock still stands 130 days back, so setup code takes the present
  // from createdAt.
  for (const account of demoAccounts(now)) addAccount(world, at, account)
  scheduleIncidents(world, at)
  scheduleLogs(world, at)
  // The sort is stable: events with equal times run in the order they were scheduled, trading
  // first, then incidents, then logs.
  for (const { time, event } of events.sort((one, other) => one.time - other.time)) {
    // Hour arithmetic such as 14.9 * HOUR_MS can leave a fraction of a millisecond.
    clock = Math.round(time)
    // Quotes are computed on access: updating all of them for each event would delay the first start.
    state.prices = new Proxy({}, { get: (_, symbol: string) => priceAt(state, symbol, clock) })
    event()
  }
  clock = now
  // The proxy answers lookups but has no keys of its own to list, so a plain object takes its
  // place before the real quotes are filled in.
  state.prices = {}
  updateQuotes(state, now)
  // Needs the CU2603 quote, so it has to follow updateQuotes.
  world.log('strategy:501', summaryTable('CU2603', 6, state.prices.CU2603), 1, { html: true })
  addChats(world, world.unit(3005))
  return state
}

/**
 * Every call builds new arrays and objects, so two worlds never share a list. The createdAt value
 * also serves the schedulers as their fixed present.
 */
export const emptyState = (now: number): WorldState => ({
  format: STATE_FORMAT,
  createdAt: now,
  lastId: 100,
  day: dayText(now),
  marketOpen: true,
  autoSignals: true,
  closeDelayMs: 2000,
  prices: openingPrices(),
  accounts: [],
  units: [],
  lots: [],
  orders: [],
  trades: [],
  signalLegs: [],
  tradeGroups: [],
  differences: [],
  hedges: [],
  monitorItems: [],
  globalRules: {},
  riskEvents: [],
  issues: [],
  chats: [],
  handledRequests: [],
  workflows: demoWorkflows(),
  logs: [],
  cliEntry: 'allowed',
  release: {},
})

function demoAccounts(now: number): DemoAccount[] {
  const connected = (timeOfDay: string): Account['connection'] => {
    const since = lastAt(now, timeOfDay)
    return { state: 'CONNECTED', since, connectedAt: timeText(since), syncedAt: now }
  }
  // One instant is used for since, disconnectedAt and syncedAt, so the account was last in sync
  // when its connection ended.
  const closed = lastAt(now, '15:16:40') - 3 * DAY_MS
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
      thresholds: { dailyLossLimit: 0.025, marginRatioLimit: 0.35, nearThresholdRatio: 0.7 },
      units: HEDGE_UNITS,
    },
    {
      code: '60031874',
      name: '股指账户',
      broker: 2,
      cash: 1_520_300,
      formerProfit: 300,
      connection: { state: 'CONNECTING', since: now, syncedAt: now },
      thresholds: { dailyLossLimit: 0.02, marginRatioLimit: 0.5 },
      units: INDEX_UNITS,
    },
    {
      code: '218406',
      name: '策略验证',
      broker: 3,
      cash: 1_000_000,
      formerProfit: 0,
      thresholds: { dailyLossLimit: 0.05, marginRatioLimit: 0.8, enabled: false },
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

/**
 * Creates the account and its units at once, but only queues the units' trades. Coordination is
 * shared from three units up: the five main units turn it on, the two index units do not.
 */
function addAccount(world: World, at: Schedule, demo: DemoAccount): void {
  const { state } = world
  const now = state.createdAt
  const broker = BROKERS[demo.broker]
  const server = broker.servers[0]
  const id = state.accounts.length + 1
  const account: Account = {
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
    cash: 0,
    formerProfit: demo.formerProfit,
    thresholds: { ...DEFAULT_THRESHOLDS, ...demo.thresholds },
  }
  state.accounts.push(account)
  for (const spec of demo.units ?? []) {
    const unit = addUnit(world, account, { ...spec, workflow: world.workflow(spec.workflowId) })
    unit.run = spec.run
    // Replaces any start time taken from the world's clock, which is still at the beginning of the
    // history.
    unit.since = now
    if (spec.run === 'RUNNING') unit.preheating = spec.preheating ?? 'ready'
    // Puts the unit one revision behind the one addUnit gave it, which marks the workflow as
    // edited since.
    if (spec.drifted) unit.workflowRevision--
    scheduleTrading(world, at, unit, spec)
  }
  // Set after the units are added, so the demo's figure stands whatever addUnit did to the
  // balance.
  account.cash = demo.cash
  for (const [symbol, direction, quantity] of demo.positions ?? []) {
    // These lots open two days before the latest 09:31:20, at the price of that same moment, so
    // their profit agrees with the price curve.
    const openedAt = lastAt(now, '09:31:20') - 2 * DAY_MS
    const openPrice = priceAt(state, symbol, openedAt)
    state.lots.push({ id: world.nextId(), accountId: id, symbol, direction, quantity, openedAt, openPrice })
  }
  if (demo.mode === 'DIRECT_CLI') {
    const { orders, trades } = cliHistory(id, now)
    state.orders.push(...orders)
    state.trades.push(...trades)
  }
}
