import type { TradeAction } from '@/renderer/trading/api/futures-records'

const LABELS: Record<string, string> = {
  buy_open: '买开',
  sell_open: '卖开',
  buy_close: '买平',
  sell_close: '卖平',
} satisfies Record<TradeAction, string>

/** The label of an order's action; an unknown action is shown unchanged. */
export const tradeActionLabel = (action: string | null | undefined) => (action ? (LABELS[action] ?? action) : '-')

export function tradeActionTone(action: string | null | undefined): 'rise' | 'fall' | undefined {
  if (action?.includes('buy')) return 'rise'
  return action?.includes('sell') ? 'fall' : undefined
}
