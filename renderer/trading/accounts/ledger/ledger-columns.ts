/*
 * Defines the columns of the ledger table, in which each row is a capital unit. Two factories
 * cover the repeated shapes, plain money and signed profit, while the name and the net value are
 * written out. Each column carries its own text function, so formatting stays with the column.
 */
import { formatDecimal, formatMoney, formatSignedAmount, profitTone } from '@/renderer/ui/format'
import type { TableColumn } from '@/renderer/ui/table/table-columns'
import type { AssetUnitLedger } from '@/renderer/trading/api/accounting-records'

interface LedgerColumn extends TableColumn {
  key: keyof AssetUnitLedger
  help?: string
  text(unit: AssetUnitLedger): string
  tone?(unit: AssetUnitLedger): 'rise' | 'fall' | undefined
}

/**
 * The narrow key type keeps fields such as the unit's name out of formatMoney.
 */
const money = (key: 'equity' | 'availableCash' | 'occupiedMargin', head: string, help: string): LedgerColumn => ({
  key,
  head,
  help,
  align: 'right',
  width: '14.5%',
  text: (unit) => formatMoney(unit[key]),
})
const profit = (
  key: 'positionProfit' | 'cumulativeProfit',
  head: string,
  width: string,
  help: string,
): LedgerColumn => ({
  key,
  head,
  help,
  align: 'right',
  width,
  text: (unit) => formatSignedAmount(unit[key]),
  // Derived from the formatted text rather than the raw number, so the colour follows the figure
  // as shown.
  tone: (unit) => profitTone(formatSignedAmount(unit[key])),
})

/**
 * The widths given add up to 76.5%, which leaves 23.5% for the name column.
 */
export const LEDGER_COLUMNS: LedgerColumn[] = [
  { key: 'assetUnitName', head: '资金单元', text: (unit) => unit.assetUnitName || '—' },
  money(
    'equity',
    '权益',
    '系统内部虚拟账：该单元分配资金 + 持仓浮动盈亏 + 累计平仓盈亏 - 累计手续费 + 累计出入金净额，按本单元自己的持仓和成交流水逐笔滚算，不是从账户总权益里按比例拆出来的；入金/出金会直接体现在这个数字上。',
  ),
  money('availableCash', '可用资金', '系统计算 = 权益 - 占用保证金，本单元虚拟台账下的可用额度。'),
  money(
    'occupiedMargin',
    '占用保证金',
    '系统计算：该单元当前持仓按合约保证金率逐笔折算的占用金额，是自下而上算出来的，不是从账户总保证金按比例分摊。',
  ),
  profit('positionProfit', '持仓盈亏', '12%', '本单元持仓的浮动盈亏，按最新行情计算。'),
  profit(
    'cumulativeProfit',
    '累计盈亏',
    '13%',
    '该单元开仓以来的累计交易盈亏 =（权益 - 累计出入金净额）- 初始分配资金；入金/出金是内部资金划转，计算前已剔除，不会被算成盈利或亏损。',
  ),
  {
    key: 'netAssetValue',
    head: '净值',
    help: '采用时间加权净值（TWR）计算，用于衡量不受入金、出金影响的真实交易表现。系统以资金实际变动日期为分段节点：每个区间独立计算本段收益率，本段收益率 = 本段盈利 ÷ 本段开始时的本金；再将各段收益连乘，累计净值 = (1 + 第 1 段收益率) × (1 + 第 2 段收益率) ×…× (1 + 第 n 段收益率)。因此，入金或出金不会造成净值的机械跳变。',
    align: 'right',
    width: '8%',
    text: (unit) => formatDecimal(unit.netAssetValue, 4),
  },
]
