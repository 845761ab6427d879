import type { Translate } from '@/renderer/research/foundation/i18n'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'
import { listOf, scalarText } from '@/renderer/utils/values'

export const ROWS_PER_PAGE = 100

export const isSpreadsheet = (preview: WorkspacePreview | undefined): boolean =>
  preview?.type === 'table' && preview.sheets !== undefined

export const pageSizeOf = (preview: Pick<WorkspacePreview, 'unit'> | undefined): number =>
  preview?.unit === 'slide' ? 1 : ROWS_PER_PAGE

export const totalOf = (preview: WorkspacePreview): number => preview.total_rows ?? preview.total_units ?? 0

/** 0 is A, 25 is Z, 26 is AA. */
export function spreadsheetColumnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : spreadsheetColumnName(Math.floor(index / 26) - 1) + letter
}

/** As many as the widest row has: the first line of a CSV file may be a title. */
export function columnLabelsOf(preview: WorkspacePreview): string[] {
  const names = listOf(preview.columns).map(scalarText)
  const width = listOf(preview.rows).reduce((widest, row) => Math.max(widest, listOf(row).length), names.length)
  return Array.from({ length: width }, (_, index) => {
    return names.length > 0 ? (names[index] ?? '') : spreadsheetColumnName(index)
  })
}

export function pagerLabel(preview: WorkspacePreview, offset: number, t: Translate): string {
  const total = totalOf(preview)
  if (preview.type === 'table') {
    const columns = columnLabelsOf(preview).length
    return t(`${total} 行 · ${columns} 列`, `${total} 列 · ${columns} 欄`, `Rows: ${total} · Columns: ${columns}`)
  }
  const first = total === 0 ? 0 : offset + 1
  if (preview.unit === 'slide')
    return t(`第 ${first} / ${total} 页`, `第 ${first} / ${total} 頁`, `Slide ${first} / ${total}`)
  const range = `${first}–${Math.min(offset + ROWS_PER_PAGE, total)}`
  return t(`${range} 块 · 共 ${total} 块`, `${range} 區塊 · 共 ${total} 區塊`, `Blocks ${range} of ${total}`)
}

/** Anything but an embedded picture would let a file make the client request a URL of its choice. */
export const embeddedImage = (url: unknown): string => (typeof url === 'string' && /^data:/i.test(url) ? url : '')
