import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { RESEARCH_ROUTES, TRADING_ROUTES } from '../routes'
import { openStrategyPage } from '../steps/strategy-page'
import { settle } from './page-audit'

/** Header, side menu and list of conversations. Each list that is more than one stop goes far beyond both limits. */
const MOST_BEFORE_CONTENT = 20
const MOST_STOPS = 60

/** Past the window's last control, the browser takes the focus and hands it back to the first one a moment later. */
const WHERE = `(async () => {
  const end = performance.now() + 2000
  while (document.activeElement === document.body && performance.now() < end) {
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  const focused = document.activeElement
  if (focused === document.body) return 'nowhere'
  return focused.closest('main') ? 'content' : focused.textContent.trim() === '投资研究' ? 'start' : 'frame'
})()`

/** Presses Tab from the window's first control until the focus is back there. */
async function goRound(page: Page): Promise<string[]> {
  const stops: string[] = []
  await page.getByRole('button', { name: '投资研究' }).focus()
  while (stops.at(-1) !== 'start' && stops.length <= MOST_STOPS) {
    await page.keyboard.press('Tab')
    stops.push(await page.evaluate<string>(WHERE))
  }
  return stops
}

test('Tab soon reaches the content of every page, goes round the window and never loses the focus', async () => {
  const { client } = await startJourney()
  const page = await openStrategyPage(client)
  const problems: string[] = []
  for (const route of [...TRADING_ROUTES, ...RESEARCH_ROUTES]) {
    await client.open(route)
    if (route === RESEARCH_ROUTES[0])
      await page
        .getByRole('button', { name: /^打开会话/ })
        .first()
        .waitFor()
    await settle(page)
    const stops = await goRound(page)
    const before = stops.findIndex((stop) => stop !== 'frame')
    if (before > MOST_BEFORE_CONTENT) problems.push(`${route}: ${before} stops before the content`)
    if (stops.includes('nowhere')) problems.push(`${route}: no focus after ${stops.indexOf('nowhere')} stops`)
    if (stops.at(-1) !== 'start') problems.push(`${route}: no way back to the start in ${MOST_STOPS} stops`)
  }
  expect(problems).toEqual([])
})
