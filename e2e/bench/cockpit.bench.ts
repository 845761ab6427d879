/*
 * Checks that the live-trading page stays cheap as the account grows and still while its figures
 * change. One client measures a small world and leaves the result in `small`; a second measures a
 * large one and reports the ratio. The second then counts controls that shift in two tabs, and
 * finally freezes the responses to count DOM changes that no new data explains. Freezing comes
 * last because the figures have to move for the earlier checks.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { JourneyClient } from '../client'
import { countMutations, mainThreadCost, median, report, withClient } from './toolkit'

/** Spans one slow reload beside the ten quick cycles. */
const CYCLES = 10
const ROUNDS = 3

async function openCockpit(client: JourneyClient, count: number, positions: number): Promise<Page> {
  // The client starts the backend.
  await client.mainWindow()
  await client.control('backend', 'world', { autoSignals: false, marketOpen: true })
  await client.control('backend', 'units', { count, positions })
  const page = await client.open('/live-trading')
  await page.getByText(`${count} 个资金单元`, { exact: true }).waitFor()
  await page.getByText('总持仓').waitFor()
  await sleep(3000)
  return page
}

/**
 * Takes the median of three windows of ten seconds and returns the cost of one second: 200, 300
 * and 250 ms give 250 / 10 = 25 ms.
 */
async function cycleCost(page: Page): Promise<number> {
  const costs = []
  for (let round = 0; round < ROUNDS; round++) costs.push(await mainThreadCost(page, () => sleep(CYCLES * 1000)))
  return median(costs.map(({ totalMs }) => totalMs)) / CYCLES
}

/** How many buttons, tabs and focusable rows change their place while the figures move. */
async function movedControls(page: Page): Promise<number> {
  const places = () =>
    page.evaluate<string[]>(`[...document.querySelectorAll('main :is(button, [tabindex])')]
      .map((control) => control.getBoundingClientRect())
      .map(({ x, y }) => Math.round(x) + ',' + Math.round(y))`)
  const first = await places()
  const moved = new Set<number>()
  for (let cycle = 0; cycle < CYCLES; cycle++) {
    await sleep(1000)
    // Compares by position in the document with the first sample, in whole pixels. A control that
    // moves and returns still counts, and so does one added beyond the first list, where
    // `first[index]` is undefined.
    for (const [index, place] of (await places()).entries()) if (place !== first[index]) moved.add(index)
  }
  return moved.size
}

/** Replays one response per path: the simulator's own carry the current time. */
async function freezeResponses(client: JourneyClient, page: Page): Promise<void> {
  await client.control('backend', 'world', { marketOpen: false })
  const bodies = new Map<string, Buffer>()
  await page.route('**/api/v1/**', async (route) => {
    const [url, response] = [route.request().url(), await route.fetch()]
    // The key is the whole URL with its query. Status and headers stay those of the current
    // response; only the body is the stored one.
    if (!bodies.has(url)) bodies.set(url, await response.body())
    await route.fulfill({ response, body: bodies.get(url) })
  })
  // Longer than the ten seconds of a measurement, so that the page has drawn the stored bodies
  // before counting starts.
  await sleep(12_000)
}

/**
 * Has to be filled by the first client before the second divides by it; zero would make the ratio
 * infinite.
 */
let small = 0
await withClient({ loggedIn: true }, async (client) => {
  small = await cycleCost(await openCockpit(client, 5, 20))
  report('One second of the cockpit, 5 units and 20 positions', small, 'ms')
})

await withClient({ loggedIn: true }, async (client) => {
  const page = await openCockpit(client, 50, 200)
  const large = await cycleCost(page)
  report('The same with 50 units and 200 positions', large, 'ms')
  report('Large against small', large / small, '×', { atMost: 2 })
  report('Controls of the overview that move with the figures', await movedControls(page), '', { atMost: 0 })
  await page.getByRole('tab', { name: '交易' }).click()
  await page.getByRole('button', { name: '平仓' }).first().waitFor()
  report('The same in the positions list', await movedControls(page), '', { atMost: 0 })

  await freezeResponses(client, page)
  const idleChanges = () => countMutations(page, 'main', () => sleep(CYCLES * 1000))
  report('DOM changes of unchanged responses, positions list', await idleChanges(), '', { atMost: 0 })
  await page.getByRole('tab', { name: '概览' }).click()
  // Keeps the DOM changes of switching tabs out of the count.
  await sleep(1000)
  report('The same in the overview', await idleChanges(), '', { atMost: 0 })
  // Requests may still be in the handler when the client closes; their errors would otherwise fail
  // a finished benchmark.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
})
