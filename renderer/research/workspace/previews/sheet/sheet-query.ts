/*
 * Translates between the grid's terms and the service's. Column indexes become field names for the
 * rows, and the field names in the grid's sort and filter models become indexes again for the
 * request.
 */
import type { SortModelItem } from 'ag-grid-community'
import type {
  SheetFilter,
  SheetPreviewRequest,
  WorkspacePreview,
} from '@/renderer/research/foundation/records/workspace'
import { listOf, isRecord } from '@/renderer/utils/values'

export type SheetRow = Record<string, string | number | null> & { rowNumber: number }

export const ROW_NUMBER = 'rowNumber'
/** How many blocks of rows the grid holds at most. */
export const BLOCKS_KEPT = 4

export const columnField = (index: number): string => `column_${index}`

/**
 * Undefined for a field such as rowNumber, which is no column of the sheet.
 */
function columnIndexOf(field: string): number | undefined {
  const digits = /^column_(\d+)$/.exec(field)?.[1]
  return digits === undefined ? undefined : Number(digits)
}

export function sheetSort([first]: readonly SortModelItem[]): SheetPreviewRequest['sort'] {
  const column = first && columnIndexOf(first.colId)
  // Compared with undefined because column 0 is valid but falsy.
  return column === undefined ? undefined : { column, direction: first.sort }
}

/**
 * Conditions that cannot be expressed are left out rather than sent. A text operator needs text
 * after trimming: contains with "  " gives no filter, while blank and notBlank need none.
 */
export function sheetFilters(model: unknown): SheetFilter[] {
  return Object.entries(isRecord(model) ? model : {}).flatMap(([field, condition]): SheetFilter[] => {
    const column = columnIndexOf(field)
    if (column === undefined || !isRecord(condition)) return []
    const { type: operator, filter } = condition
    if (operator === 'blank' || operator === 'notBlank') return [{ column, operator }]
    const value = typeof filter === 'string' ? filter.trim() : ''
    const takesText = operator === 'contains' || operator === 'equals' || operator === 'startsWith'
    return takesText && value ? [{ column, operator, value }] : []
  })
}

/**
 * Without row numbers from the service, they are counted from the block's start: the first row of
 * a block at startRow 100 gets 101.
 */
export const sheetRows = (block: WorkspacePreview, startRow: number): SheetRow[] =>
  listOf(block.rows).map((cells, at) => ({
    ...Object.fromEntries(listOf(cells).map((cell, index) => [columnField(index), cell])),
    rowNumber: block.row_numbers?.[at] ?? startRow + at + 1,
  }))
