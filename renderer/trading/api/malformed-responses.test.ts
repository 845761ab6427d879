/*
 * Checks that the trading API hands out usable data when the backend sends nulls, empty records or
 * values of the wrong type. Each case feeds one raw payload through the mocked httpGet into a real
 * API method and its readers, then compares the data that comes out. A second table covers
 * hasFigures on its own.
 */
import { expect, test, vi } from 'vitest'
import type { ApiEnvelope } from '@/common/envelope'
import { httpGet } from '@/renderer/shell/http'
import { accountOverviewApi } from './account-overview-api'
import { accountPartitionApi } from './account-partition-api'
import { hasFigures } from './fields'
import { brokerApi, firmofferApi, futureAccountApi } from './futures-api'
import { liveTradingApi } from './live-trading-api'

// Vitest hoists this above the imports, so the API modules already receive the mock. It provides
// httpGet alone, so methods that post cannot be tested here.
vi.mock('@/renderer/shell/http', () => ({ httpGet: vi.fn() }))

/**
 * Puts a null ahead of the rows, so each case that uses it also proves that the reader skips items
 * that are not records.
 */
const wrapped = (...rows: object[]) => ({ items: [null, ...rows] })

// The columns are the name, the call, the raw data and the expected data. toMatchObject ignores
// extra properties but compares array lengths, so an expected list of one also proves that the
// null and the empty records were dropped.
test.each<[string, () => Promise<ApiEnvelope>, unknown, object]>([
  [
    'ledger',
    () => accountPartitionApi.getPartitionOverview(1),
    { summary: null, assetUnits: wrapped({ assetUnitId: 3, assetUnitName: null }) },
    { summary: {}, assetUnits: [{ assetUnitId: 3, assetUnitName: '' }] },
  ],
  [
    'overview',
    () => accountOverviewApi.getOverview(),
    wrapped({}, { id: 1, runningAssetUnits: wrapped({ assetUnitId: 3 }) }),
    [{ realAccountId: 1, runningAssetUnitIds: [3] }],
  ],
  [
    'trade groups',
    () => firmofferApi.listAwaitingTradeGroups(),
    [null, {}, { tradeGroupId: 'a', orders: null }, { tradeGroupId: 'b', orders: wrapped({ symbol: 'CU' }) }],
    [
      { tradeGroupId: 'a', orders: [] },
      { tradeGroupId: 'b', orders: [{ symbol: 'CU' }] },
    ],
  ],
  [
    'futures accounts',
    () => futureAccountApi.getFutureAccountList('7'),
    wrapped({ accountId: 88 }),
    [{ accountId: '88' }],
  ],
  ['strategies', () => firmofferApi.getFirmofferList('7'), wrapped({ id: 1, name: null }), [{ id: 1, name: '' }]],
  [
    'reconciliation',
    () => accountPartitionApi.getBrokerReconciliation(1),
    { summary: { openIssueCount: {} }, issues: [{}, { issueId: 7, note: {} }] },
    { summary: { openIssueCount: undefined }, issues: [{ issueId: 7, note: '' }] },
  ],
  [
    'equity curve',
    () => liveTradingApi.getEquityCurve(1, { period: '1D' }),
    { points: [{ equity: null }, { equity: '5' }] },
    { points: [{ equity: 5 }] },
  ],
  ['strategy log', () => firmofferApi.getFirmofferLogInfo({ productStrategyId: 1, count: 1 }), null, { logs: [] }],
  ['brokers', () => brokerApi.getBrokerList(), wrapped({ brokerCode: 'A', servers: null }), [{ servers: [] }]],
])('malformed data of the %s is normalised', async (_name, read, data, expected) => {
  // Set before read() runs, because the call in the table is a function that requests only when
  // invoked. Code 0 marks success, so the data goes on to the reader.
  vi.mocked(httpGet).mockResolvedValue({ code: 0, data })
  expect((await read()).data).toMatchObject(expected)
})

// Zero is a figure, but an undefined value or a list is not, and a missing record is accepted as
// having none.
test.each([
  [{ stopped: 0, items: [] }, true],
  [{ stopped: undefined, items: [] }, false],
  [undefined, false],
])('%j has figures: %s', (record, expected) => expect(hasFigures(record)).toBe(expected))
