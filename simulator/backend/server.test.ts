/*
 * Exercises the backend through its HTTP interface, from account figures and connections to trade
 * confirmations and order settlement. Each test gets a new demo world, so fixed ids such as unit
 * 3005 come from the demo data and changes do not leak between tests. Time moves only through
 * pass, which makes deadlines and connection delays exact. A refusal is read from the code in the
 * response body: 0 is success and 1 is refusal.
 */
import { expect, test } from 'vitest'
import { useBackend } from './testing/backend'

const { call, pass, world } = useBackend()

test('every endpoint reports the same money of an account, however the market moves', async () => {
  const before = (await call('GET', 'accounts/getVelkoAccountList')).data[0].totalValue
  pass(90)
  const legacy = (await call('GET', 'accounts/getVelkoAccountList')).data
  const overview = (await call('GET', 'accountHierarchy/realAccounts/overview')).data.items
  expect(overview).toHaveLength(legacy.length)
  // Rows are compared by index, so both endpoints must also list the accounts in the same order.
  for (const [index, account] of overview.entries()) {
    expect(legacy[index]).toMatchObject({
      accountId: account.accountCode,
      totalValue: account.dynamicEquity,
      addProfit: account.cumulativeProfit,
      availableFunds: account.availableCash,
      margin: account.occupiedMargin,
    })
    const ledger = await call('GET', `accountingViews/realAccounts/${account.realAccountId}/partitionOverview`)
    const { internalEquity } = ledger.data.summary
    // Only partitioned accounts split their equity into available cash and the units' internal
    // equity, so the sum is checked for them alone.
    if (account.accountMode === 'PARTITIONED')
      expect(account.availableCash + internalEquity).toBeCloseTo(account.dynamicEquity, 2)
  }
  // Guards the test itself: had the market not moved, equal figures would prove little.
  expect(overview[0].dynamicEquity).not.toBe(before)
})

test('an account lives from its creation through a refused and a good connection to its deletion', async () => {
  const front = 'tcp://180.0.2.11:41205'
  const account = { accountCode: '90010001', accountName: '新账户', brokerId: '6090', password: '123' }
  const created = await call('POST', 'accountHierarchy/realAccounts', {
    ...account,
    tradeServerUrl: front,
    marketServerUrl: front,
  })
  const path = `accountHierarchy/realAccounts/${created.data.realAccountId}`
  // Reads the last account listed, which is the one just created.
  const state = async () => (await call('GET', 'accountHierarchy/realAccounts/overview')).data.items.at(-1)

  // Connecting finishes on the world's clock, so the outcome is visible only after some seconds
  // have passed. This first password leads to a failure whose message mentions the password.
  await call('POST', `${path}/connect`)
  pass(5)
  expect(await state()).toMatchObject({ connectionStatus: 'FAILED', connectionError: expect.stringContaining('密码') })

  await call('PUT', path, { ...account, password: 'right-one' })
  await call('POST', `${path}/connect`)
  // Read before the clock moves, so the intermediate state is still there.
  expect((await state()).connectionStatus).toBe('CONNECTING')
  pass(5)
  expect((await state()).connectionStatus).toBe('CONNECTED')

  const form = { accountId: '90010001', strategyId: 'wf-2105', name: '试运行', tradeMode: 'confirm_required' }
  const { id } = (await call('POST', 'strategies/create', form)).data
  // The strategy blocks the deletion of its account. Once it is deleted, the same request
  // succeeds.
  expect((await call('DELETE', path)).data.blockers).toHaveLength(1)
  expect((await call('DELETE', 'strategies/delete', { productStrategyId: id })).code).toBe(0)
  expect((await state()).dynamicEquity).toBe(1_000_000)
  expect((await call('DELETE', path)).code).toBe(0)
})

test('a trade group is traded once when confirmed and never after its deadline', async () => {
  // Counts the trades recorded for unit 3005, not their quantities.
  const lots = () => world().state.trades.filter(({ unitId }) => unitId === 3005).length
  const before = lots()
  pass(30)
  const [group] = (await call('GET', 'trade-groups/awaiting-confirmation')).data
  expect((await call('POST', `trade-groups/${group.tradeGroupId}/confirm`, {})).code).toBe(0)
  const after = lots()
  expect(after).not.toEqual(before)
  // A second confirmation is refused, so one group cannot trade twice.
  expect((await call('POST', `trade-groups/${group.tradeGroupId}/confirm`, {})).code).toBe(1)

  // Waits for another group to appear, then lets 90 more seconds run past its deadline before
  // trying to confirm it.
  pass(240)
  const [next] = (await call('GET', 'trade-groups/awaiting-confirmation')).data
  pass(90)
  expect((await call('POST', `trade-groups/${next.tradeGroupId}/confirm`, {})).code).toBe(1)
  // The count still equals the one after the first confirmation, so neither the repeat, the late
  // attempt nor the elapsed time added a trade.
  expect(lots()).toEqual(after)
})

test('an unknown order is settled once, and only at its latest revision', async () => {
  const path = 'cli/accounts/5/reconciliations'
  const list = (await call('GET', path)).data
  const order = list.items.find((item: { can_reconcile: boolean }) => item.can_reconcile)
  const verdict = { confirmed: true, finalStatus: 'FILLED', filledQuantity: order.quantity, evidence: '柜台成交记录' }
  // Fields of the request are spread last, so each call supplies its own revision and request id
  // over the same verdict.
  const settle = (request: object) => call('POST', `${path}/${order.cli_order_id}`, { ...verdict, ...request })

  expect((await settle({ revision: 'old', clientRequestId: 'a' })).code).toBe(1)
  expect((await settle({ revision: order.revision, clientRequestId: 'b' })).code).toBe(0)
  // Repeating a request id is answered as a success without settling again, while a new id on the
  // settled order is refused below.
  expect((await settle({ revision: order.revision, clientRequestId: 'b' })).code).toBe(0)
  expect((await settle({ revision: order.revision, clientRequestId: 'c' })).code).toBe(1)
  // Two calls succeeded, yet the count falls by one, which proves the repeat had no second effect.
  expect((await call('GET', path)).data.total_unknown_operation_count).toBe(list.total_unknown_operation_count - 1)
})
