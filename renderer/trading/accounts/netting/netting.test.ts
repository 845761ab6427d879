/*
 * Checks how netting batches and self-trade events become texts, and how the netting composables
 * talk to the service. The first half sends raw fields through the readers and then through the
 * text functions, so a case covers reading and wording together. The second half runs a composable
 * through onPage, sets up answers by path with respond, moves the time on with later, and then
 * looks at the recorded requests and toasts. An answer has to be set up before the call that needs
 * it.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import {
  cellsOf,
  figuresOf,
  later,
  noResponse,
  ok,
  onPage,
  refused,
  requests,
  respond,
  toasts,
} from '@/renderer/trading/testing/fake-backend'
import { readNettingSummary } from '@/renderer/trading/api/accounting-readers'
import { readSelfTradeEvent } from '@/renderer/trading/api/signals/records'
import { orderText, signalText } from '../self-trade/self-trade-texts'
import { calculationSteps } from './detail-texts'
import { participationText, PENDING_COLUMNS, positionText } from './netting-texts'
import { useBatches, useNetting } from './use-netting'
import { useNettingDetail } from './use-netting-detail'

/**
 * Gets a batch the way the app does, by reading a summary with one pending row. The id 5 comes
 * first in the object, so a case may replace it.
 */
const batchOf = (fields: object) => readNettingSummary({ pending: [{ historyId: 5, ...fields }] }).pending.rows[0]!

test('each figure shows its own field', () => {
  // The quantities differ in size and sign, so a column that took the wrong field would show
  // another text. The difference is given as a string and still has to come out as 3.
  const batch = batchOf({
    targetNetQuantity: 1,
    brokerNetQuantity: -2,
    difference: '3',
    managedNetQuantity: -4,
    resultStatus: 'aligned',
  })
  expect(cellsOf(PENDING_COLUMNS, batch)).toBe(
    '合约 — | 对账时间 — | 最新目标净仓 净多 1 手 | 柜台真实仓 净空 2 手 | 仓差 / 待执行 需买入 3 手 | 状态 已对齐',
  )
  const targetTerms = [7, 0, -1].map((netQuantity) => ({ netQuantity }))
  // The target of 6 here differs from the batch's own target of 1, which shows that the steps take
  // T from the calculation, while M of -4 comes from the batch. D is then 6 − (-4) = 10.
  const calculation = {
    targetTerms,
    targetNetQuantity: 6,
    differenceBeforeActiveOrders: 10,
    pendingExecutionNetQuantity: -8,
  }
  const steps = calculationSteps(calculation, batch)
  expect(figuresOf(steps.map(({ label, value }) => ({ label, text: value })))).toBe(
    '最新目标净仓 T 净多 6 手 | 系统所属实际净仓 M 净空 4 手 | 目标未完成量 D = T − M +10 手 | 待执行净额 E -8 手 | 账号层净执行 卖出 8 手',
  )
  expect(steps[0]?.note).toBe('+7 +0 -1 = +6')
  expect(steps[2]?.note).toBe('6 − (-4)')
})

// A given count wins, even when it is 0 and a label is present. Without counts, distinct ids are
// counted: 1 and '1' are one unit and 0 is none, yet the three participants remain three
// strategies. Participants without ids leave the units to the labels, and with neither ids nor
// labels the number of strategies serves for both.
test.each([
  [{ participatingAssetUnitCount: 0, participatingStrategyCount: 9, unitLabels: ['甲'] }, '0 个资金单元 · 9 个策略'],
  [{ participants: [{ assetUnitId: 1 }, { assetUnitId: '1' }, { assetUnitId: 0 }] }, '1 个资金单元 · 3 个策略'],
  [{ participants: [{}], unitLabels: ['甲', '乙'], participantDisplay: ['a', 'b', 'c'] }, '2 个资金单元 · 3 个策略'],
  [{ participatingStrategies: [{}, {}], unitLabels: null }, '2 个资金单元 · 2 个策略'],
])('the participation of %j', (fields, text) => expect(participationText(batchOf(fields))).toBe(text))

// The cases run down the order of precedence: position text, broker text, long and short
// quantities, net quantity, dash. A short quantity of -2 is shown as 2, and a short quantity of 2
// wins over a net quantity of 5. The target never stands in for a missing position.
test.each([
  [{ brokerPositionDisplay: '甲', brokerDisplay: '乙' }, '甲'],
  [{ brokerDisplay: '乙', brokerLongQuantity: 1 }, '乙'],
  [{ brokerLongQuantity: 3, brokerShortQuantity: -2 }, '多头净3/空头净2'],
  [{ brokerShortQuantity: 2, brokerNetQuantity: 5 }, '净空2'],
  [{ brokerNetQuantity: '4' }, '净多4'],
  [{ brokerNetQuantity: 0 }, '净仓0'],
  [{ targetNetQuantity: 4 }, '—'],
])("the broker's position of %j", (fields, text) => expect(positionText(batchOf(fields), 'broker')).toBe(text))

// A ready-made signal text is used after its spacing has been tidied; otherwise the text is put
// together from the intercepted order. A side without a translation, such as EXERCISE, is shown as
// it came. An order names its unit if there is one.
test.each([
  [{ tradeSource: 'ui_manual', signalDisplay: ' 买开 CU 2手 ' }, '手动 — 0手', '买开 CU 2 手'],
  [
    { symbol: 'CU', interceptedOrder: { side: 'EXERCISE', offset: 'open', quantity: 3 } },
    '策略 EXERCISE CU 3手',
    'EXERCISE开仓 CU · 3 手',
  ],
  [
    {
      symbol: 'CU',
      assetUnit: { assetUnitName: '甲' },
      interceptedOrder: { side: 'sell', offset: 'close', quantity: 3 },
    },
    '甲 卖CU 3手',
    '卖出平仓 CU · 3 手',
  ],
])('the intercepted order %j', (fields, order, signal) => {
  const event = readSelfTradeEvent(fields)
  expect({ orderText: orderText(event), signalText: signalText(event) }).toEqual({
    orderText: order,
    signalText: signal,
  })
})

test('a repair keeps its request id until a response has come, also when the dialog is opened again', async () => {
  const onDecided = vi.fn()
  // The order of the rounds matters: the second has to find the request id that the first left
  // behind without a response, and the third has to find none.
  for (const [outcome, isDecided] of [
    [noResponse, false],
    [() => ok(null), true],
    [() => refused(), false],
  ] as const) {
    respond('/5/repair', outcome)
    // A new instance in each round stands for the dialog being opened again, so the kept id cannot
    // live inside the composable.
    const detail = onPage(() => useNettingDetail(1, onDecided))
    await detail.openNettingDetail({ historyId: 5 }, 'process')
    void detail.decideNetting('repair')
    // This has to be dropped, because the repair is still in flight. An ignore that got through
    // would add a fourth id to the list below.
    void detail.decideNetting('ignore')
    await later(31_000)
    expect(detail.opened.value === undefined).toBe(isDecided)
  }
  expect(onDecided).toHaveBeenCalledOnce()
  const ids = requests.filter(({ method }) => method === 'POST').map(({ sent }) => sent.requestId)
  // The second id equals the first, since nobody knew whether the first request had arrived. Once
  // round two has had its response, round three gets a new id.
  expect(ids).toEqual([
    expect.stringMatching(/^netting-repair-\d+-\w+$/),
    ids[0],
    expect.not.stringMatching(String(ids[0])),
  ])
  // The first two toasts belong to the round without a response.
  expect(toasts.slice(2)).toEqual(['success: 补差请求已提交', 'error: 补差失败'])
})

// After a lost response the state of the batch decides what is said. ALIGNED proves that a repair
// has arrived but proves nothing about an ignore, and the lower-case state has to match as well.
test.each([
  ['repair', 'REPAIR_PARTIAL_FAILED', 'warning: 补差结果未知，可能已经生效，请核对后再操作'],
  ['repair', 'repair_submitted', 'info: 补差请求已提交'],
  ['repair', 'ALIGNED', 'info: 补差请求已提交'],
  ['ignore', 'ALIGNED', 'warning: 忽略结果未知，可能已经生效，请核对后再操作'],
  ['ignore', 'MANUALLY_ACCEPTED', 'info: 该批次已忽略'],
] as const)('after a lost response, the %s of a batch that is then %s', async (action, resultStatus, text) => {
  respond(`/6/${action}`, noResponse)
  // Answers both the read that opens the dialog and the later check of the outcome.
  respond('/6', () => ok({ history: { historyId: 6, resultStatus } }))
  const detail = onPage(() => useNettingDetail(1, () => undefined))
  await detail.openNettingDetail({ historyId: 6 }, 'process')
  void detail.decideNetting(action)
  await later(31_000)
  expect(toasts.at(-1)).toBe(text)
})

test('each list is searched by its own request, and says what it was searched for', async () => {
  const page = { items: [{ historyId: 7, symbol: 'CU2603', varietyName: '沪铜' }], total: 11 }
  respond('/nettingSummary', () => ok({ pending: page, history: page }))
  const { pending, filter } = onPage(() => useNetting(ref(1), () => undefined))
  const history = onPage(() =>
    useBatches(
      () => 1,
      'history',
      () => filter.history,
    ),
  )
  // The two lists get different search texts, so a request that took the other list's text would
  // be noticed. The blanks around the first one must not be sent.
  Object.assign(filter, { keyword: ' 沪铜 ', history: { keyword: '螺纹', startDate: '2026-02-24' } })
  await pending.load()
  await history.load(2)
  // Changed after the reading, so that the page has to tell the text it was read with and not the
  // current one.
  filter.keyword = ''
  expect(requests.map(({ sent }) => sent)).toMatchObject([
    { keyword: '沪铜', pendingPage: 1 },
    { keyword: '螺纹', startDate: '2026-02-24', historyPage: 2 },
  ])
  expect(pending.data.value).toMatchObject({ rows: [{ historyId: 7 }], keyword: '沪铜' })
})

test('the history opens on the last seven days in Beijing unless others were chosen, and another account starts on the first pages', async () => {
  // At half past midnight on 3 March in Beijing it is still 2 March in New York, so dates taken
  // from the local zone would be one day early.
  vi.stubEnv('TZ', 'America/New_York')
  vi.setSystemTime(new Date('2026-03-03T00:30+08:00'))
  const accountId = ref(1)
  const { filter, pending, prepareHistory, load, clear } = onPage(() => useNetting(accountId, () => undefined))
  // Only one of the two dates is set, which does not count as a choice, so both are overwritten.
  filter.history.startDate = '2025-01-01'
  prepareHistory()
  vi.unstubAllEnvs()
  expect(filter.history).toMatchObject({ startDate: '2026-02-24', endDate: '2026-03-03' })
  // The dates are still those that were filled in the day before, so the range moves on by a day.
  vi.setSystemTime(new Date('2026-03-04T00:30+08:00'))
  prepareHistory()
  expect(filter.history).toMatchObject({ startDate: '2026-02-25', endDate: '2026-03-04' })
  // Now both dates are set and one differs from the filled-in range. The choice is kept whole, and
  // the end stays at 4 March although the clock says 5 March.
  filter.history.startDate = '2026-02-01'
  vi.setSystemTime(new Date('2026-03-05T00:30+08:00'))
  prepareHistory()
  expect(filter.history).toMatchObject({ startDate: '2026-02-01', endDate: '2026-03-04' })
  pending.page.value = 3
  accountId.value = 2
  clear()
  await load()
  expect(requests.map(({ sent }) => sent)).toMatchObject([{ pendingPage: 1 }])
})
