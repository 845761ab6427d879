/*
 * Times applyPatchOps on a table of 5000 rows, addressed by position or by key, with all
 * operations in one event or one event for each. Every timed run starts from the same rows.
 */
import { bestOf } from '@/renderer/utils/testing/timing'
import { applyPatchOps } from '../events/patch'

const ROWS = 5000
const rows = Array.from({ length: ROWS }, (_, at) => ({ symbol: `S${at}`, profit: at, trades: 0 }))
/**
 * 7 and 5000 share no factor, so 5000 operations in a row hit 5000 different rows: 0, 7, 14 and so
 * on to 4998, then 5.
 */
const rowOf = (operation: number) => (operation * 7) % ROWS

const OPERATIONS = {
  /** Four of five operations change a row, the fifth adds one. */
  index: (at: number) =>
    at % 5 < 4
      ? { op: 'set', path: ['rows', rowOf(at), 'profit'], value: at }
      : { op: 'append', path: ['rows'], offset: ROWS + (at - 4) / 5, items: [{ symbol: `N${at}`, profit: 0 }] },
  key: (at: number) => ({
    op: 'keyed',
    path: ['rows'],
    key: 'symbol',
    updates: [{ id: `S${rowOf(at)}`, ops: [{ op: 'set', path: ['profit'], value: at }] }],
  }),
}

export function applyOperations(addressing: keyof typeof OPERATIONS, count: number, batched: boolean): number {
  const operations = Array.from({ length: count }, (_, at) => OPERATIONS[addressing](at))
  const events = batched ? [operations] : operations.map((operation) => [operation])
  return bestOf(5, () => {
    let result = { rows }
    for (const event of events) result = applyPatchOps(result, event) as typeof result
    // With a count of 100 by index, operation 99 appends a row, so 98 is the last one that sets a
    // profit.
    if (result.rows[rowOf(count - 2)].profit !== count - 2) throw new Error('The patched result is wrong')
  })
}
