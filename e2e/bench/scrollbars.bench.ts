/*
 * Times animations of a bench module in Chromium: text changes beside 200 scrolling boxes, then
 * transforms over 5,000 elements outside and inside the research root.
 */
import { mainThreadCost, median, report, withBenchPage } from './toolkit'

const FRAMES = 60
const ROUNDS = 5

await withBenchPage('renderer/research/foundation/kit/testing/scrollbars-bench.ts', async ({ page, call }) => {
  // Takes the median round and spreads it over the frames: 30 ms for 60 frames is 0.5 ms each.
  async function costPerFrame(animation: string, part: 'totalMs' | 'scriptMs' = 'totalMs'): Promise<number> {
    const costs = []
    for (let round = 0; round < ROUNDS; round++) costs.push(await mainThreadCost(page, () => call(animation, FRAMES)))
    return median(costs.map((cost) => cost[part])) / FRAMES
  }

  await call('showBoxes', 200)
  const idle = await costPerFrame('changeText', 'scriptMs')
  const bars = await page.locator('.yune-scrollbar-track-x:not([hidden])').count()
  // With fewer bars on screen the figure would look better than it is.
  if (bars !== 200) throw new Error(`${bars} scrollbars are shown for 200 boxes`)
  report('Script time of a frame with 200 scrolling boxes, none moved', idle, 'ms', { atMost: 2 })

  await call('showElements', 5000, false)
  const outside = await costPerFrame('moveElements')
  await call('showElements', 5000, true)
  const inside = await costPerFrame('moveElements')
  report('A transform over 5,000 elements, outside the research root', outside, 'ms')
  report('The same inside it', inside, 'ms')
  report('Inside against outside', inside / outside, '×', { atMost: 1.3 })
})
