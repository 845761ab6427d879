/*
 * Exports reports that are large in code, symbols or dividends, and checks how long a single task
 * blocks the page meanwhile.
 */
import { longestTaskMs, report, withBenchPage } from './toolkit'

await withBenchPage('renderer/research/runs/testing/report-bench.ts', async ({ page, call }) => {
  // Without `atMost` the longest task is reported but not limited. The duration of the whole
  // export never has a limit.
  const reportExport = async (content: string, lines: number, symbols: number, dividends: number, atMost?: number) => {
    const start = Date.now()
    const longestMs = await longestTaskMs(page, () => call('exportReport', lines, symbols, dividends))
    report(`Longest task while a report with ${content} is exported`, longestMs / 1000, 's', { atMost })
    report('Its export', (Date.now() - start) / 1000, 's')
  }
  await reportExport('150 lines of code', 150, 4, 0)
  await reportExport('520 lines of code', 520, 4, 0, 0.3)
  await reportExport('300 symbols', 30, 300, 0)
  await reportExport('1,600 symbols', 30, 1600, 0, 1)
  await reportExport('3,000 dividends', 30, 4, 3000, 1)
})
