/** The entries of a page strip, from 1. Without a count only the current page is known. */
export function pageList(current: number, count?: number): (number | '…')[] {
  if (count === undefined) return [current]
  if (count <= 7) return Array.from({ length: count }, (_, index) => index + 1)
  const pages = [...new Set([1, current - 1, current, current + 1, count])].filter((page) => page >= 1 && page <= count)
  return pages.flatMap((page, index) => (index > 0 && page - pages[index - 1] > 1 ? ['…' as const, page] : [page]))
}

export const pageCountOf = (total: number, pageSize: number): number => Math.max(1, Math.ceil(total / pageSize))
