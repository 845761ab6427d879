export interface TableColumn {
  /** The slot "cell-<key>" renders the cell; without it the row's field of that name is shown. */
  key: string
  head: string
  align?: 'left' | 'right' | 'center'
  /** A CSS width; columns without one share the rest. */
  width?: string
  sortable?: boolean
}

export interface TableSort {
  key: string
  order: 'ascending' | 'descending'
}

/** Clicking a header cycles through ascending, descending and unsorted. */
export function nextSort(sort: TableSort | null | undefined, key: string): TableSort | null {
  if (sort?.key !== key) return { key, order: 'ascending' }
  return sort.order === 'ascending' ? { key, order: 'descending' } : null
}
