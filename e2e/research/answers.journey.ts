/*
 * Checks how the conversation page shows answers: their steps, pictures and costs, the way back to
 * early rounds, scrolling during a stream, and links that must do nothing. Each test first has the
 * simulated site store a conversation and then opens it by its id. The question texts are not
 * arbitrary, because the tests look for the content that comes with them.
 */
import { expect, test } from 'vitest'
import { startJourney } from '../journey'

/**
 * Makes one session with a round for each question. The site returns the session's id, which the
 * route needs.
 */
async function openConversation(questions: string[]) {
  const { client, page } = await startJourney()
  const conversations = [{ title: '回答', rounds: questions.map((text) => ({ text })) }]
  const { session_ids } = await client.control<{ session_ids: string[] }>('site', 'research/corvane/chat', {
    conversations,
  })
  await client.open(`/chat/${session_ids[0]}`)
  return { client, page }
}

test('open a step, enlarge its picture, read the cost, and return to an early round', async () => {
  // Twelve fillers make fourteen rounds, enough to keep the first question out of the DOM at the
  // start; the count of 0 below relies on that.
  const filler = Array.from({ length: 12 }, () => '排版')
  const { page } = await openConversation(['沪铜基差怎么样', ...filler, '所有步骤 billing:partial'])
  const costRequests: string[] = []
  page.on(
    'request',
    (request) => request.method() === 'GET' && request.url().endsWith('/costs') && costRequests.push(request.url()),
  )
  const turn = page.locator('.conversation-timeline', { hasText: '各类步骤都已执行' })

  await turn.getByRole('button', { name: /展开详情/ }).click()
  await turn.getByRole('region', { name: '图片搜索结果' }).waitFor()
  await turn
    .getByText(/运行了命令/)
    .first()
    .click()
  // A command is a details element nested in another, so the outer one has to be opened first.
  const failedCommand = turn.locator('details details', { hasText: '退出码 1' })
  await failedCommand.locator('summary').click()
  expect(await failedCommand.locator('.command').innerText()).toContain('python')

  const picture = turn.getByRole('img', { name: '工具生成的图片' })
  await picture.hover()
  await page.mouse.down()
  // The hand slips.
  await picture.hover({ position: { x: 20, y: 20 } })
  // Pressing and releasing at different points of the same picture is still a click, so the
  // preview must open.
  await page.mouse.up()
  const dialog = page.getByRole('dialog', { name: '图片预览' })
  await dialog.getByRole('button', { name: '原始尺寸' }).click()
  await dialog.getByRole('button', { name: '缩小' }).click()
  // One step down from 100% gives 100 / 1.2 = 83.3%.
  await dialog.getByText('83.3%').waitFor()
  await page.keyboard.press('Escape')

  // Nothing so far has fetched the costs; only now does the pointer go to the button that shows
  // them.
  expect(costRequests).toEqual([])
  await turn.getByRole('button', { name: '查看运行详情' }).hover()
  const cost = page.getByRole('region', { name: '本轮费用' })
  await cost.getByText('部分扣款').waitFor()
  const total = await cost.getByLabel('费用合计').locator('dd').innerText()
  // The total is read from the list, not written here, so the check is that list and sentence
  // agree.
  expect(await cost.innerText()).toContain(`总费用 ${total}。`)

  const firstQuestion = page.locator('.message-row', { hasText: '沪铜基差怎么样' })
  expect(await firstQuestion.count()).toBe(0)
  const rail = page.getByRole('listbox', { name: '会话历史导航' })
  // Home shows the first round in the preview; Enter then takes the reader there.
  await rail.press('Home')
  await page.getByRole('group', { name: '会话预览' }).getByText('沪铜基差怎么样').waitFor()
  await rail.press('Enter')
  await expect.poll(() => rail.locator('[data-reading]').getAttribute('aria-label')).toBe('第 1 轮')
  await firstQuestion.waitFor()

  // Seven presses lead from round 1 to round 8.
  for (let round = 2; round <= 8; round++) await rail.press('ArrowDown')
  await rail.press('Enter')
  await expect.poll(() => rail.locator('[data-reading]').getAttribute('aria-label')).toBe('第 8 轮')
})

test('a streamed answer stays in view and raises no error in the window', async () => {
  const { page } = await openConversation(['排版'])
  // A size observer's loop error reaches only the window's listeners, and from there the log.
  await page.evaluate(`void (window.errors = [], addEventListener('error', ({ message }) => errors.push(message)))`)
  const composer = page.getByRole('textbox', { name: '消息内容' })
  await page.locator('.answer').waitFor()
  await composer.fill('排版\n一\n二\n三\n四\n五')
  await page.getByRole('button', { name: '发送消息' }).dblclick()
  // Index 1 is the new answer, as the stored one is already completed.
  await page.locator('.conversation-timeline[data-status="completed"]').nth(1).waitFor({ timeout: 60_000 })

  const viewport = page.locator('.conversation')
  // The distance to the bottom: a height of 3000 less 800 visible and 2200 scrolled gives 0. Less
  // than 1 leaves room for fractions of a pixel.
  await expect
    .poll(() => viewport.evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop))
    .toBeLessThan(1)
  await page.getByRole('button', { name: '展开消息' }).click()
  await page.getByRole('button', { name: '收起消息' }).waitFor()
  // The stored question and the new one: a double click that sent twice would make three.
  expect(await page.locator('.message-row').count()).toBe(2)
  expect(await page.evaluate('errors')).toEqual([])
})

test('a hostile answer runs nothing and leads nowhere', async () => {
  const { page } = await openConversation(['恶意'])
  const answer = page.locator('.answer')
  await answer.getByText('以上链接都不应改变当前页面。').waitFor()
  // The replacement records addresses instead of opening windows, so the check below can name the
  // single one that got through.
  await page.evaluate(`void (window.opened = [], window.open = (url) => void opened.push(url))`)
  const url = page.url()

  for (const name of ['script', 'data', 'file', 'route', 'prompt', 'query', 'host', 'parent']) {
    await answer.getByText(`${name} link`).click()
  }
  await answer.getByRole('link', { name: '[1]' }).click()
  await answer.locator('.footnote-backref').click()

  expect(page.url()).toBe(url)
  expect(await page.evaluate('[window.hostileRan, opened]')).toEqual([undefined, ['https://evil.example.com/path']])
  expect(await answer.locator('script, iframe, style, img').count()).toBe(0)
  // Still one question, so no link has sent a message either.
  expect(await page.locator('.message-row').count()).toBe(1)
})
