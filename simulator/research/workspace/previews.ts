/*
 * Turns a workspace file into the JSON that a viewer shows, choosing the form by file extension:
 * an image as a data URL, delimited text and workbooks as a page of rows, a presentation as one
 * slide. Every answer carries the revision, and a request that names another revision is refused,
 * so pages of different versions do not mix. Workbooks take a longer path: sheetsOf parses once
 * per content object, query works out the row order, and sheetPage cuts the requested block from
 * it. Both results are cached in weak maps.
 */
import { conflict, Refusal } from '../refusal'
import { readSlides } from './formats/documents'
import { columnName, decodeText, readDelimited, readWorkbook, type Cell, type Sheet } from './formats/sheets'
import { extensionOf } from './paths'
import type { FileContent, Workspace } from './workspace'

export interface PreviewRequest {
  path: string
  offset: number
  limit: number
  sheet?: number
  header_row?: boolean
  revision?: string
  sort?: { column: number; direction: string }
  filters?: { column: number; operator: string; value?: string }[]
}

const IMAGE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'bmp', 'avif']

/**
 * Both arguments arrive in lower case, which makes the comparisons ignore case. An operator
 * without an entry here is refused by query.
 */
const FILTERS: Record<string, ((cell: string, value: string) => boolean) | undefined> = {
  contains: (cell, value) => cell.includes(value),
  equals: (cell, value) => cell === value,
  startsWith: (cell, value) => cell.startsWith(value),
  blank: (cell) => cell === '',
  notBlank: (cell) => cell !== '',
}

/**
 * Keyed by the content object itself, so an entry can be collected together with it. Content must
 * not be altered in place, or the old sheets would still be shown.
 */
const parsedWorkbooks = new WeakMap<FileContent, Sheet[]>()
/** The row order of a sheet's latest query: scrolling requests it again for every block. */
const lastQueries = new WeakMap<Sheet, { key: string; order: number[]; width: number }>()

export function previewOf(workspace: Workspace, request: PreviewRequest) {
  const { path, offset, limit } = request
  const content = workspace.file(path)
  const extension = extensionOf(path)
  const revision = workspace.revisionOf(path)
  if (request.revision && request.revision !== revision) throw conflict('SOURCE_CHANGED')

  if (IMAGE_EXTENSIONS.includes(extension)) {
    const data_url = `data:image/${extension.replace('jpg', 'jpeg')};base64,${content.bytes().toString('base64')}`
    return { type: 'image', revision, data_url }
  }
  if (extension === 'csv' || extension === 'tsv') {
    // The first line supplies the column names and does not count in total_rows. An empty file
    // gives no columns and no rows.
    const [header = [], ...rows] = readDelimited(decodeText(content.bytes()), extension === 'csv' ? ',' : '\t')
    const page = { offset, rows: rows.slice(offset, offset + limit), total_rows: rows.length }
    return { type: 'table', revision, columns: header.map((name) => name ?? ''), ...page }
  }
  if (extension === 'xlsx') return { type: 'table', revision, ...sheetPage(sheetsOf(content), request) }
  if (extension === 'pptx') {
    const slides = readSlides(content.bytes())
    // For slides the offset is a slide index and the limit is not used. An offset past the end
    // gives an empty title and no lines instead of an error.
    const { title, lines } = slides[offset] ?? { title: '', lines: [] }
    const items = lines.map((text) => ({ type: 'paragraph', text, list: true }))
    const blocks = [{ type: 'paragraph', text: title, level: 1 }, ...items]
    return { type: 'document', revision, unit: 'slide', offset, total_units: slides.length, blocks }
  }
  return { type: 'unsupported', revision }
}

function sheetsOf(content: FileContent): Sheet[] {
  // Sheets that the content can supply itself spare the parsing of its bytes.
  const sheets = parsedWorkbooks.get(content) ?? content.sheets?.() ?? readWorkbook(content.bytes())
  parsedWorkbooks.set(content, sheets)
  return sheets
}

function sheetPage(sheets: Sheet[], request: PreviewRequest) {
  const { sheet: sheet_index = 0, offset, limit } = request
  const sheet = sheets[sheet_index]
  if (!sheet) throw new Refusal(422, 'INVALID_SHEET')
  // The order holds indexes into sheet.rows, not rows. Adding one to an index gives the row number
  // in the unfiltered sheet, so index 4 is shown as row 5.
  const { order, width } = query(sheet, request)
  const page = order.slice(offset, offset + limit)
  return {
    sheets: sheets.map(({ name }, index) => ({ index, name })),
    sheet_index,
    offset,
    columns: Array.from({ length: width }, (_, column) => columnName(column)),
    rows: page.map((row) => Array.from({ length: width }, (_, column) => sheet.rows[row][column] ?? null)),
    row_numbers: page.map((row) => row + 1),
    total_rows: order.length,
  }
}

function query(sheet: Sheet, { header_row = false, sort, filters = [] }: PreviewRequest) {
  // Offset and limit are left out of the key, so the next block of the same query reuses the
  // order. Only the latest query of a sheet is kept.
  const key = JSON.stringify([header_row, sort, filters])
  const last = lastQueries.get(sheet)
  if (last?.key === key) return last
  const { rows } = sheet
  // Rows may differ in length; the widest one sets the width, and sheetPage fills the shorter ones
  // with null.
  const width = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
  const columns = [...filters, ...(sort ? [sort] : [])].map(({ column }) => column)
  // Checked before any filtering, since matches calls the operator's function without testing that
  // it exists.
  if (
    !columns.every((column) => column >= 0 && column < width) ||
    !filters.every(({ operator }) => FILTERS[operator])
  ) {
    throw new Refusal(422, 'INVALID_SHEET_QUERY')
  }
  const matches = (row: number) =>
    filters.every(({ column, operator, value = '' }) => {
      // A missing cell becomes '' and thus counts as blank; numbers are compared as their text, so
      // "contains 5" finds 150.
      return FILTERS[operator]!(String(rows[row][column] ?? '').toLowerCase(), value.toLowerCase())
    })
  const order = [...rows.keys()].slice(header_row ? 1 : 0).filter(matches)
  if (sort) {
    const sign = sort.direction === 'desc' ? -1 : 1
    order.sort((a, b) => compareCells(rows[a][sort.column] ?? null, rows[b][sort.column] ?? null, sign))
  }
  lastQueries.set(sheet, { key, order, width })
  return { order, width }
}

/** Numbers come before texts and blanks come last, in either direction. */
function compareCells(a: Cell, b: Cell, sign: number): number {
  // The sign is left out here and in the type comparison, which keeps blanks last and numbers
  // first when the direction is reversed. With only a blank the result is 1 - 0 = 1, which puts a
  // after b.
  if (a === null || b === null) return Number(a === null) - Number(b === null)
  if (typeof a !== typeof b) return typeof a === 'number' ? -1 : 1
  if (a === b) return 0
  return a < b ? -sign : sign
}
