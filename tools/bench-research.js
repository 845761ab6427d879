import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { bundle } from './bundle.js'

const ROWS = 5000
const OPERATIONS = [2500, 5000, 10_000]
const ROUNDS = 5

const folder = await mkdtemp(join(tmpdir(), 'corvane-bench-'))
try {
  await bundle('renderer/research/foundation/events/patch.ts', join(folder, 'patch.js'), { sourcemap: false })
  const { applyPatchOps } = await import(pathToFileURL(join(folder, 'patch.js')).href)
  benchPatches(applyPatchOps)
} finally {
  await rm(folder, { recursive: true, force: true })
}

/** A live result: most operations change a row, every fifth adds one. */
function benchPatches(applyPatchOps) {
  const value = {
    id: 'run',
    rows: Array.from({ length: ROWS }, (_, at) => ({ symbol: `S${at}`, profit: at, trades: 0 })),
  }
  console.log(`Patch operations on a result of ${ROWS} rows (best of ${ROUNDS})`)
  for (const [name, size] of [
    ['one patch', Infinity],
    ['a patch for each operation', 1],
  ]) {
    for (const count of OPERATIONS) {
      const ops = operations(count)
      const ms = best(() => {
        let current = value
        for (let at = 0; at < count; at += size) current = applyPatchOps(current, ops.slice(at, at + size))
        if (current?.rows.length !== ROWS + count / 5) throw new Error('The patched result is wrong')
      })
      const each = ((ms * 1000) / count).toFixed(2)
      console.log(
        `  ${name}, ${String(count).padStart(6)} operations: ${ms.toFixed(1).padStart(7)} ms, ${each} µs each`,
      )
    }
  }
}

function operations(count) {
  return Array.from({ length: count }, (_, at) =>
    at % 5 === 4
      ? {
          op: 'append',
          path: ['rows'],
          offset: ROWS + (at - 4) / 5,
          items: [{ symbol: `N${at}`, profit: 0, trades: 1 }],
        }
      : { op: 'set', path: ['rows', (at * 7) % ROWS, 'profit'], value: at },
  )
}

function best(run) {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return Math.min(...times)
}
