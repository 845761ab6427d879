/*
 * Filters the rows of a CLI table by a search text, drops closed positions and works out the last
 * page of a list.
 */
import type { CliKind, CliRecord } from './cli-columns'

export const PAGE_SIZE = 20

const SEARCHED = [
  'symbol',
  'contract_code',
  'contractCode',
  'exchange',
  'cli_order_id',
  'broker_order_id',
  'broker_trade_id',
]

/** The rows whose contract, exchange or ids contain the text. Closed positions are always hidden. */
export function filterRows(rows: readonly CliRecord[], kind: CliKind, filter: string): CliRecord[] {
  // A filter of spaces becomes empty and matches every row that is not a closed position.
  const wanted = filter.trim().toLowerCase()
  return rows.filter((row) => {
    if (kind === 'positions' && isClosed(row)) return false
    return (
      !wanted ||
      SEARCHED.some((field) =>
        String(row[field] ?? '')
          .toLowerCase()
          .includes(wanted),
      )
    )
  })
}

function isClosed(row: CliRecord): boolean {
  // A missing or empty volume is unknown, not zero. Without the check for the empty string,
  // `Number('')` would be 0 and hide the row.
  const volume = row.volume ?? row.position
  return volume != null && volume !== '' && Number(volume) === 0
}

/**
 * Pages count from 0: 45 rows give 2, and an empty list gives 0 instead of -1.
 */
export const lastPage = (count: number) => Math.max(0, Math.ceil(count / PAGE_SIZE) - 1)
