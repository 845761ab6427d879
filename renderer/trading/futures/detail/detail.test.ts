/*
 * Tests the account code, the equity series, the metrics and the record tables of the strategy
 * detail. Only `httpGet` is mocked, so requests, parsing and formatting run together as they do in
 * the app. The tests share one `strategy` ref, while each has an effect scope of its own for the
 * composables it runs. Time is faked, so a delayed response arrives only once a test has advanced
 * the clock far enough.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref, shallowRef, type EffectScope } from 'vue'
import { httpGet } from '@/renderer/shell/http'
import type { ProductStrategy } from '@/renderer/trading/api/futures-records'
import { accountCodeOf } from './account-code'
import { dailySeries, equityAxisRange, minuteSeries } from './account/equity-series'
import { useAccountReport } from './account/use-account-report'
import type { DetailTab } from './tables/columns'
import { useDetailTables } from './tables/use-detail-tables'

vi.mock('@/renderer/shell/http', () => ({ httpGet: vi.fn() }))

type Query = Record<string, unknown>

/**
 * Even 0 ms is of use: the async variant lets pending promise callbacks run, so an immediate mock
 * response has been handled afterwards.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const strategy = shallowRef<ProductStrategy>()
const shouldResetFilter = ref(false)
let scope: EffectScope

/**
 * Assigns a new object, because a shallow ref does not notice changes inside the old one. The
 * account ends in the id, by which a mock can tell who is asking.
 */
const select = (id: number) => (strategy.value = { id, accountId: `account-${id}`, productId: 12 } as ProductStrategy)
/**
 * The mock awaits `dataOf`, so a test can delay a response, or withhold it, by returning a
 * promise.
 */
const respond = (dataOf: (query: Query, url: string) => unknown) =>
  vi
    .mocked(httpGet)
    .mockImplementation(async (url, query) => ({ code: '200', data: await dataOf(query as Query, url) }))

async function openTable(tab: DetailTab) {
  const tables = scope.run(() => useDetailTables(strategy, () => shouldResetFilter.value))!
  tables.tab.value = tab
  await pass()
  // One string per row holds heads, column order and formatted text, so a single comparison checks
  // them all.
  const cells = () =>
    tables.shownRows.value.map((row) =>
      tables.columns.value.map(({ key, head }) => `${head}=${row[key].text}`).join(' '),
    )
  return { ...tables, cells }
}

beforeEach(() => {
  vi.useFakeTimers()
  scope = effectScope()
  select(1)
})
afterEach(() => {
  // Ends this test's watchers; otherwise the next `select(1)` would set them off as well, since
  // `strategy` outlives the test.
  scope.stop()
  vi.useRealTimers()
})

// Type 3 prefers the fund account, here trimmed. Type 2 prefers the stock account, but a blank one
// is passed over and the asset account comes next.
test.each([
  [{ accountType: 3, assetAccount: 'a', stockAccount: 's', fundAccount: ' f ' }, 'f'],
  [{ accountType: 2, assetAccount: 'a', stockAccount: ' ', fundAccount: 'f' }, 'a'],
  [{ accountId: ' ', accountName: 'n' }, 'n'],
  [{}, ''],
])('the account of %j is %j', (fields, code) => {
  expect(accountCodeOf(fields)).toBe(code)
})

test('each metric shows its own field of the product', async () => {
  // There is no `marketValue`, so the leverage must come from the two sides. The margin is a
  // numeric string, and the short side is negative.
  const money = {
    totalValue: 1_000_000,
    margin: '250000',
    availableFunds: 7,
    longMarketValue: 2_100_000,
    shortMarketValue: -200_000,
  }
  const profits = { positionProfit: 1200, closeProfit: -35.1, addProfit: 0 }
  // A drawdown of 0.1234 and a win rate of 55 are both percentages to `formatMetricPercent`,
  // whereas a volatility of 1.2 has to come out as 120%.
  const ratios = { addNet: 1.5, maxDrawdown: 0.1234, winRate: 55, historicalVolatility: 1.2, sharpeRatio: 1.866 }
  respond(() => ({
    items: [
      { productId: 11, totalValue: 5 },
      { productId: '12', ...money, ...profits, ...ratios },
    ],
  }))
  const { metrics } = scope.run(() => useAccountReport(strategy))!
  await pass()
  // The tone is compared only where there is one, which also checks that a profit of 0 has none.
  expect(
    Object.fromEntries(metrics.value.map(({ label, value, tone }) => [label, tone ? [value, tone] : value])),
  ).toEqual({
    账户总权益: '¥1,000,000.00',
    占用保证金: '¥250,000.00',
    当前杠杆倍数: '9.20',
    可用资金: '¥7.00',
    当前净值: '1.5000',
    浮动盈亏: ['+¥1,200.00', 'gain'],
    当日平仓盈亏: ['-¥35.10', 'loss'],
    历史最大回撤: '12.34%',
    胜率: '55.00%',
    累计盈亏: '¥0.00',
    历史波动率: '120.00%',
    夏普比率: '1.87',
    多头总市值: '¥2,100,000.00',
    空头总市值: '¥200,000.00',
    净敞口率: '190.00%',
  })
})

test('equity points are ordered and labelled', () => {
  // The later point comes first. As text "1000" would stand before "905", so the order also shows
  // that minutes are compared as numbers.
  const today = minuteSeries([
    { date: 20260105, minute: 1000, totalValue: 300_000 },
    { date: 20260105, minute: 905, totalValue: 100_000 },
  ])
  expect(today).toEqual({ labels: ['2026-01-05 09:05', '2026-01-05 10:00'], values: [100_000, 300_000] })
  expect(equityAxisRange(today)).toEqual({ min: 50_000, max: 350_000, interval: 60_000 })
  // Covers both date fields and both date forms, a value sent as text, and a null that must stay a
  // gap rather than become 0.
  expect(
    dailySeries([
      { tradeDate: '2026-01-06', totalValue: '2' },
      { date: 20260105, totalValue: null },
    ]),
  ).toEqual({
    labels: ['2026-01-05', '2026-01-06'],
    values: [null, 2],
  })
})

// Codes are read per table: direction 1 is 卖开 for an order with effect 0, but 买平 for a trade with
// business 0. A blank `order_ref` gives way to `orderId`, and a price that is no number is shown
// as it came.
test.each([
  [
    'position',
    {
      contractCode: 'CU',
      direction: 1,
      price: 1001,
      lastPrice: 1002,
      position: 3,
      sellable: 2,
      holdingPnl: 1234.5,
      marketValue: 9000,
    },
    '品种代码=CU 多空=空 开仓均价=1,001.00 最新价=1,002.00 持仓数量=3 可用数量=2 浮动盈亏=+1234.50 市值=9,000.00',
  ],
  [
    'order',
    {
      order_ref: ' ',
      orderId: 'A1',
      contract: 'CU',
      direction: 1,
      effect: 0,
      status: '2',
      price: 3500,
      volume: 5,
      filled: 0,
      nowSystemOrder: 1,
    },
    '报单编号=A1 合约=CU 开平=卖开 挂单状态=全成 价格=3500.000 报单手数=5 成交手数=0 是否平台订单=是 详细状态=-- 报单时间=--',
  ],
  [
    'trade',
    {
      trade_no: 8,
      order_id: 9,
      symbol: 'CU',
      business: 0,
      direction: 1,
      match_price: 'abc',
      deal_volume: 4,
      gmt_create: '09:00',
    },
    '成交编号=8 报单编号=9 合约=CU 开平=买平 成交价格=abc 成交手数=4 是否平台订单=否 成交时间=09:00',
  ],
] as const)('each column of a %s shows its own field', async (tab, row, cells) => {
  // The null beside the row must be dropped, since exactly one line of cells is expected.
  respond(() => [row, null])
  expect((await openTable(tab)).cells()).toEqual([cells])
})

test('sorting goes by value, and empty cells stay last', async () => {
  // As text "3500" would sort before "400", so these prices tell the two kinds of sorting apart.
  respond(() => [{}, { price: 3500 }, { price: 400 }])
  const { sortBy, shownRows } = await openTable('order')
  const pricesAfterPress = () => {
    sortBy('price')
    return shownRows.value.map(({ price }) => price.text).join(' ')
  }
  // The first press sorts upwards, the second downwards, and the third restores the order of the
  // response, in which the empty row came first.
  expect([1, 2, 3].map(pricesAfterPress)).toEqual(['400.000 3500.000 --', '3500.000 400.000 --', '-- 3500.000 400.000'])
})

test.each([
  [9999, 9999, false],
  [10_001, 10_000, true],
])('of %i orders %i are read', async (count, read, isCapped) => {
  // Of 9999 orders page 50 holds the last 199. Asking for page 51 would give `Array` a negative
  // length, which throws, so reading too far would show up as well.
  respond(({ page }) => Array(Math.min(200, count - (Number(page) - 1) * 200)).fill({}))
  const tables = await openTable('order')
  expect({
    total: tables.total.value,
    isCapped: tables.isCapped.value,
    shownRowCount: tables.shownRows.value.length,
  }).toEqual({ total: read, isCapped, shownRowCount: 10 })
})

test('the first orders show while the others are read', async () => {
  // This promise never settles, so everything after the full first page stays pending.
  const later = new Promise<object[]>(() => {})
  respond(({ page }) => (page === 1 ? Array(200).fill({}) : later))
  const tables = await openTable('order')
  expect({ total: tables.total.value, isLoading: tables.reads.loading }).toEqual({ total: 200, isLoading: true })
})

test('refused orders are a failure, not an empty list', async () => {
  vi.mocked(httpGet).mockResolvedValue({ code: 500, message: '柜台未连接' })
  const { total, reads, load } = await openTable('order')
  // An undefined total means not known, while the 0 after the successful `load` below means that
  // there are none.
  expect({ total: total.value, failure: reads.failure }).toEqual({ total: undefined, failure: '柜台未连接' })
  respond(() => [])
  await load()
  expect(total.value).toBe(0)
})

test('a later page that is refused is a failure too, beside the orders read so far', async () => {
  vi.mocked(httpGet).mockImplementation(async (_url, query) =>
    (query as Query).page === 1 ? { code: 0, data: Array(200).fill({}) } : { code: 500, message: '柜台未连接' },
  )
  const { total, reads } = await openTable('order')
  expect({ total: total.value, failure: reads.failure }).toEqual({ total: 200, failure: '柜台未连接' })
})

test('a record that new ones push onto the next page stands once, as it was read last', async () => {
  const order = (orderId: number | string, more = {}) => ({ orderId, contract: 'CU', side: 0, ...more })
  // Two equal records within one page both count, and so do all those without an id.
  const first = [...Array(197).fill(order('')), order(1), order(2), order(2)]
  // Only the first of these stands for a record already read, now with a newer status. Another
  // side or insert time makes a record of its own, so 200 + 4 - 1 leaves 203.
  const second = [order(2, { status: 2 }), order(2, { side: 1 }), order(2, { insert_time: '10:00' }), order('')]
  respond(({ page }) => (page === 1 ? first : second))
  const { total, sortBy, cells } = await openTable('order')
  expect(total.value).toBe(203)
  // Empty cells sort last, which brings the one order with a status to the top.
  sortBy('status')
  expect(cells()[0]).toMatch(/^报单编号=2 .*挂单状态=全成/)
})

test("another strategy gets neither the previous one's filters nor its late responses", async () => {
  respond(async ({ account, accountId }) => {
    // Reports ask by `account` and tables by `accountId`; the last character of either is the
    // strategy's id.
    const id = Number(String(account ?? accountId).slice(-1))
    // The first strategy's answers take longer, so they would arrive after those of the second and
    // could overwrite them.
    await new Promise((resolve) => setTimeout(resolve, id === 1 ? 500 : 10))
    return [{ productId: 12, totalValue: id, orderId: id }]
  })
  const report = scope.run(() => useAccountReport(strategy))!
  const tables = await openTable('order')
  tables.statusFilter.value = '0,1,6,7'
  tables.platformFilter.value = 0
  await pass()
  expect(vi.mocked(httpGet).mock.lastCall?.[1]).toMatchObject({ strategyId: 1, status: '0,1,6,7', nowSystemOrder: 0 })
  select(2)
  shouldResetFilter.value = !shouldResetFilter.value
  // Long enough for the 500 ms answers to the first strategy to have come in too.
  await pass(1000)
  // Unlike `toMatchObject` above, `toEqual` fails if a status or platform filter is still sent
  // along.
  expect(vi.mocked(httpGet).mock.lastCall?.[1]).toEqual({
    strategyId: 2,
    accountId: 'account-2',
    page: 1,
    pageSize: 200,
  })
  expect(report.totalEquity.value).toBe('¥2.00')
  expect(report.metrics.value[0].value).toBe('¥2.00')
  expect(tables.shownRows.value[0].orderId.text).toBe('2')
})
