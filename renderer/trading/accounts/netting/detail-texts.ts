/*
 * Builds the detail texts of a netting batch: the participant columns, the cards about target and
 * execution, and the steps from target to net execution. The functions only read their arguments
 * and return display data. Quantities pass through numberOf, and a missing one becomes a dash or
 * counts as 0, depending on the place.
 */
import type { NettingCalculation, NettingHistory, NettingParticipant } from '@/renderer/trading/api/accounting-records'
import { numberOf } from '@/renderer/trading/api/fields'
import { LOT_TOLERANCE } from '@/renderer/trading/shared/sheets/formats'
import type { TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText, formatNetLots } from '@/renderer/ui/format'

/**
 * A missing target counts as 0, so such a participant is listed as 清仓 with 0 手.
 */
const targetOf = (participant: NettingParticipant) => numberOf(participant.targetNetQuantity) ?? 0

/** Only listed: no part of the executed target. */
export const isExcluded = ({ includedInExecution }: NettingParticipant) => includedInExecution === false

function targetSide(participant: NettingParticipant): string {
  const target = targetOf(participant)
  if (target > 0) return '多'
  return target < 0 ? '空' : '清仓'
}

/** The unit at which the cockpit can open for this participant. */
export const locatedUnitId = ({ canLocate, locateAction }: NettingParticipant) =>
  (canLocate === true && numberOf(locateAction?.assetUnitId)) || undefined

/**
 * The batch supplies the symbol for rows that have none. The locate column has no text of its own
 * and is filled through its slot.
 */
export const participantColumns = (batch: NettingHistory, withLocate: boolean): TextColumn<NettingParticipant>[] => [
  { head: '资金单元', text: (row) => row.assetUnitName || row.assetUnitCode || `资金单元 #${row.assetUnitId ?? '—'}` },
  { head: '参与策略', text: (row) => row.workflowName || row.strategyName || '—' },
  { head: '品种', width: '88px', text: (row) => row.symbol || batch.symbol || '—' },
  {
    head: '目标方向',
    width: '72px',
    text: targetSide,
    tone: (row) => (targetOf(row) < 0 ? 'fall' : 'rise'),
  },
  { head: '目标手数', align: 'right', width: '80px', text: (row) => `${Math.abs(targetOf(row))} 手` },
  {
    head: '执行口径',
    align: 'right',
    width: '160px',
    // A label from the response wins over the local wording, while the tone below depends on the
    // exclusion flag alone.
    text: (row) => row.executionScopeLabel || (isExcluded(row) ? '仅展示，不参与执行' : '计入轧差目标'),
    tone: (row) => (isExcluded(row) ? 'attention' : undefined),
  },
  ...(withLocate ? [{ head: '定位', align: 'right', width: '72px', slot: 'locate' } as const] : []),
]

export function calculationCards(calculation: NettingCalculation) {
  // Up to 10 characters are shown whole; a longer version is cut to its first 8, so a1b2c3d4e5f6
  // becomes va1b2c3d4.
  const version = calculation.targetVersion || '—'
  return [
    {
      label: '最新目标版本',
      value: version.length > 10 ? `v${version.slice(0, 8)}` : version,
      note: formatDateTimeText(calculation.targetTime),
    },
    {
      label: '历史目标记录',
      value: `${calculation.previousTargetVersionCount ?? 0} 个历史版本`,
      note: '仅供本批次追溯',
    },
    { label: '柜台快照', value: formatDateTimeText(calculation.brokerSnapshotTime), note: '按最新资金核对' },
    {
      label: '执行方式',
      value: calculation.executionMethodLabel || '跨单元净额执行',
      note: calculation.internalOffsetRule || '反向目标先内部抵消',
    },
  ]
}

/** A term of a sum: zero has a sign too. */
const term = (value: unknown) => `${Number(value) < 0 ? '' : '+'}${numberOf(value) ?? 0}`

/**
 * Only the plus has to be added: 3 gives +3 手, -2 gives -2 手 and 0 stays 0 手.
 */
function signedLots(value: unknown): string {
  const lots = numberOf(value)
  return lots === undefined ? '—' : `${lots > 0 ? '+' : ''}${lots} 手`
}

/**
 * Amounts up to and including the tolerance need no execution; beyond it the sign picks the side,
 * so -5 gives 卖出 5 手.
 */
function executionText(value: unknown): string {
  const lots = numberOf(value)
  if (lots === undefined) return '—'
  return Math.abs(lots) <= LOT_TOLERANCE ? '无需执行' : `${lots > 0 ? '买入' : '卖出'} ${Math.abs(lots)} 手`
}

/** The last step is the result. */
export function calculationSteps(calculation: NettingCalculation, batch: NettingHistory) {
  // The calculation's own managed quantity is preferred to the batch's, and a 0 there is kept.
  const { targetNetQuantity: target, pendingExecutionNetQuantity: pending, targetTerms = [] } = calculation
  const managed =
    calculation.managedActualNetQuantity ?? calculation.managedNetQuantity ?? batch.managedNetQuantity ?? 0
  // Terms of 3, -2 and 0 read as +3 -2 +0. The total after the equals sign is the target as given,
  // not a sum made here.
  const sum = targetTerms.map(({ netQuantity }) => term(netQuantity)).join(' ')
  // D and E are shown as received, not computed. The parentheses keep a negative M readable: T = 5
  // and M = -2 give 5 − (-2).
  return [
    {
      label: '最新目标净仓 T',
      note: sum ? `${sum} = ${term(target)}` : '按参与策略目标汇总',
      value: formatNetLots(target),
    },
    { label: '系统所属实际净仓 M', note: '各参与资金单元的系统账本实际净仓', value: formatNetLots(managed) },
    {
      label: '目标未完成量 D = T − M',
      note: `${numberOf(target) ?? 0} − (${numberOf(managed) ?? 0})`,
      value: signedLots(calculation.differenceBeforeActiveOrders),
    },
    { label: '待执行净额 E', note: '按账号层净额计算', value: signedLots(pending) },
    { label: '账号层净执行', note: '', value: executionText(pending) },
  ]
}
