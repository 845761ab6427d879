/*
 * One long journey checks that each conversation keeps its reader's place, opened steps and unsent
 * draft while the reader moves between conversations and pages. startWith installs the
 * conversations, opens the research page and returns the page with the helpers from readerOf,
 * which scroll the list and measure it. Places are compared as screen positions taken once the
 * layout is at rest. The steps build on one another: the draft written in the second conversation
 * is looked for at the very end, after a message was sent in the first.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { composerText } from '../page'
import { button, sendMessage } from '../steps/controls'

/**
 * Numbers the questions from 1 so that a turn can be found by its text: ask(2, '排版') gives 第 1
 * 问：排版 and 第 2 问：排版.
 */
const ask = (count: number, text: string) =>
  Array.from({ length: count }, (_, at) => ({ text: `第 ${at + 1} 问：${text}` }))

async function startWith(conversations: { title: string; rounds: { text: string }[] }[]) {
  const { client, page } = await startJourney()
  // The conversations have to exist before the research page is opened, as the tests pick them
  // from its list.
  await client.control('site', 'research/corvane/chat', { conversations })
  await button(page, '投资研究').click()
  return { page, ...readerOf(page) }
}

function readerOf(page: Page) {
  const list = page.locator('.conversation')
  // Pixels left below the visible part: a height of 5000 with 800 visible and 4200 scrolled away
  // gives 0.
  const fromEnd = () =>
    list.evaluate(({ scrollHeight, clientHeight, scrollTop }) => scrollHeight - clientHeight - scrollTop)
  return {
    fromEnd,
    open: (title: string) => page.locator('.session-row').getByText(title, { exact: true }).click(),
    // Less than one pixel counts as the end, because scrollTop can be fractional while the two
    // heights are whole numbers.
    isAtEnd: () => expect.poll(fromEnd).toBeLessThan(1),
    /** Where an element stands on the screen once nothing moves any more. */
    async placeOf(found: Locator): Promise<number> {
      await found.waitFor()
      // NaN equals nothing, so the loop runs at least once. It ends when two readings 300 ms apart
      // agree: 412.6, 410.2, 410.2 returns 410.
      let [before, top] = [NaN, (await found.boundingBox())!.y]
      while (before !== top) {
        await page.waitForTimeout(300)
        ;[before, top] = [top, (await found.boundingBox())!.y]
      }
      return Math.round(top)
    },
    async wheel(distance: number) {
      // The pointer has to be over the list for the wheel to reach it. A negative distance scrolls
      // towards older turns.
      await list.hover({ position: { x: 100, y: 300 } })
      await page.mouse.wheel(0, distance)
    },
  }
}

test('three conversations are left, returned to and written in, and each is where its reader expects it', async () => {
  const { page, fromEnd, isAtEnd, open, placeOf, wheel } = await startWith([
    { title: '铜的长谈', rounds: ask(150, '沪铜走势') },
    { title: '每种步骤', rounds: ask(12, '所有步骤') },
    { title: '排版样本', rounds: ask(6, '排版') },
  ])
  await open('铜的长谈')
  await page.getByText('第 150 问').waitFor()
  await isAtEnd()

  // Another page and trading are visits: the reader comes back to the same lines.
  await wheel(-2400)
  const question = page
    .locator('.message-row')
    .getByText(/第 14\d 问/)
    .first()
  const place = await placeOf(question)
  // Makes sure that the reader is well away from the end; otherwise a list that simply jumped to
  // its end could pass the comparisons below.
  expect(await fromEnd()).toBeGreaterThan(1000)
  await button(page, '策略库').click()
  await page.getByRole('heading', { name: '策略库' }).first().waitFor()
  await open('铜的长谈')
  expect(await placeOf(question)).toBe(place)
  await button(page, '实盘交易').click()
  // Waits until the list is really gone, so that the place has to be restored and not just left
  // untouched.
  await page.locator('.conversation').waitFor({ state: 'detached' })
  await button(page, '投资研究').click()
  expect(await placeOf(question)).toBe(place)

  // Another conversation opens at its end, also from another page.
  await button(page, '策略库').click()
  await page.getByRole('heading', { name: '策略库' }).first().waitFor()
  await open('每种步骤')
  await page.getByText('第 12 问').waitFor()
  await isAtEnd()

  // What was opened stays open out of view.
  const turn = page.locator('.conversation-timeline').last()
  await turn.getByRole('button', { name: /展开详情/ }).click()
  await turn
    .getByText(/运行了命令/)
    .first()
    .click()
  const step = page.locator('details details').first()
  const stepPlace = await placeOf(step)
  await wheel(-4200)
  // The list removes rows that are far out of view, so whether a step is open cannot be kept in
  // its element alone.
  await step.waitFor({ state: 'detached' })
  // Pictures that load on the way move the end further down, and the reader scrolls on.
  await expect
    .poll(async () => {
      await wheel(1_000_000)
      return fromEnd()
    })
    .toBeLessThan(1)
  // placeOf waits for the step to be visible, which fails if the group around it has closed. The
  // smaller value shows that the list now stands further down than when the step was opened.
  expect(await placeOf(step)).toBeLessThan(stepPlace)

  // A draft and its file wait in their conversation.
  await page.getByRole('textbox', { name: '消息内容' }).fill('这份数据说明什么')
  // Starts waiting before the click and is awaited after it, as the event could otherwise pass
  // unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, '添加文件').click()
  await (await chooser).setFiles({ name: 'ticks.csv', mimeType: 'text/csv', buffer: Buffer.from('a,b\n1,2\n') })
  await page.getByRole('button', { name: '打开引用 ticks.csv' }).waitFor()

  // From more than 100 turns back, sending leads to the latest turns, the question and its answer.
  await open('铜的长谈')
  await page.getByText('第 150 问').waitFor()
  await isAtEnd()
  // Each load adds 20 turns until 100 are rendered. The fifth adds 20 older ones and drops as many
  // recent ones, so the count stays at 100.
  for (const turns of [40, 60, 80, 100, 100]) {
    await wheel(-1_000_000)
    await button(page, '加载更早的对话').click()
    await expect.poll(() => page.locator('[data-virtual-key^="run:"]').count()).toBe(turns)
  }
  await wheel(-1_000_000)
  // Five loads reach 100 turns beyond the first 20, and 150 - 120 + 1 = 31. The window now ends
  // before the latest turns, which sending has to bring back.
  await page.getByText('第 31 问').waitFor()
  await sendMessage(page, '长回答 3000')
  await page.locator('.message-row.user', { hasText: '长回答 3000' }).waitFor()
  await page.locator('.answer-text[data-streaming]').waitFor()
  // Checked while the answer is still streaming, so the list has to follow the growing text.
  await isAtEnd()

  await open('排版样本')
  await page.getByText('第 6 问').waitFor()
  await isAtEnd()
  await open('每种步骤')
  await page.getByText('第 12 问').waitFor()
  await isAtEnd()
  // The message sent in the other conversation must not have used up or replaced this draft.
  expect(await composerText(page)).toContain('这份数据说明什么')
  await page.getByRole('button', { name: '打开引用 ticks.csv' }).waitFor()
})
