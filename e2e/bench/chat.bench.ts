/*
 * Times the reduction of runs of 5,000 and 20,000 events in a bench page, and limits only the
 * ratio, which depends less on the machine.
 */
import { report, withBenchPage } from './toolkit'

await withBenchPage('renderer/research/conversation-engine/runs/testing/reducer-bench.ts', async ({ call }) => {
  const short = await call<number>('reduceEvents', 5000)
  const long = await call<number>('reduceEvents', 20_000)
  report('Reducing a run of 5,000 events', short, 'ms')
  report('Reducing a run of 20,000 events', long, 'ms')
  // Linear growth gives 4, quadratic growth 16.
  report('Cost of four times the events', long / short, '×', { atMost: 6 })
})
