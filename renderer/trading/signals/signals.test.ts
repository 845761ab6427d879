/*
 * Runs the signal page's texts, its monitor and its add dialog against a fake backend. A test sets
 * the answer for a path with respond, lets time pass with later, and then compares the requests,
 * writes, toasts and rows. Answers set before openMonitor serve the first load, those set after it
 * the polls and commands, so the order of these calls decides what is tested. The monitor polls
 * every ten seconds, which is why many waits are 10_000 or add up to it.
 */
import { expect, test } from 'vitest'
import {
  after,
  cellsOf,
  figuresOf,
  later,
  noResponse,
  leavePage,
  ok,
  onPage,
  refused,
  respond,
  takeRequests,
  toasts,
  writes,
} from '@/renderer/trading/testing/fake-backend'
import { readHedge, readPendingLeg } from '@/renderer/trading/api/signals/records'
import { hedgeTexts, PENDING_COLUMNS, signalCounters } from './signal-texts'
import { useMonitorForm } from './use-monitor-form'
import { useSignalMonitor } from './use-signal-monitor'

/**
 * Discards the requests of the start, so that a test sees just those made afterwards.
 */
async function openMonitor(units = [{ assetUnitId: 1 }, { assetUnitId: 2 }]) {
  respond('/assetUnits', () => ok(units))
  const monitor = onPage(useSignalMonitor)
  await monitor.start()
  takeRequests()
  return monitor
}

const COPPER = { symbol: 'CU2605', direction: 'BUY', quantity: 2 }

// All values differ, so two swapped fields would show up in the joined text.
test('each figure shows its own field', () => {
  const summary = {
    todaySignalCount: 1001,
    completedSignalLegCount: 2,
    pendingConfirmationCount: 3,
    selfTradeBlockedCount: 4,
    internalHedgeSavingsToday: 5,
  }
  expect(figuresOf(signalCounters(summary))).toBe(
    '今日信号 1,001 | 已成交 2 | 待人工确认 3 | 自成交拦截 4 | 内部对冲节省（今日） ¥5.00',
  )
  // The raw leg mixes forms on purpose: a target sent as text, a side in lower case and a negative
  // difference, which is shown without its sign.
  const leg = readPendingLeg({
    symbol: 'AU',
    direction: 'short',
    targetPosition: '6',
    actualPosition: 8,
    difference: -2,
  })
  expect(cellsOf(PENDING_COLUMNS, leg)).toBe(
    '标的 AU | 方向 卖 | 目标持仓 6 手 | 实际持仓 8 手 | 差值 差 2 手 | 状态 待人工确认',
  )
  const directionCell = PENDING_COLUMNS[1]
  expect(['buy', undefined, 'FLAT'].map((direction) => directionCell.text!({ direction }))).toEqual(['买', '—', 'FLAT'])
  // A null seller must fall back to the general name, and the amount of 9 must stay hidden since
  // savings are not available.
  const hedge = { mechanism: 'INTERNAL_MATCH', symbol: 'CU', exchange: 'SHFE', quantity: 2, price: 1200.5, sell: null }
  const benefit = { savingsAvailable: false, estimatedTotalBenefit: 9 }
  expect(hedgeTexts(readHedge({ ...hedge, buy: { assetUnitName: '甲' }, benefit }))).toMatchObject({
    sentence: '甲 买入，与 卖方单元 卖出形成反向需求，系统在内部撮合。',
    trade: 'CU SHFE · 2 手 · 1,200.5',
    benefit: '节省金额暂不可计算',
  })
})

// With no unit at the start, the first poll has to fetch the units, choose 5 and read its data in
// the same round.
test('the poll is silent, asks for units until there are some, reads only the open tab and ends with the page', async () => {
  const monitor = await openMonitor([])
  respond('/assetUnits', () => ok([{ assetUnitId: 5 }]))
  await later(10_000)
  expect({ takeRequests: takeRequests(), unitId: monitor.unitId.value }).toEqual({
    takeRequests: ['assetUnits', 'overview', 'pending'],
    unitId: 5,
  })
  await monitor.switchTab('hedges')
  takeRequests()
  // The refused overview must raise no toast, as the user did not ask for this read.
  respond('/overview', () => refused())
  await later(10_000)
  leavePage()
  // Three more periods after leaving: the expected list holds the requests of one poll and no
  // more.
  await later(30_000)
  expect({ takeRequests: takeRequests(), toasts }).toEqual({
    takeRequests: ['overview', 'crossStrategyHedges'],
    toasts: [],
  })
})

test('an overview that hangs holds up no signal', async () => {
  const monitor = await openMonitor()
  // This overview never settles, so a poll that waited for it would keep the next one from
  // bringing the copper signal.
  respond('/overview', () => new Promise(() => undefined))
  await later(10_000)
  respond('/pending', () => ok([COPPER]))
  await later(10_000)
  expect(monitor.list.value.rows.value).toMatchObject([COPPER])
})

// The ids tell which read won, being unit × 10 + page: unit 2, page 1 gives 21, and unit 1, page 2
// gives 12. The hedges tab offers nothing to confirm.
test.each([
  ['unit', (monitor: Awaited<ReturnType<typeof openMonitor>>) => monitor.chooseUnit(2), [21]],
  ['page', (monitor: Awaited<ReturnType<typeof openMonitor>>) => monitor.turn(2), [12]],
  ['tab', (monitor: Awaited<ReturnType<typeof openMonitor>>) => monitor.switchTab('hedges'), []],
])('a slow poll is dropped after a change of %s', async (_name, change, signalIds) => {
  const current = (sent: Record<string, unknown>) =>
    ok({ items: [{ signalId: Number(sent.assetUnitId) * 10 + Number(sent.page) }], totalPages: 2 })
  respond('/pending', current)
  const monitor = await openMonitor()
  // The poll's answer, 99, is still 500 ms away when the change is made, and arrives during the
  // last wait.
  respond('/pending', () => after(500, ok([{ signalId: 99 }])))
  await later(10_000)
  respond('/pending', current)
  await change(monitor)
  await later(500)
  expect(monitor.batchIds.value).toEqual(signalIds)
})

test('nothing can be confirmed from another tab, nor before the pending signals have been read again', async () => {
  respond('/pending', () => ok([{ signalId: 8 }]))
  const monitor = await openMonitor()
  await monitor.switchTab('hedges')
  expect(monitor.batchIds.value).toEqual([])
  respond('/pending', () => after(500, ok([{ signalId: 9 }])))
  // Not awaited, so that the check at 100 ms falls before the answer at 500 ms. Until then neither
  // the old 8 nor the new 9 may be offered.
  void monitor.switchTab('pending')
  await later(100)
  expect(monitor.batchIds.value).toEqual([])
  await later(500)
  expect(monitor.batchIds.value).toEqual([9])
})

test('a batch names each signal once, is sent once, and is not offered again when the reload fails', async () => {
  // The text '8' is the same signal as the number 8, and 0 is no signal, which leaves [8, 3].
  respond('/pending', () => ok([{ signalId: 8, ...COPPER }, { signalId: '8' }, { signalId: 0 }, { signalId: 3 }]))
  const monitor = await openMonitor()
  respond('/pending', () => refused())
  // Three presses at once: while the batch is under way, neither a second batch nor a single
  // confirmation of 8 may be sent.
  await Promise.all([monitor.confirmBatch(), monitor.confirmBatch(), monitor.confirmOne(8)])
  await later()
  expect(writes()).toEqual([
    ['/api/v1/signalMonitor/batchConfirm', { signalIds: [8, 3], operator: '7', note: '批量确认待执行信号' }],
  ])
  expect({ toasts, batchIds: monitor.batchIds.value }).toEqual({
    toasts: ['success: CU2605 买 2 手 等 2 个信号：批量确认完成', 'error: 加载待执行信号失败'],
    batchIds: [],
  })
})

// A refused batch may have confirmed some signals, so the list is read at once and holds only 3.
// After a single refusal the rows stay as they were, [8, 3].
test.each([
  [
    'batch, which may have been carried out in part',
    true,
    'CU2605 买 2 手 等 2 个信号：批量确认未全部完成，超过限额',
    [3],
  ],
  ['one signal only by the next poll', false, 'CU2605 买 2 手：确认失败，超过限额', [8, 3]],
])('the list is read after the refusal of %s', async (_case, isBatch, text, listed) => {
  respond('/pending', () => ok([{ signalId: 8, ...COPPER }, { signalId: 3 }]))
  const monitor = await openMonitor()
  // Part of both /confirm and batchConfirm, so one answer serves both cases.
  respond('onfirm', () => ({ code: 1, message: '超过限额' }))
  respond('/pending', () => ok([{ signalId: 3 }]))
  await (isBatch ? monitor.confirmBatch() : monitor.confirmOne(8))
  await later()
  expect({ toasts, batchIds: monitor.batchIds.value }).toEqual({ toasts: [`error: ${text}`], batchIds: listed })
})

test('a confirmed signal keeps its row until the next poll, so that the next press confirms the one that was aimed at', async () => {
  respond('/pending', () => ok([{ signalId: 8 }, { signalId: 3 }]))
  const { confirmOne, lists, batchIds } = await openMonitor()
  respond('/pending', () => ok([{ signalId: 3 }]))
  await confirmOne(8)
  // Half a poll period: row 8 is still in its place, marked as settled, but no longer part of a
  // batch.
  await later(5000)
  expect(lists.pending.rows.value).toMatchObject([{ signalId: 8, isSettled: true }, { signalId: 3 }])
  expect(batchIds.value).toEqual([3])
  await later(5000)
  expect(lists.pending.rows.value).toMatchObject([{ signalId: 3 }])
})

test('a page that is being opened still comes when a signal has been confirmed meanwhile', async () => {
  const pages = ({ page }: Record<string, unknown>) =>
    ok({ items: page === 2 ? [{ signalId: 5 }] : [{ signalId: 8 }, { signalId: 3 }], totalPages: 2 })
  respond('/pending', pages)
  const { confirmOne, turn, lists } = await openMonitor()
  respond('/pending', (sent) => after(500, pages(sent)))
  // Page 2 is on its way while signal 8 is confirmed; the confirmation must not cause its rows to
  // be dropped.
  void turn(2)
  await confirmOne(8)
  await later(1000)
  expect(lists.pending.rows.value).toMatchObject([{ signalId: 5 }])
})

// The confirmation takes 5 s and outlives the page. The page opened next still lists 8, yet its
// batch must send only 3.
test('a signal whose confirmation is still under way is not confirmed again after the page was left', async () => {
  respond('/pending', () => ok([{ signalId: 8 }, { signalId: 3 }]))
  respond('/confirm', () => after(5000, ok(null)))
  void (await openMonitor()).confirmOne(8)
  leavePage()
  await (await openMonitor()).confirmBatch()
  await later(5000)
  expect(writes().at(-1)).toMatchObject([expect.anything(), { signalIds: [3] }])
})

const unit = { name: '沪铜', isShown: () => true }

test('the monitor dialog proposes one lot more than is held, and forgets the contracts of another unit', async () => {
  // The first two differ in letter case alone and make one contract; the third has no symbol and
  // is left out.
  const items = [
    { symbol: 'ag2608', exchange: 'shfe', direction: 'short', actualPosition: 2 },
    { symbol: 'AG2608', exchange: 'SHFE', positionDirection: 'LONG', actualLongQty: 5, actualPosition: 9 },
    { exchange: 'DCE' },
  ]
  respond('/monitorItems', () => ok(items))
  const { form, knownContracts, actualPosition, tip, open, close, submit } = onPage(() =>
    useMonitorForm(
      () => unit,
      () => undefined,
    ),
  )
  await open(1)
  expect(knownContracts.value.map(({ key }) => key)).toEqual(['AG2608|SHFE'])
  // The long side holds actualLongQty 5, which wins over actualPosition 9, and 5 + 1 = 6.
  expect(form.target).toBe('6')
  form.direction = 'SHORT'
  expect({ actualPosition: actualPosition.value, title: tip.value.title }).toEqual({
    actualPosition: 2,
    title: '差值 4 手',
  })
  close()

  // The list request carries no symbol and is refused, while the request that adds an item carries
  // one and succeeds.
  respond('/monitorItems', ({ symbol }) => (symbol ? ok(null) : refused()))
  await open(2)
  expect({ source: form.source, target: form.target, knownContracts: knownContracts.value }).toEqual({
    source: 'manual',
    target: '0',
    knownContracts: [],
  })
  // The empty and the fractional target must send nothing, so the single write is that of 3. SHORT
  // is still set from the first opening.
  for (const target of ['', '1.5', '3']) {
    Object.assign(form, { symbol: ' rb2605 ', target })
    await submit()
  }
  const body = { assetUnitId: 2, symbol: 'RB2605', positionDirection: 'SHORT', targetPosition: 3, operator: '7' }
  expect(writes()).toEqual([['/api/v1/signalMonitor/monitorItems', { ...body, remark: '信号监控页面新增监控项' }]])
})

test('a monitor item without a response is sent once, and keeps no other one from being added later', async () => {
  // Only the adding of an item hangs; the list itself can be read.
  respond('/monitorItems', ({ symbol }) => (symbol ? new Promise(() => undefined) : ok([])))
  const { form, open, close, submit } = onPage(() =>
    useMonitorForm(
      () => unit,
      () => undefined,
    ),
  )
  const add = (symbol: string) => {
    Object.assign(form, { symbol, target: '1' })
    void submit()
  }
  await open(1)
  add('rb2605')
  // Pressed while the first item is unanswered, so it is not sent, even for another contract.
  // Closing and opening again frees the form for cu2605.
  add('rb2610')
  close()
  await open(1)
  add('cu2605')
  expect(writes()).toMatchObject([
    [expect.anything(), { symbol: 'RB2605' }],
    [expect.anything(), { symbol: 'CU2605' }],
  ])
})

test('a confirmation without a response is never called done, also when its signal has moved to another page', async () => {
  // Two legs of one signal: the message has to name both, as they are confirmed together.
  respond('/pending', () =>
    ok([
      { signalId: 8, ...COPPER },
      { signalId: 8, ...COPPER, symbol: 'CU2606', direction: 'SELL' },
    ]),
  )
  const monitor = await openMonitor()
  // Signal 8 has moved to page 2, so its absence from page 1 proves nothing and the outcome stays
  // unknown.
  respond('/pending', ({ page }) => ok({ items: [{ signalId: page === 2 ? 8 : 9 }], totalPages: 2 }))
  respond('/confirm', noResponse)
  void monitor.confirmOne(8)
  await later(5000)
  expect(toasts).toEqual(['warning: CU2605 买 2 手、CU2606 卖 2 手：确认结果未知，正在核对实际状态'])
  // Now no page lists it, yet the message just sends the user to the orders and claims no success.
  respond('/pending', () => ok([{ signalId: 9 }]))
  await later(1000)
  expect(toasts.slice(1)).toEqual(['info: CU2605 买 2 手、CU2606 卖 2 手：信号已不在待执行列表，请在委托中核对'])
})
