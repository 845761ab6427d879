import type { PagerEntry } from '@/renderer/trading/shared/sheets/pager-rules'

/** Three neighbouring pages, or five at most with the first and the last among them. */
export function pageNumbers(page: number, pageCount: number, width: 3 | 5): number[] {
  const last = Math.max(1, pageCount)
  if (last <= width) return Array.from({ length: last }, (_, index) => index + 1)
  if (width === 3) {
    const first = Math.min(Math.max(1, page - 1), last - 2)
    return [first, first + 1, first + 2]
  }
  return [...new Set([1, Math.max(2, page - 1), page, Math.min(last - 1, page + 1), last])].sort((a, b) => a - b)
}

/** Marks where pages are skipped: "1 2 … 21". */
export const withGaps = (numbers: number[]): PagerEntry[] =>
  numbers.flatMap((number, at): PagerEntry[] => (at > 0 && number > numbers[at - 1] + 1 ? ['gap', number] : [number]))

/** With an en dash, unlike the account page's range. */
export function shownRange(page: number, pageSize: number, total?: number): string {
  if (total === undefined) return '—'
  return total ? `${(page - 1) * pageSize + 1}–${Math.min(page * pageSize, total)}` : '0–0'
}
