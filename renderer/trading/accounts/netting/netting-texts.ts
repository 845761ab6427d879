/*
 * Turns netting batches into the texts, tones and columns of two tables, one for pending batches
 * and one for history. Texts that come ready with a batch take precedence; otherwise they are
 * composed here from its numbers. Statuses pass through upper before they are compared. Both
 * tables share the contract column.
 */
import { NETTING_RESULT_LABELS, type NettingHistory } from '@/renderer/trading/api/accounting-records'
import { numberOf } from '@/renderer/trading/api/fields'
import { formatQuantity, LOT_TOLERANCE, upper } from '@/renderer/trading/shared/sheets/formats'
import type { TagTone, TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText, formatNetLots, profitTone } from '@/renderer/ui/format'

/**
 * Empty strings fall through as well, so an unknown status is shown raw before the dash is used.
 */
export const resultText = ({ resultLabel, resultStatus }: NettingHistory) =>
  resultLabel || NETTING_RESULT_LABELS[upper(resultStatus)] || resultStatus || '—'

export const needsConfirmation = (batch: NettingHistory) => upper(batch.resultStatus) === 'PENDING_CONFIRMATION'

/**
 * Unknown statuses end as idle. REPAIR_SUBMITTED is ok here but a warning in historyTone.
 */
function pendingTone(batch: NettingHistory): TagTone {
  const status = upper(batch.resultStatus)
  if (status === 'ALIGNED' || status === 'REPAIR_SUBMITTED') return 'ok'
  return needsConfirmation(batch) || status === 'MANUALLY_ACCEPTED' ? 'warn' : 'idle'
}

/** Failed, handled by the user, or aligned. */
export function historyTone({ resultStatus }: NettingHistory) {
  // Has to come first: a status containing both REPAIR and FAILED would otherwise match the
  // pattern below and appear as a mere warning.
  if (upper(resultStatus).includes('FAILED')) return 'danger'
  return /REPAIR|ACCEPTED|IGNORE/.test(upper(resultStatus)) ? 'warn' : 'ok'
}

/**
 * A positive difference means buying: 3 gives 需买入 3 手. One exactly at the tolerance is not yet
 * aligned.
 */
function nettingDifferenceLabel(value: unknown): string {
  const difference = numberOf(value)
  if (difference === undefined) return '—'
  if (Math.abs(difference) < LOT_TOLERANCE) return '已对齐'
  return `${difference > 0 ? '需买入' : '需卖出'} ${Math.abs(difference)} 手`
}

export function participationText(batch: NettingHistory): string {
  const participants = batch.participatingStrategies ?? []
  // Missing or invalid ids fail the comparison with 0 and drop out, and the set counts a unit once
  // however many strategies it has.
  const unitIds = new Set(participants.map(({ assetUnitId }) => Number(assetUnitId)).filter((id) => id > 0))
  // A given count is used even if it is 0. Without counts, labels or display entries, three
  // participants in units 7, 7 and 8 give 2 units and 3 strategies.
  const units = batch.participatingAssetUnitCount ?? (unitIds.size || batch.unitLabels?.length || participants.length)
  const strategies = batch.participatingStrategyCount ?? (batch.participantDisplay?.length || participants.length)
  return `${units} 个资金单元 · ${strategies} 个策略`
}

export const unitText = (batch: NettingHistory) => batch.unitDisplay || batch.unitLabels?.join(' / ') || '—'

export function positionText(batch: NettingHistory, side: 'target' | 'broker'): string {
  const ready = batch[`${side}PositionDisplay`] || batch[`${side}Display`]
  if (ready) return ready
  const quantities = (['Long', 'Short', 'Net'] as const).map((kind) => numberOf(batch[`${side}${kind}Quantity`]))
  // An unknown position must not read as a flat one.
  if (quantities.every((quantity) => quantity === undefined)) return '—'
  // At least one quantity is known here, so the missing ones may count as 0.
  const [long, short, given] = quantities.map((quantity = 0) => quantity)
  if (long && short) return `多头净${Math.abs(long)}/空头净${Math.abs(short)}`
  // The sign of a short quantity does not matter: 3 and -3 both give 净空3 when there is no long
  // side. The given net is used only when this difference is 0.
  const net = Math.abs(long) - Math.abs(short) || given
  return net === 0 ? '净仓0' : `${net > 0 ? '净多' : '净空'}${Math.abs(net)}`
}

const CONTRACT_COLUMN: TextColumn<NettingHistory> = {
  head: '合约',
  text: (batch) => batch.symbol || '—',
  beside: (batch) => batch.varietyName,
}

export const PENDING_COLUMNS: TextColumn<NettingHistory>[] = [
  CONTRACT_COLUMN,
  { head: '参与轧差', width: '21%', slot: 'participation' },
  { head: '对账时间', width: '15%', text: (batch) => formatDateTimeText(batch.nettingTime) },
  { head: '最新目标净仓', align: 'right', width: '10%', text: (batch) => formatNetLots(batch.targetNetQuantity) },
  { head: '柜台真实仓', align: 'right', width: '10%', text: (batch) => formatNetLots(batch.brokerNetQuantity) },
  {
    head: '仓差 / 待执行',
    align: 'right',
    width: '11%',
    bold: true,
    text: (batch) => nettingDifferenceLabel(batch.difference),
    // Takes its tone from the formatted quantity, not from the label, which holds words.
    tone: (batch) => profitTone(formatQuantity(batch.difference)),
  },
  { head: '状态', align: 'right', width: '11%', text: resultText, tag: pendingTone },
  { head: '操作', align: 'right', width: '76px', slot: 'action' },
]

/**
 * Positions go through positionText, so a batch with both sides shows long and short, where the
 * pending table shows the net quantity only.
 */
export const HISTORY_COLUMNS: TextColumn<NettingHistory>[] = [
  { head: '轧差时间', width: '160px', text: (batch) => formatDateTimeText(batch.nettingTime) },
  { ...CONTRACT_COLUMN, width: '150px' },
  { head: '单元', slot: 'units' },
  { head: '轧差目标净仓', align: 'right', width: '140px', text: (batch) => positionText(batch, 'target') },
  { head: '柜台真实仓', align: 'right', width: '140px', text: (batch) => positionText(batch, 'broker') },
  { head: '处理结果', align: 'right', width: '130px', slot: 'result' },
]
