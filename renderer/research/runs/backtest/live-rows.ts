import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { nonNegativeInteger } from '@/renderer/research/foundation/amounts/billing'
import { asRecord, attemptKeyOf, firstFilled, jsonEqual } from '@/renderer/research/results/records/readers'
import type { ResultField } from '@/renderer/research/results/records/rows'

/** What the record of a running backtest says about one result section. */
export interface LiveResultWindow {
  /** The run and its attempt. */
  scope: string
  version: string
  items: readonly unknown[]
  offset: number
  total: number
  /** False when the service did not say which slice of the section the rows are. */
  hasWindow: boolean
}

export interface PageRows {
  items: readonly unknown[]
  total: number
}

export interface PageState extends PageRows {
  page: number
  ready: boolean
  query: string
}

export const sectionVersionOf = (run: StrategyBacktest, section: ResultField): string =>
  String(run.result_versions?.[section] ?? '')

export function liveWindowOf(runId: string, run: StrategyBacktest, section: ResultField): LiveResultWindow | undefined {
  const items: unknown = run[section]
  if (!Array.isArray(items)) return undefined
  const offset = nonNegativeInteger(run.live_windows?.[section]?.offset)
  const total = nonNegativeInteger(run.live_windows?.[section]?.total)
  const slice =
    offset !== undefined && total !== undefined
      ? { offset, total, hasWindow: true }
      : { offset: 0, total: items.length, hasWindow: false }
  return { scope: `${runId}:${attemptKeyOf(run)}`, version: sectionVersionOf(run, section), items, ...slice }
}

const normalizeRow = (row: unknown): PlainObject => (typeof row === 'string' ? { message: row } : asRecord(row))

function resultRowKey(section: string, row: PlainObject, position: number): string {
  if (section === 'symbol_performance') return String(row.symbol || row.security || row.code || row.id || position)
  const time = row.ts || row.timestamp || ''
  if (section === 'trades')
    return String(firstFilled(row.trade_id, row.id) ?? `${time}:${row.symbol || ''}:${position}`)
  return String(row.log_id || row.id || `${time}:${row.message || row.event || position}`)
}

/** The page on screen with the live rows merged in; undefined when it must stay as it is. */
export function mergeLiveResultWindow(
  section: ResultField,
  state: PageState,
  previous: LiveResultWindow | undefined,
  next: LiveResultWindow,
  pageSize: number,
  afterFetch = false,
): PageRows | undefined {
  if (!state.ready || state.query) return undefined
  const hasMoved = previous?.scope === next.scope && previous.version !== next.version
  if (!afterFetch && !hasMoved) return undefined
  if (next.hasWindow) return mergeByPosition(state, next, pageSize)
  return previous && !afterFetch && state.page === 0 ? mergeByKey(section, state, previous, next, pageSize) : undefined
}

function mergeByPosition(state: PageState, live: LiveResultWindow, pageSize: number): PageRows | undefined {
  const first = state.page * pageSize
  const knownRows = Math.max(state.total, state.items.length > 0 ? first + state.items.length : 0)
  // A fetched page can be ahead of the stream.
  if (live.total < knownRows) return undefined

  const items = [...state.items]
  const end = Math.min(first + pageSize, live.offset + live.items.length)
  for (let position = Math.max(first, live.offset); position < end; position++) {
    if (position - first <= items.length) items[position - first] = normalizeRow(live.items[position - live.offset])
  }
  return { items: items.slice(0, pageSize), total: live.total }
}

function mergeByKey(
  section: ResultField,
  state: PageState,
  { items: before }: LiveResultWindow,
  { items: after }: LiveResultWindow,
  pageSize: number,
): PageRows | undefined {
  const hasOnlyGrown = before.length <= after.length && before.every((row, at) => jsonEqual(row, after[at]))
  // Only the symbol results change in place; trades and logs that do not continue the old ones need a re-read.
  if (!hasOnlyGrown && section !== 'symbol_performance') return undefined
  const start = hasOnlyGrown ? before.length : 0
  if (start === after.length) return undefined

  const items = state.items.map(normalizeRow)
  for (let position = start; position < after.length; position++) {
    const row = normalizeRow(after[position])
    const key = resultRowKey(section, row, position)
    const twin = items.findIndex((item, at) => resultRowKey(section, item, at) === key)
    items[twin < 0 ? items.length : twin] = row
  }
  // A row that changed on a later page looks new from here; the live rows are the whole section, so they bound the count.
  const total = state.total + items.length - state.items.length
  return {
    items: items.slice(0, pageSize),
    total: hasOnlyGrown ? total : Math.min(total, Math.max(state.total, after.length)),
  }
}
