/*
 * Turns result rows into the contents and name of an export file: CSV for trades and symbol
 * results, one line per entry for logs. A column joins a heading in three languages to a function
 * that reads a row and returns finished cell text. Columns that do not apply are passed as false
 * and removed before headings and cells are built, which keeps the two aligned.
 */
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { positionSideLabel, tradeSideText } from '../records/labels'
import { logItemFields, logLevelLabel } from '../records/logs'
import { isBlank, toFiniteNumber } from '../records/readers'
import { hasOrderIds, SYMBOL_RESULT_FIELDS, TRADE_FIELDS } from '../records/rows'
import { displayText, MISSING, textForLocale, type TextTriple } from '../records/text'
import { buildCsv, csvNumberCell, csvTextCell } from './csv'

interface Column {
  label: TextTriple
  cell: (row: unknown) => string
}

type Read = (row: unknown) => unknown

/**
 * Text that starts like a formula gets an apostrophe, so even "-5" would be changed here. Columns
 * of figures need the number variant below.
 */
const text = (label: TextTriple, read: Read): Column => ({ label, cell: (row) => csvTextCell(read(row)) })
/**
 * Plain numbers pass unguarded, and whatever is not a number is treated as text.
 */
const number = (label: TextTriple, read: Read): Column => ({ label, cell: (row) => csvNumberCell(read(row)) })

function tableCsv(candidates: (Column | false)[], rows: readonly unknown[], locale: string): string {
  const columns = candidates.filter((column) => column !== false)
  return buildCsv(
    columns.map(({ label }) => textForLocale(label, locale)),
    rows.map((row) => columns.map(({ cell }) => cell(row))),
  )
}

export function tradesCsv(run: RunBase, rows: readonly unknown[], locale = 'zh-CN'): string {
  // One row with a readable raw fee is enough to add the column for the whole file.
  const hasRawFees = rows.some((row) => toFiniteNumber(TRADE_FIELDS.rawFee(row)) !== null)
  const columns = [
    text(['时间', '時間', 'Time'], TRADE_FIELDS.time),
    text(['标的', '標的', 'Symbol'], TRADE_FIELDS.symbol),
    hasOrderIds(rows) && text(['委托编号', '委託編號', 'Order ID'], TRADE_FIELDS.orderId),
    text(['方向', '方向', 'Side'], (row) => tradeSideText(row, run.market ?? 'stock', locale)),
    number(['价格', '價格', 'Price'], TRADE_FIELDS.price),
    number(['数量', '數量', 'Quantity'], TRADE_FIELDS.quantity),
    number(['手续费', '手續費', 'Fees'], TRADE_FIELDS.fee),
    hasRawFees && number(['原始手续费', '原始手續費', 'Fees (full precision)'], TRADE_FIELDS.rawFee),
    text(['备注', '備註', 'Notes'], TRADE_FIELDS.remark),
  ]
  return tableCsv(columns, rows, locale)
}

/**
 * "satisfies" checks that each label has its three texts and still keeps the exact keys, so a
 * misspelt lookup fails to compile.
 */
const SYMBOL_RESULT_COLUMN_LABELS = {
  symbol: ['代码', '代碼', 'Code'],
  name: ['名称', '名稱', 'Name'],
  direction: ['期货方向', '期貨方向', 'Futures side'],
  tradeCount: ['交易笔数', '交易筆數', 'Trades'],
  pnl: ['最终收益', '最終收益', 'Final P&L'],
} satisfies Record<string, TextTriple>

/**
 * The direction column is added only for the futures market, where the position side is turned
 * into a label in the chosen language.
 */
export function symbolPerformanceCsv(run: RunBase, rows: readonly unknown[], locale = 'zh-CN'): string {
  const labels = SYMBOL_RESULT_COLUMN_LABELS
  const fields = SYMBOL_RESULT_FIELDS
  const columns = [
    text(labels.symbol, fields.symbol),
    text(labels.name, fields.name),
    run.market === 'future' && text(labels.direction, (row) => positionSideLabel(fields.direction(row), locale)),
    number(labels.tradeCount, fields.tradeCount),
    number(labels.pnl, fields.pnl),
  ]
  return tableCsv(columns, rows, locale)
}

/**
 * An entry with all fields becomes "[T] [WARN] slow". A blank time or unknown level is dropped
 * together with its brackets, and without a message the whole item is written, so its content is
 * not lost.
 */
function logLine(item: unknown): string {
  if (typeof item === 'string') return item
  const { time, level, message } = logItemFields(item)
  return [
    !isBlank(time) && `[${displayText(time)}]`,
    logLevelLabel(level) !== MISSING && `[${logLevelLabel(level)}]`,
    typeof message === 'string' ? message : displayText(message ?? item),
  ]
    .filter(Boolean)
    .join(' ')
}

export const logsText = (rows: readonly unknown[]): string => rows.map(logLine).join('\n')

/**
 * Replaces each character that Windows forbids in file names, and each control character, with a
 * dash. Both path separators are among them, so a title cannot name another folder.
 */
export const safeFileNamePart = (text: string): string => text.replace(/[<>:"/\\|?*\p{Cc}]/gu, '-')

export function exportFileName(title: string, runId: string, extension: string): string {
  // Spreading splits by code point, so the cut at 120 cannot halve a character made of two UTF-16
  // units. Tabs and line breaks are already dashes by the time blanks are merged.
  const characters = [...safeFileNamePart(title).replace(/\s+/g, ' ').trim()]
  return `${characters.slice(0, 120).join('') || '回测结果'}-${safeFileNamePart(runId)}.${extension}`
}
