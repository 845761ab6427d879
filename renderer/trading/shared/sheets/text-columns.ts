import { formatDecimal, formatMoney, formatPercent, formatSignedAmount, profitTone } from '@/renderer/ui/format'
import type { TableColumn } from '@/renderer/ui/table/table-columns'

export type TextTone = 'rise' | 'fall' | 'attention'
export type TagTone = 'ok' | 'warn' | 'danger' | 'info' | 'idle'

export interface TextColumn<Row> extends Omit<TableColumn, 'key' | 'sortable'> {
  /** The name of a slot that renders the cell in place of its text. */
  slot?: string
  /** A tooltip on the header. */
  help?: string
  bold?: boolean
  text?(row: Row): string
  tone?(row: Row): TextTone | undefined
  /** Shows the text as a state tag. */
  tag?(row: Row): TagTone
  /** Small text beside the main one, or below it. */
  beside?(row: Row): string | undefined
  below?(row: Row): string | undefined
}

export interface Figure {
  label: string
  text: string
  tone?: TextTone
  note?: string
  tag?: { text: string; tone: TagTone }
  help?: string
}

type Value = number | string | null | undefined

function figureColumn(format: (value: Value) => string, tone?: (shownText: string) => TextTone | undefined) {
  return <Row>(head: string, value: (row: Row) => Value, more?: Partial<TextColumn<Row>>): TextColumn<Row> => ({
    head,
    align: 'right',
    text: (row) => format(value(row)),
    tone: (row) => tone?.(format(value(row))),
    ...more,
  })
}

/** Drawdowns take the falling colour whatever their sign. */
const drawdownTone = (shownText: string) => (profitTone(shownText) ? 'fall' : undefined)

export function drawdownFigure(drawdown: Value) {
  const text = formatPercent(drawdown)
  return { text, tone: drawdownTone(text) } as const
}

export const moneyColumn = figureColumn(formatMoney)
export const profitColumn = figureColumn(formatSignedAmount, profitTone)
export const decimalColumn = figureColumn(formatDecimal)
export const percentColumn = figureColumn(formatPercent)
export const returnColumn = figureColumn(formatPercent, profitTone)
export const drawdownColumn = figureColumn(formatPercent, drawdownTone)
