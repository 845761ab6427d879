/*
 * Turns a self-trade interception into the texts of a table, its search and a list of labelled
 * facts. The table column and the search share orderText, so a search matches the order as it is
 * read; signalText words the same order for the facts. Missing fields fall back to a related
 * field, then to a fixed text or a dash.
 */
import type { SelfTradeEvent } from '@/renderer/trading/api/signals/records'
import { matchesSearch, sideText, upper } from '@/renderer/trading/shared/sheets/formats'
import type { TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import { formatDateTimeText } from '@/renderer/ui/format'

const OFFSET_TEXTS: Record<string, string> = { OPEN: '开仓', CLOSE: '平仓' }

/**
 * Keyed by the words of sideText, not by the raw side.
 */
const SIDE_VERBS: Record<string, string> = { 买: '买入', 卖: '卖出' }

/**
 * With the word 买, symbol rb2510 and quantity 2, a manual order reads "手动 买rb2510 2手".
 */
export function orderText(event: SelfTradeEvent): string {
  const { strategyName, assetUnitName } = event.assetUnit
  const source = upper(event.tradeSource).includes('MANUAL') ? '手动' : strategyName || assetUnitName || '策略'
  const { side, quantity = 0 } = event.interceptedOrder
  const word = sideText(side)
  // A raw side must not run into the symbol.
  const order = [word, event.symbol].filter(Boolean).join(word in SIDE_VERBS ? '' : ' ')
  return `${source} ${order} ${quantity}手`
}

export function signalText(event: SelfTradeEvent): string {
  const ready = event.signalDisplay?.trim()
  // Respaces a count at the very end: "买入 2手" becomes "买入 2 手", as in the text built below.
  if (ready) return ready.replace(/(\d)\s*手$/, '$1 手')
  const { side, offset, quantity = 0 } = event.interceptedOrder
  const verb = SIDE_VERBS[sideText(side)] ?? sideText(side)
  // The word 买 with OPEN, rb2510 and 2 gives "买入开仓 rb2510 · 2 手"; an offset without a text adds
  // nothing.
  return `${verb}${OFFSET_TEXTS[upper(offset)] ?? ''} ${event.symbol || '—'} · ${quantity} 手`
}

export const matchesEvent = (event: SelfTradeEvent, search: string) =>
  matchesSearch(
    [
      event.symbol,
      event.varietyName,
      event.assetUnit.assetUnitName,
      event.assetUnit.strategyName,
      event.reason,
      orderText(event),
    ],
    search,
  )

export const SELF_TRADE_COLUMNS: TextColumn<SelfTradeEvent>[] = [
  { head: '日期时间', width: '160px', text: (event) => formatDateTimeText(event.occurredAt) },
  { head: '合约', width: '136px', text: (event) => event.symbol || '—', beside: (event) => event.varietyName },
  { head: '被拦的单', width: '22%', text: orderText },
  { head: '为什么拦', text: (event) => event.reason || event.reasonCode || '—' },
  { head: '系统处理', width: '132px', text: (event) => event.systemActionLabel || '已拒下', tag: () => 'ok' },
  { head: '详情', align: 'right', width: '56px', slot: 'detail' },
]

/**
 * Prefers the long descriptions, where the table starts from the short texts.
 */
export const eventFacts = (event: SelfTradeEvent) => [
  { label: '资金单元', text: event.assetUnit.assetUnitName || '—' },
  { label: '策略名称', text: event.assetUnit.strategyName || event.assetUnit.assetUnitName || '—' },
  { label: '合约', text: event.symbol || '—', small: event.varietyName },
  { label: '信号', text: signalText(event) },
  { label: '触发时间', text: formatDateTimeText(event.occurredAt) },
  { label: '处理结果', text: event.resultLabel || '已拦截' },
  { label: '拦截原因', text: event.reasonDescription || event.reason || event.reasonCode || '—', wide: true },
  {
    label: '系统处理',
    text: event.systemHandlingDescription || event.systemActionLabel || '报送柜台前已拦截。',
    wide: true,
  },
]
