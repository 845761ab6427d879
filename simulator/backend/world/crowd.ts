/*
 * Adds made-up accounts with one position each, to give the world a long account list. Connection
 * state, cash, profit, contract and direction follow from the running number, so they vary in a
 * repeatable pattern. Accounts already there are kept, and a count at or below their number adds
 * nothing.
 */
import { INSTRUMENTS } from './instruments'
import { cents } from './money'
import type { Account } from './state'
import { timeText } from './time'
import type { World } from './world'

/** Connection states that last, one account after the other. */
const STATES: Account['connection']['state'][] = ['CONNECTED', 'CONNECTED', 'DISCONNECTED', 'CONNECTED', 'FAILED']

/** Fills the list up to a number of accounts, with names as long as funds have them. */
export function fillAccounts(world: World, count: number): void {
  const { accounts, positions } = world.state
  const now = world.now()
  for (let number = accounts.length + 1; number <= count; number++) {
    // Taken from the highest id, not from the running number, since ids can have gaps after
    // deletions.
    const id = Math.max(0, ...accounts.map((account) => account.id)) + 1
    // Number 7 gives index 2, DISCONNECTED; number 9 gives index 4, FAILED.
    const state = STATES[number % STATES.length]
    // syncedAt is set even for accounts that are offline, so a later login keeps this cash instead
    // of the starting funds.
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
    })
    const { symbol, price, multiplier, marginRate } = INSTRUMENTS[number % INSTRUMENTS.length]
    positions.push({
      id: world.nextId(),
      accountId: id,
      symbol,
      direction: number % 2 ? 'LONG' : 'SHORT',
      quantity: 1,
      openedToday: 0,
      averagePrice: price,
      margin: cents(price * multiplier * marginRate),
      openedAt: timeText(now),
    })
  }
}
