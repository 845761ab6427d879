import { displayText } from '../records/text'

export const CSV_TYPE = 'text/csv;charset=utf-8'

/** Spreadsheets skip leading blanks and control characters, and also take the full-width signs. */
const FORMULA_START = /^[\s\p{Cc}]*[=+\-@＝＋－＠]/u
const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i

/** An apostrophe keeps a spreadsheet from running the text as a formula. */
export function csvTextCell(value: unknown): string {
  const text = displayText(value)
  return FORMULA_START.test(text) ? `'${text}` : text
}

/** Numbers are never guarded, so a loss stays a number. */
export function csvNumberCell(value: unknown): string {
  if (Number.isFinite(value)) return String(value)
  return typeof value === 'string' && DECIMAL.test(value.trim()) ? value.trim() : csvTextCell(value)
}

export const csvLine = (cells: string[]): string => cells.map((cell) => `"${cell.replaceAll('"', '""')}"`).join(',')

/** Without the byte-order mark, spreadsheets read Chinese text in the system's legacy encoding. */
export const joinCsvLines = (lines: string[]): string => `\uFEFF${lines.join('\r\n')}`

export const buildCsv = (headers: string[], rows: string[][]): string =>
  joinCsvLines([headers.join(','), ...rows.map(csvLine), ''])
