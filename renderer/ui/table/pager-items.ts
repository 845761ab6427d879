export interface PagerItem {
  /** The page that the button leads to. */
  target: number
  /** Set on an ellipsis, which stands for the hidden pages on that side. */
  gap?: 'before' | 'after'
}

const MIDDLE_PAGES = 3

/** The first page, the last one, and up to three around the current one. */
export function pagerItems(page: number, count: number): PagerItem[] {
  const from = Math.max(2, Math.min(page - 1, count - MIDDLE_PAGES))
  const to = Math.min(count - 1, from + MIDDLE_PAGES - 1)
  const items: PagerItem[] = [{ target: 1 }]
  if (from > 2) items.push({ target: Math.max(1, page - MIDDLE_PAGES), gap: 'before' })
  for (let target = from; target <= to; target++) items.push({ target })
  if (to < count - 1) items.push({ target: Math.min(count, page + MIDDLE_PAGES), gap: 'after' })
  if (count > 1) items.push({ target: count })
  return items
}
