/*
 * Turns backtest result records into display rows keyed by their Chinese column titles, and turns
 * such rows into columns, search hits and CSV text. resultTableRows builds the rows, columnsOfRows
 * derives the columns from their keys, and tableCsv looks the cells up by those same keys. One key
 * text therefore serves as heading, lookup key and test for right alignment, and renaming it
 * affects all three.
 */
import { csvLine, csvNumberCell, csvTextCell, joinCsvLines } from '../export/csv'
import { formatMoney, formatPrice } from '../records/formatters'
import { positionSideLabel, tradeSideLabel } from '../records/labels'
import { logRowOf } from '../records/logs'
import { formatMarketTime } from '../records/market-time'
import { hasOrderIds, resultRowSymbol, SYMBOL_RESULT_FIELDS, TRADE_FIELDS } from '../records/rows'
import type { Tone } from '../records/text'

/** Values by column key. Keys that begin with "_" are kept in the row but not shown. */
export type TableRow = Record<string, unknown>

export interface ResultTableColumn {
  key: string
  label: string
  /** Aligned right. */
  numeric?: boolean
}

export type CellTone = (row: TableRow, columnKey: string) => Tone | undefined

/**
 * Spelled exactly as resultTableRows writes its keys; a key without an entry here is simply not
 * marked as numeric.
 */
const NUMERIC_KEYS = ['价格', '数量', '手续费', '交易笔数', '最终收益']

/**
 * The Set keeps first-seen order, so the first row's keys lead and keys found only in later rows
 * follow. No rows give no columns.
 */
export const columnsOfRows = (rows: readonly TableRow[]): ResultTableColumn[] =>
  [...new Set(rows.flatMap(Object.keys))]
    .filter((key) => !key.startsWith('_'))
    .map((key) => ({ key, label: key, numeric: NUMERIC_KEYS.includes(key) }))

export function resultTableRows(
  section: string,
  rows: readonly unknown[],
  market = 'stock',
  locale = 'zh-CN',
): TableRow[] {
  const money = (amount: unknown) => formatMoney(amount, market, locale)
  if (section === 'logs') {
    return rows.map((item) => {
      const { time, level, message } = logRowOf(item, market, locale)
      return { 时间: time, 级别: level, 内容: message }
    })
  }
  if (section === 'trades') {
    // Decided once for the whole list, so either every row has the 委托编号 key or none does.
    const showsOrderIds = hasOrderIds(rows)
    return rows.map((trade) => {
      const side = tradeSideLabel(trade, market, locale)
      return {
        时间: formatMarketTime(TRADE_FIELDS.time(trade), market, locale),
        标的: TRADE_FIELDS.symbol(trade),
        ...(showsOrderIds && { 委托编号: TRADE_FIELDS.orderId(trade) }),
        方向: side.label,
        价格: formatPrice(TRADE_FIELDS.price(trade), market, locale),
        数量: TRADE_FIELDS.quantity(trade),
        手续费: money(TRADE_FIELDS.fee(trade)),
        备注: TRADE_FIELDS.remark(trade),
        _symbol: resultRowSymbol(trade),
        _directionTone: side.tone,
      }
    })
  }
  // Any section other than logs and trades is read as symbol results.
  return rows.map((row) => ({
    代码: SYMBOL_RESULT_FIELDS.symbol(row),
    名称: SYMBOL_RESULT_FIELDS.name(row),
    ...(market === 'future' && { 方向: positionSideLabel(SYMBOL_RESULT_FIELDS.direction(row), locale) }),
    交易笔数: SYMBOL_RESULT_FIELDS.tradeCount(row),
    最终收益: money(SYMBOL_RESULT_FIELDS.pnl(row)),
    _symbol: resultRowSymbol(row),
  }))
}

export const directionCellTone: CellTone = ({ _directionTone: tone }, columnKey) =>
  columnKey === '方向' && (tone === 'positive' || tone === 'negative') ? tone : undefined

/**
 * Trimming only decides whether the query is blank: " 5" keeps its space and does not match "5".
 * Hidden values are searched too, so a row can match by its _symbol.
 */
export function matchingRows(rows: readonly TableRow[], query: string): readonly TableRow[] {
  if (query.trim() === '') return rows
  const wanted = query.toLowerCase()
  return rows.filter((row) =>
    Object.values(row).some((value) =>
      String(value ?? '')
        .toLowerCase()
        .includes(wanted),
    ),
  )
}

export const tableCsv = (columns: ResultTableColumn[], rows: readonly TableRow[]): string =>
  joinCsvLines([
    csvLine(columns.map(({ label }) => csvTextCell(label))),
    ...rows.map((row) => csvLine(columns.map(({ key }) => csvNumberCell(row[key])))),
  ])
