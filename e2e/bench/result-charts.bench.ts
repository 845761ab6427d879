/*
 * Checks the charts of a result for late loading, needless paints, zoom cost and leaks, all in one
 * bench page. The order matters: scripts are counted before and just after the first opening,
 * updates and zooms need the open result, and it is closed before the leak check opens and closes
 * its own.
 */
import { liveObjects, mainThreadCost, median, report, withBenchPage } from './toolkit'

const TEN_YEARS = 2430
const FRAME_MS = 1000 / 60
const ZOOM_STEPS = 20
const ZOOM_ROUNDS = 5

await withBenchPage('renderer/research/results/testing/charts-bench.ts', async ({ page, call }) => {
  const chunksNamed = (name: string) =>
    page.evaluate<number>(
      `performance.getEntriesByType('resource').filter(({ name }) => name.includes('${name}')).length`,
    )
  report('ECharts chunks loaded before a chart is shown', await chunksNamed('echarts-'), '', { atMost: 0 })
  await call('open', TEN_YEARS)
  report('3D chunks loaded while the 3D chart is out of view', await chunksNamed('echarts-3d'), '', { atMost: 0 })

  report(
    'Chart paints for 20 updates with the same data',
    await call<number>('paintsAfterUpdates', 20, TEN_YEARS),
    '',
    { atMost: 0 },
  )
  // The lower limit shows that paints are counted at all, without which the zero above would prove
  // nothing.
  report(
    'Chart paints for 20 updates with one change',
    await call<number>('paintsAfterUpdates', 20, TEN_YEARS + 1),
    '',
    { atLeast: 2, atMost: 4 },
  )

  for (const [name, label] of Object.entries({ 'equity curve': '净值曲线', 'six group returns': '分组累计收益' })) {
    for (const input of ['slider', 'wheel']) {
      const rounds = []
      for (let round = 0; round < ZOOM_ROUNDS; round++) {
        // Resets the range outside the measurement, so that every round zooms from the same start.
        await call('showAll', label)
        const { totalMs } = await mainThreadCost(page, () => call(`${input}Zoom`, label, ZOOM_STEPS))
        // A round of 500 ms has 25 ms a step, which is 1.5 frames of 16.7 ms.
        rounds.push(totalMs / ZOOM_STEPS / FRAME_MS)
      }
      report(`Zoom step on ten years, ${name}, by ${input}`, median(rounds), 'frames', { atMost: 2 })
      report('  in the worst round', Math.max(...rounds), 'frames')
    }
  }
  await call('close')

  async function openAndClose(times: number) {
    for (let time = 0; time < times; time++) {
      await call('open', 250)
      await call('close')
    }
    return liveObjects(page)
  }
  // Five cycles first create what is kept once, so that only growth over the next 50 counts.
  const before = await openAndClose(5)
  const after = await openAndClose(50)
  report('Nodes left by 50 results opened and closed', after.nodes - before.nodes, '', { atMost: 0 })
  report('Listeners left by them', after.listeners - before.listeners, '', { atMost: 0 })
  report('Heap growth', after.heapKiB / before.heapKiB, '×', { atMost: 1.2 })
})
