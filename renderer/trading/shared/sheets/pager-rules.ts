import type { PagedRecord } from '../records/use-record'

export type PagerEntry = number | 'gap'

/** Rows per page of the risk page's and the account page's lists. */
export const PAGE_SIZE = 10

export const pageCountOf = (total = 0) => Math.max(1, Math.ceil(total / PAGE_SIZE))

/** The rows shown, as "11-20". */
export function shownRange(page: number, shown: number, total: number | undefined, whenEmpty = '0-0'): string {
  if (total === undefined) return '—'
  if (!total || !shown) return whenEmpty
  const first = (page - 1) * PAGE_SIZE + 1
  return `${first}-${Math.min(first + shown - 1, total)}`
}

/** Account page: the current page and the next, or the last two. */
export function adjacentPages(page: number, count: number): PagerEntry[] {
  if (count <= 1) return [1]
  return page >= count ? [count - 1, count] : [page, page + 1]
}

/** Risk page: both ends and three pages around the current one. */
export function windowedPages(page: number, count: number): PagerEntry[] {
  if (count <= 4) return Array.from({ length: Math.max(1, count) }, (_, index) => index + 1)
  if (page <= 2) return [1, 2, 3, 'gap', count]
  if (page >= count - 1) return [1, 'gap', count - 2, count - 1, count]
  return [1, 'gap', page - 1, page, page + 1, 'gap', count]
}

/** The pager's props for a list of ten rows a page. */
export const pagerOf = ({
  page,
  pageCount,
  total,
  rows,
}: Pick<PagedRecord<unknown>, 'page' | 'pageCount' | 'total' | 'rows'>) => ({
  page: page.value,
  pageCount: pageCount.value,
  total: total.value,
  range: shownRange(page.value, rows.value.length, total.value),
})
