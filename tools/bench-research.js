/*
 * Times applyPatchOps on a result of 5000 rows, then runs the scrollbar benchmark. Rows are
 * changed by index or by symbol, in one batch or one operation at a time, and the cost per
 * operation shows how each way scales.
 */
import { best, loadPageModule } from './bench.js'
import { benchScrollbars } from './bench-scrollbars.js'

const ROWS = 5000
const OPERATIONS = [2500, 5000, 10_000]
const ROUNDS = 5

await benchPatches()
await benchScrollbars()

async function benchPatches() {
  const { applyPatchOps } = await loadPageModule('renderer/research/foundation/events/patch.ts')
  const rows = Array.from({ length: ROWS }, (_, at) => ({ symbol: `S${at}`, profit: at, trades: 0 }))
  console.log(`Patch operations on a result of ${ROWS} rows, best of ${ROUNDS} rounds`)
  for (const [kind, operation] of Object.entries({ 'by place': changeByPlace, 'by key': changeByKey })) {
    for (const [events, size] of Object.entries({ 'one event': Infinity, 'an event each': 1 })) {
      for (const count of OPERATIONS) {
        const ops = Array.from({ length: count }, (_, at) => operation(at))
        const ms = best(ROUNDS, () => {
          let value = { rows }
          // A size of Infinity takes all operations in one slice and ends the loop after one pass.
          for (let at = 0; at < count && value; at += size) value = applyPatchOps(value, ops.slice(at, at + size))
          // By place, the last operation is an append, so the check reads the one before: of 2500,
          // operation 2498 sets row 17,486 % 5000 = 2486.
          if (value?.rows[((count - 2) * 7) % ROWS].profit !== count - 2) throw new Error('The patched result is wrong')
        })
        const each = ((ms * 1000) / count).toFixed(1)
        console.log(`  ${kind}, ${events}: ${count} operations in ${ms.toFixed(1)} ms, ${each} µs each`)
      }
    }
  }
}

/** Four of five operations change a row, the fifth adds one. */
function changeByPlace(at) {
  if (at % 5 < 4) return { op: 'set', path: ['rows', (at * 7) % ROWS, 'profit'], value: at }
  // The offset is the row count at that moment: 5000 for operation 4, 5001 for operation 9.
  return { op: 'append', path: ['rows'], offset: ROWS + (at - 4) / 5, items: [{ symbol: `N${at}`, profit: 0 }] }
}

function changeByKey(at) {
  const ops = [{ op: 'set', path: ['profit'], value: at }]
  return { op: 'keyed', path: ['rows'], key: 'symbol', updates: [{ id: `S${(at * 7) % ROWS}`, ops }] }
}
