/*
 * Checks that a market chart stays cheap per tick and leaves nothing behind. A bench page compares
 * ticks on 500 and 10,000 bars for two sets of indicators. The real page then shows live
 * instruments: `COUNT_DRAWS` wraps `clearRect` for 240 frames and restores it, and two counts of
 * live objects enclose 50 changes of instrument. The tick rate is set on the simulated site before
 * each part, as `show` waits for a live panel.
 */
import { liveObjects, mainThreadCost, median, report, withBenchPage, withClient } from './toolkit'

const FRAMES = 60
const ROUNDS = 5

/** Main and sub indicators. The cumulative ones depend on every bar since the first. */
const INDICATOR_SETS = {
  'Default indicators': [['MA'], ['VOL', 'MACD']],
  'Cumulative indicators': [
    ['AVP', 'SAR'],
    ['OBV', 'PVT'],
  ],
}

await withBenchPage('renderer/research/market/testing/tick-bench.ts', async ({ page, call }) => {
  for (const [label, indicators] of Object.entries(INDICATOR_SETS)) {
    const costs = new Map<number, number[]>([
      [500, []],
      [10_000, []],
    ])
    // Alternating keeps the machine's load and the warm-up out of the ratio.
    for (let round = 0; round < ROUNDS; round++) {
      // The map holds one list of costs for each bar count and keeps its order, so `few` below
      // belongs to 500 bars and `many` to 10,000.
      for (const [count, measured] of costs) {
        // Drawing the bars is left out of the cost; only the ticks are measured.
        await call('showBars', count, ...indicators)
        // 90 ms for 60 ticks give 1.5 ms a tick.
        measured.push((await mainThreadCost(page, () => call('tick', FRAMES))).totalMs / FRAMES)
      }
    }
    const [few, many] = [...costs.values()].map(median)
    report(`${label}: a tick with 500 bars`, few, 'ms')
    report(`${label}: a tick with 10,000 bars`, many, 'ms')
    report(`${label}: 10,000 against 500`, many / few, '×', { atMost: 1.5 })
  }
  // The lower limit proves that a tick reaches the chart at all; the upper one that it leaves the
  // earlier bars alone.
  report('Bars that a tick replaces', await call<number>('tick', 20, true), '', { atLeast: 1, atMost: 1 })
})

/** Resolves with the most times that any one canvas was cleared within a frame. */
const COUNT_DRAWS = `new Promise((resolve) => {
  const { prototype } = CanvasRenderingContext2D
  const { clearRect } = prototype
  const draws = new Map()
  let most = 0
  let frames = 0
  prototype.clearRect = function (...box) {
    draws.set(this, (draws.get(this) ?? 0) + 1)
    most = Math.max(most, draws.get(this))
    clearRect.apply(this, box)
  }
  requestAnimationFrame(function next() {
    draws.clear()
    if (++frames < 240) return requestAnimationFrame(next)
    prototype.clearRect = clearRect
    resolve(most)
  })
})`

await withClient({ loggedIn: true }, async (client) => {
  const page = await client.open('/market')
  const feedState = async () =>
    (await (await fetch(`${client.services.site}/simulator/market`)).json()) as {
      connections: number
      subscriptions: string[]
    }

  async function show(index: number): Promise<void> {
    await page.locator('.instrument').nth(index).click()
    await page.locator('.market-chart-canvas').waitFor()
    await page.locator('.live-panel[data-state=live]').waitFor()
  }

  // A tick every 20 ms is 50 a second.
  await client.control('site', 'market', { tickMs: 20 })
  await show(1)
  await page.getByRole('button', { name: '1分', exact: true }).click()
  await show(0)
  // Zero would mean that the chart stood still, and two that one frame drew the same canvas twice.
  report('Draws of a canvas per frame at 50 ticks a second', await page.evaluate<number>(COUNT_DRAWS), '', {
    atLeast: 1,
    atMost: 1,
  })

  // A tick replaces text nodes, which would be counted until the next collection.
  async function countWithoutTicks() {
    await client.control('site', 'market', { tickMs: 0 })
    await page.waitForTimeout(1000)
    return liveObjects(page)
  }

  // The first changes leave some nodes behind once; only growth after that is a leak.
  await client.control('site', 'market', { tickMs: 100 })
  // The remainder runs through 1 to 9 and then 0. Ten changes and fifty both end on instrument 0,
  // so the two counts compare the same view.
  for (let change = 1; change <= 10; change++) await show(change % 10)
  const before = await countWithoutTicks()
  // `countWithoutTicks` stopped the ticks, so they have to be started again for the changes to
  // happen under a live feed.
  await client.control('site', 'market', { tickMs: 100 })
  for (let change = 1; change <= 50; change++) await show(change % 10)
  const after = await countWithoutTicks()
  // Asks the simulated site, which also sees connections that the page has forgotten to close.
  const { connections, subscriptions } = await feedState()
  report('Nodes gained in 50 changes of instrument', after.nodes - before.nodes, '', { atMost: 10 })
  report('Listeners gained', after.listeners - before.listeners, '', { atMost: 5 })
  // The instrument still on show may keep one connection and one subscription.
  report('Feed connections left', connections, '', { atMost: 1 })
  report('Subscriptions left', subscriptions.length, '', { atMost: 1 })
})
