/*
 * Turns a partition overview into labelled totals with help texts; without a summary, the unit
 * count falls back to the number of listed units and then to a dash.
 */
import { formatMoney, formatPercent } from '@/renderer/ui/format'
import type { PartitionOverview } from '@/renderer/trading/api/accounting-records'

/** The totals of the account's capital units. */
export function ledgerFigures({ summary = {}, assetUnits }: PartitionOverview) {
  // Alternatives for one figure, tried in this order below. A value of 0 counts as present and is
  // shown instead of the next field.
  const { unitReservedCash, reservedCash, availableCash, reserveBalance } = summary
  return [
    {
      label: '资产单元数',
      text: String(summary.assetUnitCount ?? assetUnits?.length ?? '—'),
      help: '该真实账号下挂载的资产单元总数（含已停止）。',
    },
    {
      label: '内部分仓总权益',
      text: formatMoney(summary.internalEquity),
      help: '系统计算：Σ各资产单元虚拟权益，非柜台字段。',
    },
    {
      label: '单元预留资金',
      text: formatMoney(unitReservedCash ?? reservedCash ?? availableCash ?? reserveBalance),
      help: '各个资金单元可用资金汇总，即各资产单元权益扣除占用保证金后的合计。',
    },
    {
      label: '占用保证金',
      text: formatMoney(summary.occupiedMargin),
      help: '系统计算：Σ各资产单元占用保证金，与柜台对账见「柜台对账」tab。',
    },
    {
      label: '净敞口率',
      text: formatPercent(summary.netExposureRatio),
      help: '系统计算：|多头总市值－空头总市值| ÷ 内部分仓总权益，反映账户整体方向性风险暴露。',
    },
  ]
}
