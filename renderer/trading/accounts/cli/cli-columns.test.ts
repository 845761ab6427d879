/*
 * Checks how raw backend rows become cell texts and tones, which rows the filter keeps, and when
 * the reconcile form yields a payload. All of these are plain functions, so each case passes in a
 * row or a set of fields and compares the result.
 */
import { expect, test } from 'vitest'
import { CLI_COLUMNS, type CliKind, type CliRecord } from './cli-columns'
import { filterRows } from './cli-filter'
import { emptyFields, payloadOf } from './reconcile-form'

// Each case has the list, the column key, the row, the expected text and, where there is one, the
// tone. The `created_at` case shows that backend times are read as UTC and displayed eight hours
// later.
test.each<[CliKind, string, CliRecord, string, string?]>([
  ['positions', 'symbol', { contractCode: 'CU2603' }, 'CU2603'],
  ['positions', 'direction', { direction: 'short' }, '空', 'fall'],
  ['positions', 'price', { price: '23730.3333333' }, '23,730.333333'],
  ['positions', 'holding_pnl', { holding_pnl: -20.5 }, '-20.5', 'fall'],
  ['trades', 'offset', { offset: 'CLOSETODAY' }, '平今'],
  ['trades', 'trading_day', { trading_day: '20260105' }, '2026-01-05'],
  ['trades', 'quantity', { quantity: '' }, '—'],
  ['orders', 'price', { price_type: 'MARKET', price: 3112 }, '—'],
  ['orders', 'price_type', { price_type: 'STOP' }, 'STOP'],
  ['orders', 'created_at', { created_at: '2024-03-05 13:04:09' }, '2024/03/05 21:04:09'],
  ['orders', 'status', { status: 'UNKNOWN', historical_unknown: true }, '历史待核验（不阻断交易）', 'attention'],
  [
    'orders',
    'status',
    { status: 'FILLED', historical_unknown: true, manually_reconciled: true },
    '全部成交（历史操作待核验，不阻断交易）（有人工核验记录）',
  ],
])('%s, %s: %j reads %s', (kind, key, row, text, tone) => {
  const column = CLI_COLUMNS[kind].find((candidate) => candidate.key === key)!
  expect({ text: column.text(row), tone: column.tone?.(row) }).toEqual({ text, tone })
})

test('closed positions are hidden, and the filter matches contracts and ids', () => {
  // The first two rows are closed, one by `volume` and one by the text "0" in `position`. The
  // third has no volume at all and stays, because an unknown volume does not count as closed.
  const positions = [{ volume: 0 }, { position: '0' }, { symbol: 'CU2603' }, { contract_code: 'rb2605', volume: 2 }]
  expect(filterRows(positions, 'positions', '')).toEqual(positions.slice(2))
  expect(filterRows(positions, 'positions', ' RB ')).toEqual([positions[3]])
  expect(filterRows([{ cli_order_id: 'cli-17' }, { volume: 0 }], 'orders', '17')).toHaveLength(1)
})

const order = { cli_order_id: 'cli-7', contract_code: 'CU2603', trading_day: '20260105', revision: 'r1' }
// With 2 of 5 lots recorded, a cancelled order can have 2 to 4 filled lots and a filled one
// exactly 5. A rejected order would need 0, which is below the recorded 2, so no number fits.
test.each([
  ['FILLED', '5', true],
  ['FILLED', '4', false],
  ['CANCELLED', '4', true],
  ['CANCELLED', '5', false],
  ['CANCELLED', '1', false],
  ['CANCELLED', '2.5', false],
  ['CANCELLED', '', false],
  ['REJECTED', '2', false],
])('%s with %j of 5 lots, of which 2 were recorded: %s', (finalStatus, filledQuantity, isPossible) => {
  const item = { ...order, quantity: 5, filled_quantity: 2, can_reconcile: true }
  const fields = {
    ...emptyFields(),
    finalStatus,
    filledQuantity,
    evidence: ' 柜台回单编号 70410442 ',
    isConfirmed: true,
  }
  expect(payloadOf(item, fields)?.evidence).toBe(isPossible ? '柜台回单编号 70410442' : undefined)
  // Nine characters plus spaces: the length is measured after trimming, so padding does not reach
  // the minimum of ten.
  expect(payloadOf(item, { ...fields, evidence: '一二三四五六七八九      ' })).toBeUndefined()
  expect(payloadOf(item, { ...fields, isConfirmed: false })).toBeUndefined()
})
