/*
 * Turns the records of the signal monitor into the texts, tones and table columns that its page
 * shows. The functions keep no state: counters and tabs derive from the overview's summary, a
 * table cell from its row, and a hedge's texts from one record. Absent values become a dash, a
 * general phrase or a default wording, so a partly filled record can still be shown.
 */
import { hasFigures } from '@/renderer/trading/api/fields'
import type {
  HedgeRecord,
  PendingSignalLeg,
  SelfTradeEvent,
  SignalMonitorOverview,
} from '@/renderer/trading/api/signals/records'
import { formatQuantity, LOT_TOLERANCE, sideText, sideTone, upper } from '@/renderer/trading/shared/sheets/formats'
import type { Figure, TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText, formatMoney } from '@/renderer/ui/format'

export const formatLots = (lots?: number) => (lots === undefined ? '—' : `${formatQuantity(lots)} 手`)

/**
 * A missing or unknown mode reads as manual confirmation, so automatic ordering is claimed just
 * for an explicit auto_approved, in any letter case.
 */
export function tradeModeTexts(mode = '') {
  if (mode.toLowerCase() === 'auto_approved') {
    return { badge: '全自动', sentence: '信号通过风控后自动发出委托', tone: 'ok' } as const
  }
  if (mode.toLowerCase() === 'signal_only') {
    return { badge: '仅看信号', sentence: '只记录信号，不发出委托', tone: 'info' } as const
  }
  return { badge: '人工确认', sentence: '委托需人工确认', tone: 'warn' } as const
}

export function signalCounters(summary: SignalMonitorOverview['summary'] = {}): Figure[] {
  // Once hasFigures accepts the summary, a count missing from it reads 0; otherwise all four
  // counts are dashes, so that unread data is not taken for zero.
  const count = (value = 0) => (hasFigures(summary) ? formatQuantity(value) : '—')
  return [
    { label: '今日信号', text: count(summary.todaySignalCount) },
    { label: '已成交', text: count(summary.completedSignalLegCount), tone: 'rise' },
    { label: '待人工确认', text: count(summary.pendingConfirmationCount), tone: 'attention' },
    { label: '自成交拦截', text: count(summary.selfTradeBlockedCount), tone: 'fall' },
    { label: '内部对冲节省（今日）', text: formatMoney(summary.internalHedgeSavingsToday) },
  ]
}

/**
 * The names are literal types through "as const", and SignalTab is derived from them: a tab added
 * here widens that type too.
 */
export const signalTabs = (summary: SignalMonitorOverview['summary'] = {}) =>
  [
    { name: 'pending', label: '待执行信号', count: summary.pendingConfirmationCount },
    { name: 'hedges', label: '跨策略对冲', count: summary.crossStrategyHedgeRecordCountToday },
    { name: 'self-trade', label: '防自成交', count: summary.selfTradeBlockedCount },
  ] as const

export type SignalTab = ReturnType<typeof signalTabs>[number]['name']

/** The signals of these legs, each once. */
export const signalIdsOf = (legs: readonly PendingSignalLeg[]) => [
  ...new Set(legs.map(({ signalId }) => signalId ?? 0).filter(Boolean)),
]

/** Names signals in a message, such as "CU2603 买 1 手". A confirmation orders all legs of its signal. */
export function signalsText(legs: readonly PendingSignalLeg[], signalIds: readonly number[]): string {
  const texts = legs
    .filter(({ signalId = 0 }) => signalIds.includes(signalId))
    .map(({ symbol, direction, quantity }) => `${symbol || '—'} ${sideText(direction)} ${formatLots(quantity)}`)
  // The number is that of the signals, not of the legs: ids 8 and 3 give "CU2605 买 2 手 等 2 个信号",
  // while one signal with two legs has both named. With several ids, at least one leg has to
  // match.
  return signalIds.length > 1 ? `${texts[0]} 等 ${signalIds.length} 个信号` : texts.join('、')
}

/**
 * An unknown difference is not aligned, so its dash takes the attention tone as well.
 */
const isAligned = ({ difference }: PendingSignalLeg) => difference !== undefined && Math.abs(difference) < LOT_TOLERANCE

function differenceText(leg: PendingSignalLeg): string {
  if (leg.difference === undefined) return '—'
  return isAligned(leg) ? '已对齐' : `差 ${Math.abs(leg.difference)} 手`
}

/**
 * Asks no more of a row than a symbol and an exchange, so the pending and the self-trade tables
 * can share it.
 */
const CONTRACT_COLUMN: TextColumn<{ symbol?: string; exchange?: string }> = {
  head: '标的',
  width: '160px',
  text: (row) => row.symbol || '—',
  beside: (row) => row.exchange,
}

export const PENDING_COLUMNS: TextColumn<PendingSignalLeg>[] = [
  CONTRACT_COLUMN,
  { head: '方向', width: '72px', text: (leg) => sideText(leg.direction), tone: (leg) => sideTone(leg.direction) },
  { head: '目标持仓', align: 'right', text: (leg) => formatLots(leg.targetPosition) },
  { head: '实际持仓', align: 'right', text: (leg) => formatLots(leg.actualPosition) },
  { head: '差值', align: 'right', text: differenceText, tone: (leg) => (isAligned(leg) ? undefined : 'attention') },
  {
    head: '状态',
    align: 'right',
    // A settled row is one whose signal was confirmed but which stays listed until the next poll.
    text: (leg) => (leg.isSettled ? '已移出待执行' : '待人工确认'),
    tag: (leg) => (leg.isSettled ? 'idle' : 'warn'),
  },
  { head: '操作', align: 'right', width: '176px', slot: 'action' },
]

/**
 * The time column cuts everything up to the first space, which leaves the time of a "date time"
 * text. A text without a space stays whole.
 */
export const SELF_TRADE_COLUMNS: TextColumn<SelfTradeEvent>[] = [
  { head: '时间', width: '112px', text: (event) => formatDateTimeText(event.occurredAt).replace(/^\S* /, '') },
  CONTRACT_COLUMN,
  {
    head: '被拦的单',
    width: '128px',
    // Whatever is not OPEN, a missing offset included, reads as closing.
    text: ({ interceptedOrder: { side, offset, quantity } }) =>
      `${sideText(side)}${upper(offset) === 'OPEN' ? '开' : '平'} ${formatLots(quantity)}`,
    tone: (event) => sideTone(event.interceptedOrder.side),
  },
  { head: '为什么拦', text: (event) => event.reason || event.reasonCode || '存在潜在自成交风险' },
  {
    head: '系统处理',
    width: '160px',
    // The backend's own label wins; without one, an action containing DEFER means withdrawn and
    // put off, and anything else refused.
    text: (event) => event.systemActionLabel || (event.systemAction?.includes('DEFER') ? '已撤冲突单并暂缓' : '已拒下'),
    tag: () => 'danger',
  },
]

function benefitText({ savingsAvailable, estimatedTotalBenefit }: HedgeRecord['benefit']): string {
  // Checked before the amount: { savingsAvailable: false, estimatedTotalBenefit: 9 } shows no
  // figure. An undefined flag goes on to the amount.
  if (savingsAvailable === false) return '节省金额暂不可计算'
  return estimatedTotalBenefit === undefined ? '减少外部成交量' : `预计节省 ${formatMoney(estimatedTotalBenefit)}`
}

export function hedgeTexts(hedge: HedgeRecord) {
  const nameOf = (unit: HedgeRecord['buy'], fallback: string) => unit.strategyName || unit.assetUnitName || fallback
  // Any other mechanism is worded as netting against a position already held.
  const isMatch = hedge.mechanism === 'INTERNAL_MATCH'
  // A price of 0 is left out like a missing one; 1200.5 adds " · 1,200.5".
  const price = hedge.price ? ` · ${formatQuantity(hedge.price)}` : ''
  return {
    title: hedge.mechanismLabel || (isMatch ? '内部组合（在途信号 + 在途信号）' : '净额投平（在途信号 + 已有持仓）'),
    time: formatDateTimeText(hedge.occurredAt),
    sentence: isMatch
      ? `${nameOf(hedge.buy, '买方单元')} 买入，与 ${nameOf(hedge.sell, '卖方单元')} 卖出形成反向需求，系统在内部撮合。`
      : `${nameOf(hedge.assetUnit, '当前单元')} 的开仓需求由真实账户已有反向持仓净额处理，减少外部重复开仓。`,
    trade: `${hedge.symbol || '—'} ${hedge.exchange ?? ''} · ${formatLots(hedge.quantity)}${price}`,
    benefit: benefitText(hedge.benefit),
  }
}
