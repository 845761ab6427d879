import type { TableColumn } from '@/renderer/ui/table/table-columns'
import type { BadgeTone } from './record-cells'

export interface Cell {
  text: string
  /** Follows the text in small type. */
  small?: string
  tone?: 'rise' | 'fall' | 'attention' | 'quiet' | 'paper'
  badge?: BadgeTone
  /** A state at rest. */
  dot?: boolean
  wraps?: boolean
  /** The text is behind a "查看" button, in a dialog of this title. */
  dialogTitle?: string
}

export interface ListColumn<Row> extends TableColumn {
  /** Without it the column holds the row's buttons. */
  cell?: (row: Row) => Cell | string | undefined
}

/** `share` is the column's width relative to the others. */
type ColumnSpec<Row> = [head: string, share: number, cell?: ListColumn<Row>['cell'], align?: 'right']

export function listColumns<Row>(...specs: ColumnSpec<Row>[]): ListColumn<Row>[] {
  const total = specs.reduce((sum, [, share]) => sum + share, 0)
  return specs.map(([head, share, cell, align]) => ({
    key: head,
    head,
    cell,
    align,
    width: `${((share / total) * 100).toFixed(2)}%`,
  }))
}
