const LABELS: Record<string, string> = {
  buy_open: '买开',
  sell_open: '卖开',
  buy_close: '买平',
  sell_close: '卖平',
}

/** What an order does; a word the client does not know is shown as it is. */
export const tradeActionLabel = (action: string | null | undefined) => (action ? (LABELS[action] ?? action) : '-')

export function tradeActionTone(action: string | null | undefined): 'rise' | 'fall' | undefined {
  if (action?.includes('buy')) return 'rise'
  return action?.includes('sell') ? 'fall' : undefined
}
