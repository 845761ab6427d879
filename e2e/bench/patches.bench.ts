/*
 * Patches 5,000 rows by index and by key, with all operations in one event or one event each. Each
 * of the four cases compares 10,000 operations with 2,500, and only that growth has a limit.
 */
import { report, withBenchPage } from './toolkit'

await withBenchPage('renderer/research/foundation/testing/patch-bench.ts', async ({ call }) => {
  for (const addressing of ['index', 'key']) {
    for (const batched of [true, false]) {
      const label = `Patching 5,000 rows by ${addressing}, ${batched ? 'one event' : 'an event each'}`
      const few = await call<number>('applyOperations', addressing, 2500, batched)
      const many = await call<number>('applyOperations', addressing, 10_000, batched)
      report(`${label}: 10,000 operations`, many, 'ms')
      // Linear growth gives 4, quadratic growth 16.
      report(`${label}: against 2,500`, many / few, '×', { atMost: 6 })
    }
  }
})
