/*
 * Follows conversations through sending, queueing, questions from the agent, broken streams, lost
 * confirmations, editing and a change of user. Before each test a new journey is started and
 * brought to the landing page of the research side. The helpers read the shared client and main
 * window when they are called, so a test may replace the window and go on using them. Instructions
 * to the simulated agent come before the message whose run they shape.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { DEMO_LOGIN } from '@/simulator/users'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { composerText } from '../page'

const API = '/velkoApi/yune/api'

let client: JourneyClient
let main: Page
beforeEach(async () => {
  ;({ client, page: main } = await startJourney())
  await main.getByRole('button', { name: '投资研究' }).click()
  await main.getByText('今天想一起完成什么？').waitFor()
})

const scriptAgent = (instructions: object) => client.control('site', 'research/corvane/chat', instructions)
const composer = () => main.getByRole('textbox', { name: '消息内容' })
const draft = () => composerText(main)
const press = (name: string | RegExp) => main.getByRole('button', { name }).click()

/**
 * Returns only when the composer is empty again. Without that wait, a second message filled in at
 * once could be cleared along with the first.
 */
async function say(text: string): Promise<void> {
  await composer().fill(text)
  await composer().press('Enter')
  await expect.poll(draft).toBe('')
}

async function startConversation(text: string): Promise<void> {
  await press('新增会话')
  // The landing text shows that the old conversation has been left; otherwise the message could go
  // there.
  await main.getByText('今天想一起完成什么？').waitFor()
  await say(text)
}

/**
 * A row's text can have further lines after the question, so the tests compare only the first
 * line.
 */
const questions = () => main.locator('.message-row.user').allInnerTexts()
const rounds = () => main.locator('.conversation-timeline')
const finished = (count: number) =>
  expect.poll(() => main.locator('.conversation-timeline[data-status="completed"]').count()).toBe(count)

test('send and watch; stop; queue three, steer one, and let the others follow', async () => {
  await say('用双均线跟踪宽基 ETF 趋势，回测 2023 年以来的表现')
  await main.getByText('已处理').waitFor()
  // The agent is now busy, so the next three messages queue up instead of starting rounds.
  await main.getByText('正在运行 python').waitFor()
  await say('顺便看看沪铜走势')
  await say('换成 2 倍 ATR 止损')
  await say('最后总结一下昨夜新闻')
  const queue = main.getByRole('region', { name: '消息队列' })
  await expect.poll(() => queue.getByRole('button', { name: '立即引导' }).count()).toBe(3)
  // Index 1 is the second of the three. It joins the running round, which is why the list of
  // questions below lacks it.
  await queue.getByRole('button', { name: '立即引导' }).nth(1).click()
  await rounds().getByText('收到补充：“换成 2 倍 ATR 止损”').waitFor()

  await press('停止运行')
  await main.getByText('任务已停止').waitFor()
  await scriptAgent({ speed: 20 })
  await press('继续队列')
  // Two, not three: the stopped round does not count as completed, only the two from the queue.
  await finished(2)
  await expect.poll(() => queue.count()).toBe(0)
  expect((await questions()).map((text) => text.split('\n')[0])).toEqual([
    '用双均线跟踪宽基 ETF 趋势，回测 2023 年以来的表现',
    '顺便看看沪铜走势',
    '最后总结一下昨夜新闻',
  ])
})

test('the agent asks, and goes on with the answers', async () => {
  await scriptAgent({ speed: 10 })
  await startConversation('先挂起，向我提问')
  const card = main.getByRole('region', { name: '需要你的选择' })
  await card.getByRole('radio', { name: /近一年/ }).click()
  await card.getByRole('checkbox', { name: /2 倍 ATR 止损/ }).click()
  await card.getByRole('textbox', { name: '自定义回答' }).fill('隔夜不持仓')
  await card.getByRole('button', { name: '提交' }).click()
  await finished(1)
  const answer = await rounds().innerText()
  expect(answer).toContain('回测区间：近一年')
  expect(answer).toContain('隔夜不持仓')
  // Once answered, the card must be gone.
  expect(await card.count()).toBe(0)
})

test('a stream that drops, repeats and skips still delivers every character once', async () => {
  // The sentences are numbered and thus all different, so a lost, repeated or swapped piece cannot
  // go unnoticed.
  const text = Array.from({ length: 60 }, (_, at) => `第 ${at + 1} 句。`).join('')
  const line = [
    { at: 9, drop: 'broken' },
    { at: 20, repeat: 6 },
    { at: 30, lose: true },
    { at: 41, drop: true, refuse: 503 },
  ]
  await scriptAgent({ plays: [{ script: [{ say: text }], streamFaults: line }] })
  await startConversation('说一段长话')
  const shown = rounds().locator('.markdown-content')
  const seen = new Set<string>()
  await expect
    .poll(async () => {
      // Before the answer exists this yields an empty string, as innerText would wait for the
      // element.
      const part = (await shown.count()) ? await shown.first().innerText() : ''
      seen.add(part)
      return part
    })
    .toBe(text)
  // Each sample must be the beginning of the full text: a second sentence cut short passes, but
  // the third straight after the first does not.
  expect([...seen].filter((part) => !text.startsWith(part))).toEqual([])
  // More than one distinct sample shows that the text grew on the page and did not arrive in one
  // piece.
  expect(seen.size).toBeGreaterThan(1)
  await finished(1)
  expect(await shown.allInnerTexts()).toEqual([text])
})

test('messages that were never confirmed are found after a reload, or sent again without a duplicate', async () => {
  await scriptAgent({ speed: 20 })
  // The reply is held back for a minute, far beyond the reload, so the window never learns that
  // the site has taken the message.
  const lose = (path: string) =>
    client.setFaults('site', [{ path: `${API}/sessions/${path}`, delayMs: 60_000, afterwards: true }])
  await startConversation('第一个问题')
  await finished(1)
  // What follows "/chat/" in the address is the session's id. It is read after the first round has
  // completed.
  const [, session] = main.url().split('/chat/')
  await lose(`${session}/messages`)
  await say('第二个问题')
  // Leaves the request time to reach the site; a reload straight away could cancel it.
  await main.waitForTimeout(500)
  await main.reload()
  await finished(2)
  const unsent = main.getByRole('region', { name: '未完成发送' })
  expect((await questions()).map((text) => text.split('\n')[0])).toEqual(['第一个问题', '第二个问题'])
  // The reload found the second question in the session, so nothing is left to resend.
  expect(await unsent.count()).toBe(0)

  await lose('start')
  await startConversation('另一个问题')
  await main.waitForTimeout(500)
  await main.reload()
  await unsent.getByText('发送状态待确认').waitFor()
  await unsent.getByText('另一个问题').waitFor()
  // The fault has to go before the retry, or that reply would be held back as well.
  await client.setFaults('site', [])
  await press('重试原发送')
  await finished(1)
  await expect.poll(() => unsent.count()).toBe(0)
  // One entry in the list: the retry did not create a second conversation beside the one from the
  // lost start.
  expect(await main.getByRole('button', { name: '打开会话 另一个问题' }).count()).toBe(1)
})

test('a conversation is renamed, pinned and deleted; a sent message is edited and resent', async () => {
  await scriptAgent({ speed: 20 })
  await startConversation('铁矿石持仓怎么看')
  await finished(1)
  await main.locator('.message-row.user').hover()
  await press('编辑消息')
  await main.getByRole('textbox', { name: '编辑消息' }).fill('焦煤持仓怎么看')
  await main.getByRole('button', { name: '发送', exact: true }).click()
  // The edited question takes the place of the old one, so there is one row, not two.
  await expect.poll(async () => (await questions()).map((text) => text.split('\n')[0])).toEqual(['焦煤持仓怎么看'])
  await finished(1)

  const row = (title: string) => main.getByRole('button', { name: `打开会话 ${title}` })
  // Editing the message has not changed the conversation's title, so it is still found by the
  // first question.
  await row('铁矿石持仓怎么看').click({ button: 'right' })
  await main.getByRole('menuitem', { name: '重命名' }).click()
  await main.getByRole('dialog').getByRole('textbox').fill('焦煤')
  await press('保存')
  await row('焦煤').click({ button: 'right' })
  await main.getByRole('menuitem', { name: '置顶' }).click()
  await main.locator('.session-row[data-pinned]').getByText('焦煤').waitFor()
  await row('焦煤').click({ button: 'right' })
  await main.getByRole('menuitem', { name: '删除' }).click()
  await main.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  await main.getByText('今天想一起完成什么？').waitFor()
  await expect.poll(() => row('焦煤').count()).toBe(0)
})

test('whoever signs in next sees nothing of the previous user', async () => {
  await startConversation('只给我看的问题')
  await composer().fill('还没发出去的草稿')
  await press('实盘交易')
  await press('设置')
  await press('退出登录')
  await press('确认退出')

  const login = await client.window('login')
  await login.getByPlaceholder('请输入手机号码').fill('13900000038')
  await login.getByRole('button', { name: '获取验证码' }).click()
  const thumb = (await login.getByRole('dialog').locator('.thumb').boundingBox())!
  await login.mouse.move(thumb.x + 8, thumb.y + 8)
  await login.mouse.down()
  // Drags the thumb 300 pixels to the right in ten moves of 30, since the handle follows pointer
  // moves.
  await login.mouse.move(thumb.x + 308, thumb.y + 8, { steps: 10 })
  await login.mouse.up()
  await login.getByText('短信验证码已成功发送').waitFor()
  await login.getByPlaceholder('请输入短信验证码').fill(DEMO_LOGIN.code)
  await login.getByRole('button', { name: '登录', exact: true }).click()

  // Signing in leads to a new main window; from here on the helpers act on it.
  main = await client.window('account-overview')
  await press('投资研究')
  await main.getByText('今天想一起完成什么？').waitFor()
  // The empty list must be there first, because the check for absent text would also pass on a
  // page that is still loading.
  await main.getByText('暂无会话').waitFor()
  expect(await draft()).toBe('')
  expect(await main.locator('body').innerText()).not.toContain('只给我看的问题')
})
