/*
 * Words the cells of a position comparison: the strategy's target, the netted target, the broker's
 * holding, the pending repair and the note. Quantities are tried in a fixed order of preference
 * with ??, so a 0 that was sent counts and an absent one passes to the next. Signed net quantities
 * take their side from the sign, the others from the line's direction. The note reuses the target,
 * broker and repair wordings, so a change to those shows there too.
 */
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import type { PositionComparison as Line } from '@/renderer/trading/api/live-trading/activity-records'
import { formatPrice, isShort } from '../formats'
import { upper, LOT_TOLERANCE } from '@/renderer/trading/shared/sheets/formats'

const ORDER_VERBS: Partial<Record<string, string>> = { BUY: '买入', SELL: '卖出' }
const OPENING_VERBS: Partial<Record<string, string>> = { BUY: '开多', SELL: '开空' }

/**
 * Rounding remains count as no position: 1e-10 reads as 空仓 0 手.
 */
const isFlat = (quantity: number) => Math.abs(quantity) < LOT_TOLERANCE
/**
 * Drops the sign, since the side is worded separately: -1200 on a short line becomes 空 1,200 手.
 */
const size = (quantity: number) => formatPrice(Math.abs(quantity))
const sideOf = (line: Line) => (isShort(line) ? '空' : '多')

function netText(quantity: number | undefined, side: string): string {
  if (quantity === undefined) return '—'
  return isFlat(quantity) ? '空仓 0 手' : `净${side} ${size(quantity)} 手`
}

/**
 * The 0 merely picks a side for the comparison; an undefined quantity is still passed on and shows
 * as a dash.
 */
const netTextBySign = (quantity?: number) => netText(quantity, (quantity ?? 0) < 0 ? '空' : '多')

export const isPaperLine = (line: Line) => upper(line.executionSource) === 'PAPER'

export function strategyTargetText(line: Line): string {
  const worded = line.strategyTargetText?.trim()
  // The placeholder 暂无目标 does not end the search, so a quantity of 0 behind it can still say 空仓.
  if (worded && worded !== '暂无目标') return worded
  const quantity = line.strategyTargetQuantity ?? line.accountNettingTargetQuantity ?? line.strategySignalQuantity
  if (quantity === undefined) return '—'
  return isFlat(quantity) ? '空仓' : `${sideOf(line)} ${size(quantity)} 手`
}

export function nettingTargetText(line: Line): string {
  // The net target carries its own sign and overrides the direction: -2 on a long line reads 净空 2
  // 手.
  if (line.accountNettingTargetNetQuantity !== undefined) return netTextBySign(line.accountNettingTargetNetQuantity)
  const quantity = line.accountNettingTargetQuantity ?? line.strategyTargetQuantity ?? line.strategySignalQuantity
  return netText(quantity, sideOf(line))
}

export function brokerText(line: Line): string {
  const filled = netText(line.brokerFilledQuantity, sideOf(line))
  if (isPaperLine(line)) return `虚拟成交 ${filled}`
  // A net position that was sent as null is unknown; the filled quantity is no stand-in for it.
  return 'brokerActualNetQuantity' in line ? netTextBySign(line.brokerActualNetQuantity) : filled
}

/**
 * Prefers the line's pending quantity to the action's. A pending 0 therefore stands against an
 * action of 3 lots, and nothing is left to repair.
 */
function repairOf(line: Line) {
  const action = line.supplementAction
  const side = upper(textOf(action.side))
  const offset = upper(textOf(action.offset))
  return {
    quantity: line.pendingRepairQuantity ?? numberOf(action.quantity) ?? 0,
    side,
    verb: ORDER_VERBS[side] ?? '补差',
    closes: offset.startsWith('CLOSE'),
    opens: offset === 'OPEN',
  }
}

export const NOTHING_PENDING = '无需补差'

export function pendingText(line: Line): string {
  // Execution under way hides an acknowledgement, and an acknowledgement hides a quantity that is
  // still pending.
  if (upper(line.executionStatus) === 'EXECUTING') return '执行中'
  if (line.acknowledged === true) return '已忽略'
  const { quantity, verb } = repairOf(line)
  return quantity > 0 ? `需${verb} ${size(quantity)} 手` : NOTHING_PENDING
}

/** The order that a supplement places, such as "开多 2 手"; empty without a quantity. */
export function supplementActionText(line: Line): string {
  // Reverses the preference of repairOf, because the order goes by the action's own quantity: 3 in
  // the action beats 9 pending.
  const quantity =
    numberOf(line.supplementAction.quantity) ?? line.pendingRepairQuantity ?? line.unfinishedQuantity ?? 0
  if (quantity <= 0) return ''
  const { side, closes } = repairOf(line)
  // A close names the side that is held, not the side of the order: selling to close a long line
  // is 平多.
  const verb = closes ? `平${sideOf(line)}` : (OPENING_VERBS[side] ?? '补差')
  return `${verb} ${size(quantity)} 手`
}

/**
 * For a short paper line with target 1, filled 2 and a closing sale of 3, this gives 空 1 手, 净空2手
 * and 卖出平仓3手.
 */
function signalNote(line: Line, signalId: string): string {
  const filled = line.brokerFilledQuantity ?? 0
  const paper = isFlat(filled) ? '空仓（0手）' : `净${sideOf(line)}${size(filled)}手`
  const broker = isPaperLine(line) ? paper : brokerText(line)
  const { quantity, verb, closes, opens } = repairOf(line)
  const openingWord = opens ? '开仓' : ''
  const offset = closes ? '平仓' : openingWord
  const repair = quantity > LOT_TOLERANCE ? `${verb}${offset}${size(quantity)}手` : '无需补差'
  return `来源信号 #${signalId}。目标持仓：${strategyTargetText(line)}，柜台持仓：${broker}，待补操作：${repair}。`
}

export function noteText(line: Line): string {
  // Without a signal of its own the line takes the last of its list, so [4, 5] gives #5; an empty
  // list falls through to the failures.
  const signalId = line.signalId || line.signalIds.at(-1)
  if (signalId) return signalNote(line, signalId)
  const failures = line.failureReasons.map(({ message }) => message).filter(Boolean)
  if (failures.length) return failures.join('；')
  if (line.executionPaused === true && line.pauseReason) return line.pauseReason
  return line.matched === true ? '持仓已对齐，无需操作' : line.note || '—'
}
