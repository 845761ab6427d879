/*
 * Turns the codes of orders, trades and signals into the Chinese words and badge colours of the
 * activity lists. Codes are put through upper before they are looked up, except for order methods,
 * which must match exactly. What has no translation is mostly shown as it was sent, and a missing
 * value as a dash. The functions only compute from their arguments, so they can be called for any
 * row in any order.
 */
import type { AssetUnitOrder, AssetUnitTrade, TradeSignal } from '@/renderer/trading/api/live-trading/activity-records'
import type { Contract } from '@/renderer/trading/api/live-trading/records'
import { formatLots } from '../formats'
import { upper } from '@/renderer/trading/shared/sheets/formats'

export type BadgeTone = 'ok' | 'info' | 'danger' | 'warn'

/**
 * The trim removes the blank that is left over when there is no variety name.
 */
export const contractText = ({ symbol, varietyName = '' }: Contract) => `${symbol || '—'} ${varietyName}`.trim()

const DIRECTION_WORDS: Record<string, string> = { BUY: '买', SELL: '卖', LONG: '多', SHORT: '空' }

export const directionWord = (side?: string) => DIRECTION_WORDS[upper(side)] ?? (side || '—')

export function offsetWord(offset?: string): string {
  // Separators are dropped, so CLOSE_TODAY becomes CLOSETODAY and counts as a close, like any code
  // that begins with CLOSE.
  const code = upper(offset).replace(/[\s_-]/g, '')
  if (code === 'OPEN') return '开'
  return code.startsWith('CLOSE') ? '平' : offset || '—'
}

/**
 * The first matching pattern wins, so the order of the tests matters. A status that matches none,
 * or is missing, gets "warn".
 */
export function badgeTone(status?: string): BadgeTone {
  const text = upper(status)
  if (/成功|成交|FILLED|COMPLETE|ACCEPTED|RUNNING|已处理/.test(text)) return 'ok'
  if (/模拟|PAPER/.test(text)) return 'info'
  return /拒绝|失败|CANCEL|REJECT|STOP/.test(text) ? 'danger' : 'warn'
}

/**
 * Shared by orders and signals. Each map below adds its own words, since FILLED reads differently
 * for the two.
 */
const COMMON_STATUSES = {
  CANCELED: '已撤单',
  CANCELLED: '已撤单',
  PARTIAL_FILLED: '部分成交',
  COMPLETED: '已完成',
  REJECTED: '已拒绝',
}
const ORDER_STATUSES: Record<string, string> = {
  ...COMMON_STATUSES,
  FILLED: '已成交',
  SUBMITTED: '已报',
  PENDING: '待处理',
}
const SIGNAL_STATUSES: Record<string, string> = {
  ...COMMON_STATUSES,
  QUEUED: '排队中',
  TASK_CREATED: '执行中',
  EXTERNAL_PLANNED: '执行中',
  FILLED: '全部成交',
  FAILED: '失败',
}

export function orderStatusText(order: AssetUnitOrder): string {
  // An empty status does not fall back to statusText, because only null and undefined do.
  const text = (order.status ?? order.statusText ?? '').trim()
  if (text === '全部成交') return '已成交'
  // The code is looked up in preference to the text; if it is unknown, the text is shown. With
  // status "SUBMITTED" and no code the result is 已报.
  return ORDER_STATUSES[upper(order.statusCode || text)] ?? (text || '—')
}

export function isFullyFilled(order: AssetUnitOrder): boolean {
  const { status, statusCode, orderStatus, statusText, detailStatus = '' } = order
  const words = upper(`${status ?? statusCode ?? orderStatus ?? statusText ?? ''} ${detailStatus}`)
  // The lookbehind keeps PARTIAL_FILLED from counting as filled.
  if (/全部成交|已成交|已完成|COMPLETED|(?<!PARTIAL_)FILLED/.test(words)) return true
  const { quantity = 0, filledQuantity = 0, cancelledQuantity } = order
  // Decides when the words do not: 5 of 5 lots with none cancelled is filled. Missing quantities
  // count as 0, and the first test keeps such an order from passing as 0 of 0.
  return quantity > 0 && filledQuantity >= quantity && !cancelledQuantity
}

const NOTHING_LEFT = '全部成交，无剩余'

export function orderDetailText(order: AssetUnitOrder): string {
  const detail = order.detailStatus?.trim()
  // A specific detail from the backend is shown as it is. The two phrases for a full fill are not
  // taken at their word but checked against the quantities below.
  if (detail && detail !== '全部成交' && detail !== NOTHING_LEFT) return detail
  const { quantity, filledQuantity: filled, cancelledQuantity: cancelled, activeQuantity: active } = order
  // The backend's own word counts only where it sent no quantities.
  const isFilled = quantity === undefined || filled === undefined ? !!detail : filled > 0 && filled >= quantity
  // For 5 of 5 filled lots with nothing cancelled or active this is the result. With 2 of 5 filled
  // and 3 cancelled the last line lists the parts instead.
  if (isFilled && !cancelled && !active) return NOTHING_LEFT
  if (!filled && !cancelled && !active) return '—'
  return `成交 ${formatLots(filled)} · 撤单 ${formatLots(cancelled)} · 活动中 ${formatLots(active)}`
}

const TRADE_SOURCES: Record<string, string> = { INTERNAL_MATCH: '内部撮合', EXTERNAL: '外部成交', PAPER: '模拟成交' }

/**
 * The backend's own text comes first. Without it, a set isInternalMatch overrides the source type.
 */
export const tradeSourceText = (trade: AssetUnitTrade) =>
  trade.tradeSourceText?.trim() ||
  (TRADE_SOURCES[trade.isInternalMatch === true ? 'INTERNAL_MATCH' : upper(trade.tradeSourceType)] ?? '—')

/**
 * The sign of the change is dropped, as the words already give the direction: BUY, OPEN and -2
 * make "买开 2 手".
 */
export function instructionText({ instructionText: text, side, offset, targetPositionChange: change }: TradeSignal) {
  if (text) return text
  if (!side && !offset) return '—'
  return `${directionWord(side)}${offsetWord(offset)}${change === undefined ? '' : ` ${Math.abs(change)} 手`}`
}

/**
 * The requested quantity wins even when it is 0; the size of the position change is used only
 * where none was sent.
 */
export const requestedLots = ({ requestedQuantity, targetPositionChange: change }: TradeSignal) =>
  formatLots(requestedQuantity ?? (change === undefined ? undefined : Math.abs(change)))

/**
 * Matched by exact case, so each spelling in use needs its own entry.
 */
const ORDER_METHODS = new Map([
  ['SIGNAL_ONLY', '仅看信号'],
  ['signal_only', '仅看信号'],
  ['MANUAL_CONFIRM', '人工确认'],
  ['MANUAL_CLOSE', '人工平仓'],
  ['MANUAL_REPAIR', '人工补差'],
  ['AUTO_EXECUTION', '全自动'],
  ['auto_approved', '全自动'],
])

export const orderMethodWord = (method = '') => ORDER_METHODS.get(method) ?? (method || '—')

export function signalStatus({ statusText, status }: TradeSignal): { text: string; badge: BadgeTone } {
  const text = statusText || (SIGNAL_STATUSES[upper(status)] ?? '未知状态')
  // The code PARTIAL_FILLED contains FILLED, which badgeTone would colour as a success; a partial
  // fill is therefore set to "warn" by its text.
  return { text, badge: text === '部分成交' ? 'warn' : badgeTone(status) }
}
