import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'

export const ROWS_PER_PAGE = 100

/** Previews are not validated: a list may be missing or something else. */
export const listOf = <Item>(value: Item[] | null | undefined): Item[] => (Array.isArray(value) ? value : [])

export const isSpreadsheet = (preview: WorkspacePreview | undefined): boolean =>
  preview?.type === 'table' && preview.sheets !== undefined

export const pageSizeOf = (preview: WorkspacePreview | undefined): number =>
  preview?.unit === 'slide' ? 1 : ROWS_PER_PAGE

export const totalOf = (preview: WorkspacePreview): number => preview.total_rows ?? preview.total_units ?? 0

/** 0 is A, 25 is Z, 26 is AA. */
export function spreadsheetColumnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : spreadsheetColumnName(Math.floor(index / 26) - 1) + letter
}

export const columnLabelsOf = (preview: WorkspacePreview): string[] =>
  Array.isArray(preview.columns)
    ? preview.columns
    : listOf(listOf(preview.rows)[0]).map((_, index) => spreadsheetColumnName(index))

export function pagerLabel(preview: WorkspacePreview, offset: number): string {
  const total = totalOf(preview)
  if (preview.type === 'table') return `${total} 行 · ${columnLabelsOf(preview).length} 列`
  const first = total === 0 ? 0 : offset + 1
  if (preview.unit === 'slide') return `第 ${first} / ${total} 页`
  return `${first}–${Math.min(offset + ROWS_PER_PAGE, total)} 块 · 共 ${total} 块`
}

/** Anything but an embedded picture would let a file make the client request a URL of its choice. */
export const embeddedImage = (url: unknown): string => (typeof url === 'string' && /^data:/i.test(url) ? url : '')
