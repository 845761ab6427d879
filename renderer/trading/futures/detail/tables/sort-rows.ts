/*
 * Orders table rows by reading numbers back out of the cell texts, and compares by Chinese
 * collation where a text is no number.
 */
import type { TableSort } from '@/renderer/ui/table/table-columns'
import { MISSING } from '../formats'
import type { DetailRow } from './rows'

const collator = new Intl.Collator('zh-CN')

function sortKeyOf(cellText: string) {
  const text = cellText.trim()
  // "¥1,234.50" compares as 1234.5, while a date and time keeps its inner dashes and colons and
  // stays text.
  const bare = text.replace(/[,\s¥$%]/g, '').replace(/^\+/, '')
  return {
    text,
    isEmpty: text === '' || text === MISSING,
    number: /^-?\d*\.?\d+$/.test(bare) ? Number(bare) : undefined,
  }
}

/** Sorts by what the cells show. Empty cells come last in both directions. */
export function sortRows(rows: DetailRow[], sort: TableSort | null | undefined): DetailRow[] {
  if (!sort) return rows
  const direction = sort.order === 'ascending' ? 1 : -1
  return rows
    .map((row) => ({ row, ...sortKeyOf(row[sort.key].text) }))
    .sort((a, b) => {
      // Decided before the direction is applied, or a descending sort would put empty cells first.
      if (a.isEmpty || b.isEmpty) return Number(a.isEmpty) - Number(b.isEmpty)
      const areNumbers = a.number !== undefined && b.number !== undefined
      return direction * (areNumbers ? a.number! - b.number! : collator.compare(a.text, b.text))
    })
    .map(({ row }) => row)
}
