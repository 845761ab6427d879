/*
 * Measures how the main-thread cost of a streaming answer grows with its length, then how smoothly
 * a conversation of 100 rounds scrolls. The first client asks one question after another: `ask`
 * starts a run, `compare` takes a window at a tenth of the final size and another at the full
 * size, and `stop` ends the run before the next. Those steps keep using the page that the first
 * `ask` returned. The second client scripts a long conversation, loads it completely and scrolls
 * it from top to bottom in each measurement.
 */
import type { Page } from 'playwright-core'
import type { JourneyClient } from '../client'
import { countMutations, frameCosts, frameTimes, mainThreadCost, median, report, withClient } from './toolkit'

const WINDOW_MS = 3000
/** One frame at 60 Hz lasts 16.7 ms; a longer interval means that a frame was dropped. */
const FRAME_MS = 17
const ANSWER_LENGTH = `document.querySelector('.answer-text')?.textContent.length`

const scriptAgent = <Body>(client: JourneyClient, instructions: object) =>
  client.control<Body>('site', 'research/corvane/chat', instructions)

async function ask(client: JourneyClient, text: string): Promise<Page> {
  const page = await client.open('/chat')
  await page.getByText('今天想一起完成什么？').waitFor()
  const composer = page.getByRole('textbox', { name: '消息内容' })
  await composer.fill(text)
  await composer.press('Enter')
  return page
}

/**
 * Waits for the notice as well, so that the next measurement does not overlap with a run that is
 * still ending.
 */
async function stop(page: Page): Promise<void> {
  await page.getByRole('button', { name: '停止运行' }).click()
  await page.getByText('任务已停止').waitFor()
}

async function costPerSecond(page: Page): Promise<number> {
  const start = performance.now()
  const { totalMs } = await mainThreadCost(page, () => page.waitForTimeout(WINDOW_MS))
  // Divides by the time that really passed, as the wait can exceed `WINDOW_MS`: 310 ms of work in
  // 3,100 ms gives 100 ms/s.
  return (totalMs * 1000) / (performance.now() - start)
}

/** Compares the cost of a full window with the cost once `size`, an expression in the page, is ten times as large. */
async function compare(client: JourneyClient, page: Page, label: string, size: string, late: number): Promise<void> {
  async function costAt(count: number): Promise<number> {
    await scriptAgent(client, { speed: 8 })
    const deadline = Date.now() + 120_000
    // While the element is missing, `size` is undefined and the comparison false, so polling goes
    // on until the deadline.
    while (!(await page.evaluate<boolean>(`(${size}) >= ${count}`))) {
      if (Date.now() > deadline) throw new Error(`${label} never reached ${count}`)
      await page.waitForTimeout(100)
    }
    // Both windows are measured at this speed; the faster one only shortens the way to the size.
    await scriptAgent(client, { speed: 1 })
    await page.waitForTimeout(500)
    return costPerSecond(page)
  }
  const [first, last] = [late / 10, late].map((count) => count.toLocaleString('en'))
  // The smaller size has to come first, as the answer only grows: for 40,000 the windows start at
  // 4,000 and 40,000.
  const early = await costAt(late / 10)
  const grown = await costAt(late)
  report(`${label}: main thread at ${first}`, early, 'ms/s')
  report(`${label}: main thread at ${last}`, grown, 'ms/s')
  report(`${label}: growth`, grown / early, '×', { atMost: 1.5 })
}

await withClient({ loggedIn: true }, async (client) => {
  // Compiling the code for the first time would flatter the ratios.
  const page = await ask(client, '长回答 40000')
  await page.waitForTimeout(2 * WINDOW_MS)
  await stop(page)

  // Asks for far more than the 40,000 that `compare` waits for, so that text still arrives in the
  // last window.
  await ask(client, '长回答 90000')
  await compare(client, page, 'Streaming characters', ANSWER_LENGTH, 40_000)
  // Has to run before `stop`: only while text is still being added does an untouched first block
  // prove anything.
  const mutations = await countMutations(page, '.answer-text > :first-child', () => page.waitForTimeout(1000))
  report('DOM changes in finished blocks', mutations, '', { atMost: 0 })
  await stop(page)

  // Neither has finished blocks that could be left alone.
  for (const [words, label] of Object.entries({
    代码: 'Streaming one code block',
    脚注: 'Streaming with a footnote',
  })) {
    await ask(client, `长回答 90000 ${words}`)
    await compare(client, page, label, ANSWER_LENGTH, 40_000)
    await stop(page)
  }

  for (const isOpen of [false, true]) {
    await ask(client, '多步骤 600')
    if (isOpen) await page.locator('.action-group > summary').click()
    // The doubled backslash leaves `\d` for the page. A summary with "window 20" yields the string
    // '20', which `>=` compares as a number.
    const step = `document.querySelector('.action-group > summary')?.textContent.match(/window (\\d+)/)?.[1]`
    await compare(client, page, isOpen ? 'Streaming steps, opened' : 'Streaming steps', step, 200)
    await stop(page)
  }
})

await withClient({ loggedIn: true }, async (client) => {
  const rounds = Array.from({ length: 100 }, () => ({ text: '排版' }))
  const { session_ids } = await scriptAgent<{ session_ids: string[] }>(client, {
    conversations: [{ title: '长对话', rounds }],
  })
  const page = await client.open(`/chat/${session_ids[0]}`)
  const rows = page.locator('[data-virtual-key^="run:"]')
  await rows.first().waitFor({ state: 'attached' })
  for (let count = await rows.count(); count < 100; count = await rows.count()) {
    await page.getByRole('button', { name: '加载更早的对话' }).click()
    // `nth` counts from zero, so with 20 rows this waits for the 21st. A click that brings no
    // older round ends in a timeout, not in an endless loop.
    await rows.nth(count).waitFor({ state: 'attached' })
  }

  // 100 pixels a frame: a fast wheel that brings a new round every ten frames.
  const scrollThrough = `new Promise((resolve) => {
    const viewport = document.querySelector('.conversation')
    viewport.scrollTop = 0
    requestAnimationFrame(function step() {
      viewport.scrollTop += 100
      if (viewport.scrollHeight - viewport.scrollTop - viewport.clientHeight < 1) resolve()
      else requestAnimationFrame(step)
    })
  })`
  const { p95Ms } = await frameTimes(page, () => page.evaluate(scrollThrough))
  report('Scrolling 100 rich rounds: 95th percentile of frames', p95Ms, 'ms', { atMost: FRAME_MS })
  const pass = () => frameCosts(page, () => page.evaluate(scrollThrough))
  // The passes run one after another, and each starts again at the top. `cost` takes the median of
  // each figure by itself, so two figures can stem from different passes.
  const passes = [await pass(), await pass(), await pass()]
  const cost = (figure: 'medianMs' | 'p95Ms' | 'leadingP95Ms') => median(passes.map((each) => each[figure]))
  report('Scrolling 100 rich rounds: main thread in the median frame', cost('medianMs'), 'ms')
  report('Scrolling 100 rich rounds: main thread, 95th percentile', cost('p95Ms'), 'ms', { atMost: 16 })
  report('  counting idle-time work with the next frame instead', cost('leadingP95Ms'), 'ms')
})
