/** The rows a page shows, as "11-20"; nothing to show is "0-0". */
export function rowRange(page: number, pageSize: number, total?: number): string {
  if (total === undefined) return '—'
  if (total <= 0) return '0-0'
  return `${(page - 1) * pageSize + 1}-${Math.min(page * pageSize, total)}`
}
