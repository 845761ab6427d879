/*
 * Checks that a tuning with many candidates stays cheap to show and to use. It opens one with 200
 * candidates and then one with 2,000 on the same bench page, and compares elements and hover cost
 * between the two.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { mainThreadCost, median, report, withBenchPage } from './toolkit'

const ROUNDS = 10
const FRAME_MS = 1000 / 60

await withBenchPage('renderer/research/runs/testing/tuning-bench.ts', async ({ page, call }) => {
  async function open(candidateCount: number): Promise<{ elements: number; openingMs: number }> {
    const { totalMs } = await mainThreadCost(page, async () => {
      await call('openTuning', candidateCount)
      await page.locator('[data-pdf-chart-state="ready"]').waitFor({ timeout: 120_000 })
      // The extra second lets work that follows the drawn chart fall within the measurement and
      // before the element count.
      await sleep(1000)
    })
    return { elements: await call<number>('countElements'), openingMs: totalMs }
  }

  /** The median of some rounds, each with time to draw. */
  async function cost(action: (round: number) => Promise<unknown>): Promise<number> {
    const costs = []
    for (let round = 0; round < ROUNDS; round++) {
      const { totalMs } = await mainThreadCost(page, () => action(round).then(() => sleep(300)))
      costs.push(totalMs)
    }
    return median(costs)
  }

  const rows = page.locator('tr[data-row]')
  // Rounds 0 to 9 hover rows 1 to 10, so the pointer reaches a different row each time.
  const hoverRow = (round: number) => rows.nth(round + 1).hover()

  const few = await open(200)
  await rows.nth(ROUNDS + 1).scrollIntoViewIfNeeded()
  const hoverAmongFew = await cost(hoverRow)
  const many = await open(2000)
  report('Opening a tuning of 2,000 candidates', many.openingMs / 1000, 's')
  // The 1800 is 2000 - 200, so the limit of 0.2 allows 360 more elements in total.
  report('Elements for each further candidate', (many.elements - few.elements) / 1800, '', { atMost: 0.2 })
  await rows.nth(ROUNDS + 1).scrollIntoViewIfNeeded()
  report('Pointing at one of 2,000 candidates, against 200', (await cost(hoverRow)) / hoverAmongFew, '×', { atMost: 2 })
  report('A live event for one of 2,000 candidates', (await cost(() => call('changeCandidate'))) / FRAME_MS, 'frames', {
    atMost: 6,
  })
})
