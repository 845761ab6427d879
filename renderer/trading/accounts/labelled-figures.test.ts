/*
 * Guards against a label that is wired to the wrong field. Raw responses pass through the real
 * readers and then the figure builders or columns, and the resulting texts are compared by label.
 * A swapped field shows up as a wrong number.
 */
import { expect, test } from 'vitest'
import { readPartitionOverview } from '@/renderer/trading/api/accounting-readers'
import { readRealAccount } from '@/renderer/trading/api/real-account'
import { LEDGER_COLUMNS } from './ledger/ledger-columns'
import { ledgerFigures } from './ledger/ledger-figures'
import { cardFigures } from './overview/card-figures'

// Raw response data in which every field has a value of its own.
const account = {
  id: 1,
  dynamicEquity: 11,
  availableCash: 12,
  cumulativeProfit: 13,
  occupiedMargin: 14,
  closeProfit: 15,
}
const cliAccount = { ...account, accountMode: 'DIRECT_CLI', brokerSnapshot: { available: true } }
/**
 * The cash of 23 and the reserve of 24 differ on purpose: the summary is expected to show 23, the
 * field that comes first in the fallback order.
 */
const ledger = readPartitionOverview({
  summary: {
    assetUnitCount: 21,
    internalEquity: 22,
    availableCash: 23,
    reserveBalance: 24,
    occupiedMargin: 25,
    netExposureRatio: 0.26,
  },
  assetUnits: [
    {
      assetUnitName: '趋势',
      equity: 31,
      availableCash: 32,
      occupiedMargin: 33,
      positionProfit: -34,
      closeProfit: 35,
      cumulativeProfit: 36,
      netAssetValue: 1.37,
    },
  ],
})
const card = { 动态权益: '¥11.00', 可用资金: '¥12.00', 累计盈亏: '+¥13.00', 保证金占用: '¥14.00' }

test.each([
  ['account card', cardFigures(readRealAccount(account)), card],
  ['CLI account card', cardFigures(readRealAccount(cliAccount)), card],
  [
    'ledger summary',
    ledgerFigures(ledger),
    { 资产单元数: '21', 内部分仓总权益: '¥22.00', 单元预留资金: '¥23.00', 占用保证金: '¥25.00', 净敞口率: '+26.00%' },
  ],
  [
    'ledger row',
    LEDGER_COLUMNS.map((column) => ({ label: column.head, text: column.text(ledger.assetUnits![0]) })),
    {
      资金单元: '趋势',
      权益: '¥31.00',
      可用资金: '¥32.00',
      占用保证金: '¥33.00',
      持仓盈亏: '-34.00',
      累计盈亏: '+36.00',
      净值: '1.3700',
    },
  ],
])('each label of the %s shows its own field', (_name, figures, expected) => {
  // Comparing as objects ignores the order of the figures, but a missing or additional label still
  // fails.
  expect(Object.fromEntries(figures.map(({ label, text }) => [label, text]))).toEqual(expected)
})
