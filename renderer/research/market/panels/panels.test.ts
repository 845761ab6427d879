/*
 * Checks the panel helpers on plain data, without rendering: snapshot fields for shares and
 * futures, order book rows and states, and the text of context items. Expectations are mostly
 * exact display strings, so a change in rounding, units or field order fails here. The state test
 * feeds the result of shownBook into bookState, because the two depend on sharing the same quote
 * object.
 */
import { expect, test } from 'vitest'
import { quote } from '../testing/fixtures'
import { describeContextItem } from './context-items'
import { bookRows, bookState, shownBook } from './order-book'
import { snapshotFields } from './snapshot-fields'

const texts = (fields: { label: string; value: string }[]) => fields.map(({ label, value }) => `${label} ${value}`)

test("each of a stock's figures stands under its own label", () => {
  const snapshot = {
    open: 9.9,
    high: 11,
    low: 9.5,
    prev_close: 10,
    average_price: 10.2,
    amplitude: 15,
    total_market_cap: 4.8e10,
    float_market_cap: 4.3e10,
    amount: 1.1e9,
    volume_ratio: 2.26,
    turnover: 2.5,
    real_turnover_rate: 4.21,
    volume: 28_640,
    pb: null,
  }
  // Twelve is the whole primary list for shares, so the details start with the further fields.
  // There the null `pb` drops out and only the volume is left.
  const { primary, details } = snapshotFields(snapshot, 'stock', 12)
  expect(texts(primary)).toEqual([
    '开盘 9.90',
    '最高 11.00',
    '最低 9.50',
    '前收 10.00',
    '均价 10.20',
    '振幅 15%',
    '总市值 480亿',
    '流通市值 430亿',
    '成交额 11亿',
    '量比 2.26',
    '换手率 2.5%',
    '实际换手率 4.21%',
  ])
  expect(texts(details)).toEqual(['成交量 2.86万'])
})

test('futures are compared with the settlement, and a narrow card moves figures into the details', () => {
  const snapshot = {
    open: 3500.5,
    prev_close: 3510,
    previous_settlement: 3490,
    open_interest: 900,
    change: 12,
    trading_hours: '21:00-23:00,09:00-10:15',
    change_pct: -0.001,
    has_night_session: true,
  }
  const { primary, details } = snapshotFields(snapshot, 'future', 6)
  // Primary fields without a value keep their place and show a dash.
  expect(texts(primary)).toEqual(['开盘 3500.5', '最高 —', '最低 —', '前收 3510', '昨结 3490', '结算价 —'])
  // The open of 3500.5 lies above the settlement of 3490 but below the previous close of 3510, so
  // a rise proves which one is the reference.
  expect(primary[0].tone).toBe('domestic-up')
  expect(texts(details)).toEqual([
    '持仓量 900',
    '涨跌 +12',
    '涨跌幅 0%',
    '交易时段 21:00-\u206023:00, 09:00-\u206010:15',
    '夜盘 是',
  ])
  // The fall of 0.001 is displayed as 0%, so it must not be coloured as a fall.
  expect(details.map(({ tone }) => tone).slice(1, 3)).toEqual(['domestic-up', undefined])
})

test.each([
  ['stock', 'size', 1, '5', '2'],
  ['future', 'size', 10, '500', '200'],
  ['future', 'amount', 10, '5.26万', '2.1万'],
  ['future', 'amount', null, '--', '--'],
] as const)('a %s book by %s with multiplier %s', (market, unit, multiplier, askSize, bidSize) => {
  const book = quote(0, 10, { asks: [{ price: 10.525, volume: 500 }], bids: [{ price: 10.5, volume: 200 }] })
  const [asks, bids] = bookRows(book, { market, unit, multiplier, baseline: 10.51 })
  // `toEqual` ignores properties that are undefined, so the missing tone needs no mention.
  expect(asks[0]).toEqual({ label: '卖5', price: '--', size: '--' })
  expect(asks[4]).toEqual({ label: '卖1', price: '10.525', size: askSize, tone: 'market-positive' })
  expect(bids[0]).toEqual({ label: '买1', price: '10.500', size: bidSize, tone: 'market-negative' })
})

// The live quote is stamped 1000, so at 16,000 it is exactly 15,000 ms old and still live, and one
// millisecond later it is stale. In the last case the close quote is the newer one.
test.each([
  [{ status: 'receiving', now: 16_000 }, 'live'],
  [{ status: 'receiving', now: 16_001 }, 'stale'],
  [{ status: 'disconnected', now: 1000 }, 'stale'],
  [{ status: 'receiving', closeQuote: quote(2000, 10) }, 'close'],
])('the state of the book (%#)', (feed: Parameters<typeof bookState>[1], state) => {
  expect(bookState(shownBook(quote(1000, 10), feed.closeQuote), feed)).toBe(state)
})

test('a context item shows its value, change and details', () => {
  const item = {
    key: 'pledge',
    value: 12.346,
    value_unit: 'ratio',
    change: -20_000,
    text: '共 4 笔',
    date: '2024-05-06T00:00',
    ratio: 2.5,
  }
  expect(describeContextItem(item)).toEqual({
    label: '股权质押',
    value: '12.35%',
    change: '−2万',
    detail: '共 4 笔 · 2024-05-06 · 比例: 2.5%',
  })
  // Plain objects inherit a `constructor`, so a label lookup that was not limited to own keys
  // would find a function instead of falling back.
  expect(describeContextItem({ key: 'constructor' })).toEqual({ label: '其他资料', value: '—', change: '', detail: '' })
})
