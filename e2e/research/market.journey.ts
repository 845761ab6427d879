/*
 * Watches prices reach the market page by two ways, a live feed and plain reads, and checks that
 * the page recovers when either fails. The tests share a set of page helpers and steer the
 * simulated market from outside: they set trades, refuse or drop connections and stop the ticks.
 * The simulator's own record of connections and subscriptions shows what the page really holds
 * open. The chart is a canvas, so its content is checked through menus, requests and recorded
 * drawing calls, not through elements.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setLanguage, setViewport } from '../page'

/** The overseas feed waits five seconds before it reconnects. */
const PATIENT = { timeout: 20_000 }

function marketPage(page: Page) {
  const root = page.locator('.market-page')
  const canvas = root.locator('.market-chart-canvas')
  const press = (name: string) => root.getByRole('button', { name, exact: true }).click()

  // Coordinates count from the canvas's corner, which is measured anew each time because the
  // layout may have moved.
  async function pointAt(x: number, y: number): Promise<void> {
    const box = (await canvas.boundingBox())!
    await page.mouse.move(box.x + x, box.y + y, { steps: 4 })
  }

  return {
    root,
    canvas,
    press,
    price: () => root.locator('[data-field=last_price]').innerText(),
    async choose(menu: string, name: string) {
      await press(menu)
      await page.getByRole('menu').getByText(name, { exact: true }).click()
    },
    async clickChart(x: number, y: number) {
      await pointAt(x, y)
      await page.mouse.down()
      await page.mouse.up()
    },
    // Shadows the browser's own property on this document and sends the event by hand, since
    // changing the property sends none. It stays configurable so that a second call can redefine
    // it.
    setHidden: (hidden: boolean) =>
      page.evaluate(`
        Object.defineProperty(document, 'hidden', { configurable: true, value: ${hidden} })
        document.dispatchEvent(new Event('visibilitychange'))`),
    // Tells whether a drawing is selected by the state of the menu's first item. Escape closes the
    // menu again, so that the next press on its button opens it.
    async canClearSelected(menu: string) {
      await press(menu)
      const isEnabled = await page.getByRole('menuitem').first().isEnabled()
      await page.keyboard.press('Escape')
      return isEnabled
    },
    /** Scrolls towards the oldest bar until the chart asks for the page before it. */
    async pageBack() {
      // Waiting starts before the wheel turns; otherwise a quick answer could arrive unseen.
      const request = page.waitForResponse(/market\/klines\?.*limit=400&before=\d+/)
      await pointAt(200, 100)
      await page.mouse.wheel(-3000, 0)
      return request
    },
  }
}

/** Collects every text that a canvas draws from now on. */
async function recordDrawnTexts(page: Page): Promise<() => Promise<string[]>> {
  // The original method is still called with the same arguments, so the chart looks as before
  // while the list grows.
  await page.evaluate(`{
    const { prototype } = CanvasRenderingContext2D
    const draw = prototype.fillText
    window.drawnTexts = []
    prototype.fillText = function (text, ...place) {
      drawnTexts.push(String(text))
      return draw.call(this, text, ...place)
    }
  }`)
  return () => page.evaluate('drawnTexts')
}

async function feedState(client: JourneyClient) {
  const response = await fetch(`${client.services.site}/simulator/market`)
  return (await response.json()) as { connections: number; subscriptions: string[] }
}

test('domestic: search, chart, indicator, drawing, history, ticks and catching up', async () => {
  const { client, page } = await startJourney({ route: '/market' })
  const market = marketPage(page)
  const book = page.getByRole('region', { name: '盘口' })
  const trade = (price: number, more = {}) =>
    client.control('site', 'market', { trade: { symbol: '600142.SH', price }, ...more })
  await setViewport(page, 'smallest')

  // Bringing the fiftieth entry into view has to load more, up to at least 100.
  await market.root.locator('.instrument').nth(49).scrollIntoViewIfNeeded()
  await expect.poll(() => market.root.locator('.instrument').count()).toBeGreaterThanOrEqual(100)
  await page.getByPlaceholder('搜索代码或名称').fill('澄江精工')
  await page.getByRole('heading', { name: '澄江精工' }).waitFor()
  // Comparing the whole object also shows that whatever was selected before is no longer
  // subscribed to.
  await expect
    .poll(() => feedState(client))
    .toEqual({ connections: 1, subscriptions: ['/topic/liveData/stock_tick_600142.SH'] })

  await market.press('日K')
  await market.canvas.waitFor()
  await market.choose('副图指标', 'KDJ')
  const parameter = page.getByLabel('KDJ 1')
  // Too large a value is refused on Enter, and the field returns to 9.
  await parameter.fill('10001')
  await parameter.press('Enter')
  expect(await parameter.inputValue()).toBe('9')
  // A tick must not wipe what is being typed.
  await parameter.fill('14')
  await trade(21.37)
  await expect.poll(market.price).toBe('21.37')
  await expect.poll(() => book.innerText()).toContain('21.37')
  expect(await parameter.inputValue()).toBe('14')

  await market.choose('画线', '水平线')
  await market.clickChart(200, 120)
  // A line just drawn is selected, which is what enables the menu's first item.
  await expect.poll(() => market.canClearSelected('清除画线')).toBe(true)
  await market.canvas.press('Delete')
  expect(await market.canClearSelected('清除画线')).toBe(false)
  // Two quick clicks finish a line: the next one is beside it, and selects nothing.
  await market.choose('画线', '线段')
  // The points at 150 and 260 finish the segment. The third click, 90 pixels further right and 60
  // lower, must neither extend it nor select it.
  for (const x of [150, 260]) await market.clickChart(x, 120)
  await market.clickChart(350, 180)
  expect(await market.canClearSelected('清除画线')).toBe(false)

  // Only one request fails. The button that reports the failure also repeats the request, and the
  // second answer succeeds.
  await client.setFaults('site', [{ path: '/velkoApi/yune/api/market/klines?', status: 500, times: 1 }])
  await market.pageBack()
  const retried = page.waitForResponse(/limit=400&before=/)
  await market.press('行情请求失败，请稍后重试。 · 重试')
  expect((await retried).ok()).toBe(true)

  // The trade comes with a dropped connection, refused reconnection and no ticks, so the feed
  // cannot deliver 21.50. Once connections are allowed again, the page has to catch up by reading
  // the price.
  await trade(21.5, { refuse: true, drop: true, tickMs: 0 })
  await book.locator('header', { hasText: /最近报价（非实时）|收盘/ }).waitFor()
  await client.control('site', 'market', { refuse: false })
  await expect.poll(market.price, PATIENT).toBe('21.50')
  await client.control('site', 'market', { tickMs: 200 })
  await expect.poll(() => book.getAttribute('data-state'), PATIENT).toBe('live')

  await market.press('期货')
  await page.getByText(/RB_DOMINANT\.SHF · RB\d{4}/).waitFor()
  // A missing button proves something only once the futures instrument is shown, hence the wait
  // before this.
  expect(await market.root.getByRole('button', { name: '周K' }).count()).toBe(0)
  await expect.poll(() => book.getAttribute('data-state'), PATIENT).toBe('live')

  await client.open('/chat')
  await expect.poll(() => feedState(client)).toEqual({ connections: 0, subscriptions: [] })
})

test('overseas: search, chart, indicator, drawing, history, ticks and catching up', async () => {
  const { client, page } = await startJourney({ route: '/market', edition: 'zwk' })
  const market = marketPage(page)
  const trade = (price: number, more = {}) =>
    client.control('site', 'market', { trade: { symbol: 'COBS.NB', price }, ...more })
  await setViewport(page, 'smallest')
  await setLanguage(page, 'en')

  await market.press('U.S. stocks')
  await page.getByPlaceholder('Search symbol or name').fill('COBS')
  await page.getByRole('heading', { name: 'Cobalt Systems' }).waitFor()
  await page.getByText('Live feed').waitFor()

  // The request fails once as busy, and the test presses no retry: the chart has to come by
  // itself.
  await client.setFaults('site', [
    { path: '/zwkApi/yune/api/market/klines?', status: 503, body: { error_code: 'market_busy' }, times: 1 },
  ])
  await market.press('1d')
  await page.getByLabel('MACD 1').waitFor()
  await market.canvas.waitFor()
  await market.choose('Main indicators', 'BOLL')
  await page.getByText('Main indicators (2)').waitFor()
  await market.choose('Draw', 'Horizontal line')
  await market.clickChart(200, 120)
  await expect.poll(() => market.canClearSelected('Clear drawings')).toBe(true)
  await market.choose('Clear drawings', 'Clear all')
  expect(await market.canClearSelected('Clear drawings')).toBe(false)
  expect((await market.pageBack()).ok()).toBe(true)

  await trade(77.25)
  await expect.poll(market.price, PATIENT).toBe('77.25')
  await trade(78.5, { refuse: true, error: 'maintenance' })
  await page.getByText('Disconnected · retrying').waitFor()
  await client.control('site', 'market', { refuse: false })
  // The price is shown without padding here, as 78.5, while the domestic page writes 21.50.
  await expect.poll(market.price, PATIENT).toBe('78.5')
  await page.getByText('Live feed').waitFor()

  await market.setHidden(true)
  await expect.poll(() => feedState(client)).toEqual({ connections: 0, subscriptions: [] })
  // This trade happens while the page is hidden and disconnected, and with the ticks stopped no
  // later one reports it. The price has to be read when the page shows again.
  await trade(79.75, { tickMs: 0 })
  await market.setHidden(false)
  await expect.poll(market.price, PATIENT).toBe('79.75')
  // Without a new tick, the last one must not stand beside the new price.
  expect(await market.root.locator('[data-field=live_price]').innerText()).toBe('79.75')
  await expect
    .poll(() => feedState(client))
    .toEqual({ connections: 1, subscriptions: ['/topic/liveData/us_tick_COBS.NB'] })

  await page.getByRole('tab', { name: 'Valuation' }).click()
  await page.getByText('52-week high').waitFor()
  await client.open('/chat')
  await expect.poll(() => feedState(client)).toEqual({ connections: 0, subscriptions: [] })
})

test('without an overseas feed the price follows the periodic reads', async () => {
  const { client, page } = await startJourney({
    route: '/market',
    edition: 'zwk',
    env: { OVERSEAS_QUOTE_FEED_URL: '' },
  })
  const market = marketPage(page)
  await setLanguage(page, 'en')
  await market.canvas.waitFor()
  await page.getByText('No order book data received').waitFor()
  await client.control('site', 'market', { trade: { symbol: '0112.HK', price: 55.5 } })
  await expect.poll(market.price, PATIENT).toBe('55.5')
  // No connection is open, so the new price came by a read.
  expect(await feedState(client)).toEqual({ connections: 0, subscriptions: [] })
})

test('a link selects its instrument, and failed reads can be retried one by one', async () => {
  // Starting in the chat allows the faults to be set before the market page makes its first reads.
  const { client, page } = await startJourney({ route: '/chat' })
  const market = marketPage(page)
  const path = (name: string) => `/velkoApi/yune/api/market/${name}`
  // Four kinds of failure: an empty list, a price of null, a broken connection and an error
  // status.
  await client.setFaults('site', [
    { path: path('intraday'), status: 200, body: [] },
    { path: path('snapshot'), status: 200, body: { last_price: null } },
    { path: path('context'), hangUp: true },
    { path: path('close-quote'), status: 500 },
  ])
  await client.open('/market?asset_type=etf&symbol=512800.SH')
  await page.getByRole('heading', { name: '银行ETF' }).waitFor()
  await page.getByText('盘口加载失败').waitFor()
  await page.getByText('资料加载失败').waitFor()

  await client.setFaults('site', [])
  await page.getByRole('region', { name: '资料' }).getByRole('button', { name: '重试' }).click()
  await page.getByText('资料加载失败').waitFor({ state: 'detached' })
  await market.root.locator('.chart-column').getByRole('button', { name: '重试' }).click()
  await market.canvas.waitFor()
  await expect.poll(() => market.root.getByRole('alert').count()).toBe(0)

  // A cheap fund's indicators move by ten-thousandths within minutes.
  const drawnTexts = await recordDrawnTexts(page)
  // The recorder is in place before the interval changes, since texts drawn earlier are not kept.
  // The pattern takes 0.0001 to 0.0009 with either sign; rounded to two decimals, these would all
  // be drawn as 0.00.
  await market.press('1分')
  await expect.poll(drawnTexts).toContainEqual(expect.stringMatching(/^-?0\.000[1-9]$/))
})
