/*
 * Works the message composer with keys, file choosers and input method events, and checks both the
 * draft and what is sent. Each test starts on the landing page once its cards are there. The
 * simulated site is told beforehand how an answer or an upload should go. Files appear in the
 * draft as chips, and these become the references in the request.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { composerText } from '../page'

let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client, page } = await startJourney({ route: '/chat' }))
  await page.locator('[data-prompt-id]').first().waitFor()
})

const control = (part: 'chat' | 'workspace', body: object) => client.control('site', `research/corvane/${part}`, body)
const editor = () => page.getByRole('textbox', { name: '消息内容' })
const chip = (name: string) => editor().getByRole('button', { name: `打开引用 ${name}` })
const phase = () => page.locator('main').getAttribute('data-new-conversation-phase')
const finished = (count: number) =>
  expect.poll(() => page.locator('.conversation-timeline[data-status="completed"]').count()).toBe(count)
/**
 * The fill repeats its four bytes: 12 bytes make three lines, 2000 make 500. Files of the same
 * name can thus differ in size, which the resumed upload depends on.
 */
const csv = (name: string, bytes = 12) => ({ name, mimeType: 'text/csv', buffer: Buffer.alloc(bytes, 'a,b\n') })

async function choose(button: string, file: ReturnType<typeof csv>): Promise<void> {
  // The wait begins before the click, as the event could otherwise pass unheard; it is awaited
  // only afterwards.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: button }).click()
  await (await chooser).setFiles(file)
}

test('a landing card starts a conversation; a file is referred to, another attached, and both are sent', async () => {
  await control('chat', { speed: 20 })
  await page.locator('[data-prompt-id][data-category="websearch"]').dblclick()
  await finished(1)
  await expect.poll(phase).toBe('conversation')
  // The double click on the card must have sent its prompt only once.
  expect(await page.locator('.message-row.user').count()).toBe(1)

  await editor().click()
  await page.keyboard.type('@check')
  await page.getByRole('option', { name: /checklist\.md/ }).waitFor()
  // While the list of options is open, Enter takes the option and does not send.
  await page.keyboard.press('Enter')
  await chip('checklist.md').waitFor()

  await control('workspace', { uploads: ['uncertain'] })
  await choose('添加文件', csv('fills.csv'))
  await page.getByText('文件保存结果尚待确认').waitFor()
  // Until the upload's outcome is known, the message must not go out with a reference to it.
  expect(await page.getByRole('button', { name: '发送消息' }).isDisabled()).toBe(true)
  await page.getByRole('button', { name: '查询上传状态' }).click()
  await chip('fills.csv').waitFor()

  await page.keyboard.insertText(' 看看这两份')
  // Listens before Enter is pressed, so that the request cannot be missed.
  const sent = page.waitForRequest((request) => request.method() === 'POST' && request.url().endsWith('/messages'))
  await page.keyboard.press('Enter')
  expect((await sent).postDataJSON().workspace_references).toEqual([
    { kind: 'file', path: 'knowledge/checklist.md' },
    { kind: 'file', path: 'uploads/fills.csv' },
  ])
  await page.getByText('已读完你引用的内容').waitFor()
  expect(await composerText(page)).toBe('')
})

test('an upload that a reload interrupted goes on with the same file; the draft stays', async () => {
  await editor().fill('分析这份数据')
  // The content never arrives.
  await page.route('**/uploads/*/content', () => {}, { times: 1 })
  await choose('添加文件', csv('ticks.csv', 2000))
  await page.getByRole('progressbar', { name: '正在上传 ticks.csv' }).waitFor({ state: 'attached' })
  await page.reload()
  await page.getByText('请选择与原文件名称和大小相同的文件，继续上传。').waitFor()
  // The right name but 12 bytes instead of 2000: the file is refused, and the upload can still be
  // resumed afterwards.
  await choose('重新选择原文件', csv('ticks.csv'))
  await page.getByRole('alert').getByText('请选择与原文件名称和大小相同的文件。').waitFor()
  await choose('重新选择原文件', csv('ticks.csv', 2000))
  await chip('ticks.csv').waitFor()
  // The draft holds the file's chip as well, so the text is contained in it, not equal to it.
  expect(await composerText(page)).toContain('分析这份数据')
})

test('"/stop", "/clone" and "/new"; Enter of an input method sends nothing', async () => {
  const input = await page.context().newCDPSession(page)
  await editor().click()
  // Opens a composition of five letters with the caret at its end. This goes through the browser's
  // debugging protocol, since ordinary key presses do not start one.
  await input.send('Input.imeSetComposition', { text: 'chang', selectionStart: 5, selectionEnd: 5 })
  // Browsers report key code 229 for a key that the input method handles, so this Enter belongs to
  // the composition.
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 })
  await input.send('Input.insertText', { text: '长回答 40000' })
  await expect.poll(() => composerText(page)).toBe('长回答 40000')
  // The text has been committed but not sent; only the next Enter, an ordinary one, sends it.
  expect(await phase()).toBe('landing')
  await page.keyboard.press('Enter')
  await page.locator('.conversation-timeline .markdown-content').first().waitFor()

  // The focus has stayed in the composer, although the draft has become a session.
  await page.keyboard.type('/st')
  await page.getByRole('option', { name: /停止运行/ }).waitFor()
  // Tab completes the command, and Enter then runs it. The long answer must still be running for
  // this.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByText('任务已停止').waitFor()
  expect(await composerText(page)).toBe('')

  const source = page.url()
  await page.getByRole('button', { name: '发送消息' }).waitFor()
  await page.keyboard.type('/clone @report')
  await page.getByRole('option', { name: /etf-trend\/report\.md/ }).click()
  await page.keyboard.press('Enter')
  // The clone is a session of its own, so a changed address shows that it is open.
  await page.waitForURL((url) => url.href !== source)
  await chip('report.md').waitFor()
  // The reference moves into the clone's draft, but the command itself does not.
  expect(await composerText(page)).not.toContain('/clone')

  await editor().fill('/nope')
  await page.getByText('没有匹配的技能或命令').waitFor()
  // An unknown command brings up a notice.
  await page.keyboard.press('Enter')
  await page.getByText('未知命令，输入 / 查看可用命令').waitFor()
  await editor().fill('/new')
  await page.getByRole('option', { name: /新建会话/ }).waitFor()
  await page.keyboard.press('Enter')
  await expect.poll(phase).toBe('landing')
  expect(await composerText(page)).toBe('')
})
