/*
 * Work that a user has started has to go on when the user leaves the page or keeps typing, and
 * these journeys check that. Most of them slow the matching requests down with SLOW, start the
 * work, move elsewhere while it is pending, and then look for its outcome there or on return.
 * openWorkbench prepares the files that the workspace tests share. A conversation is found again
 * by the location hash noted before leaving.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { demoAssetId } from '@/simulator/research/assets/ids'
import type { JourneyClient } from '../client'
import { downloadedFile } from '../exported-files'
import { startJourney } from '../journey'
import { composerText } from '../page'
import { button, sendMessage } from '../steps/controls'

const API = '/velkoApi/yune/api/workspace'
/**
 * Spread into a fault that names no status, this makes the answer late without making it fail.
 * Three seconds are enough to leave the page in the meantime.
 */
const SLOW = { delayMs: 3000 }

const panel = (page: Page) => page.getByRole('complementary', { name: '工作台' })
/**
 * The title holds the full path, which tells inbox/c.txt from done/c.txt.
 */
const row = (page: Page, path: string) => panel(page).locator(`.tree-row[title="${path}"]`)

async function openWorkbench(): Promise<{ client: JourneyClient; page: Page }> {
  const { client, page } = await startJourney({ route: '/chat' })
  await client.control('site', 'research/corvane/chat', { speed: 20 })
  // Both folders hold a c.txt, so moving the inbox files to done runs into a conflict on that one
  // alone.
  await client.control('site', 'research/corvane/workspace', {
    files: { 'inbox/a.txt': 'a', 'inbox/b.txt': 'b', 'inbox/c.txt': 'c', 'done/c.txt': 'other' },
  })
  await page.getByRole('textbox', { name: '消息内容' }).fill('你好')
  await page.keyboard.press('Enter')
  await page.locator('.conversation-timeline[data-status="completed"]').waitFor()
  await page.getByRole('button', { name: '展开工作台' }).click()
  return { client, page }
}

test('an upload, a download and moves go on while another page is shown', async () => {
  const { client, page } = await openWorkbench()
  const upload = (name: string) =>
    panel(page)
      .locator('input[type="file"]')
      .setInputFiles({ name, mimeType: 'text/csv', buffer: Buffer.from('day,close\n') })

  await row(page, 'inbox').click()
  await row(page, 'inbox/a.txt').click()
  // With Shift the selection reaches from a.txt to c.txt and takes in b.txt between them.
  await row(page, 'inbox/c.txt').click({ modifiers: ['Shift'] })
  await page.keyboard.press('Control+x')
  await client.setFaults('site', [
    { path: `${API}/operations`, method: 'POST', ...SLOW },
    { path: `${API}/download`, ...SLOW },
    { path: `${API}/uploads/`, method: 'PUT', ...SLOW },
  ])
  await upload('bars.csv')
  // The row at 0% shows that the upload is still under way when the next jobs are started.
  await panel(page).locator('.upload-rows li', { hasText: '0%' }).waitFor()
  await row(page, 'knowledge').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '下载为 ZIP' }).click()
  await row(page, 'done').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '粘贴' }).click()

  const conversation = await page.evaluate<string>('location.hash')
  // Upload, download and move are pending at this point, each held back by its fault.
  await client.open('/account-overview')
  expect(readFileSync(await downloadedFile(client, /^knowledge\.zip$/)).length).toBeGreaterThan(0)
  // The conflict has to be reported on this page too. The longer timeout allows for the delayed
  // requests of the move.
  await page.getByText('c.txt：目标位置已有同名文件或目录').waitFor({ timeout: 20_000 })
  await client.setFaults('site', [])

  await client.open(conversation.slice(1))
  await panel(page).locator('.upload-rows li', { hasText: 'bars.csv · 已保存' }).waitFor()
  // The open tab follows its file to the new path.
  await panel(page).locator('.tab-frame').getByText('done/a.txt').waitFor()
  // An upload that ends while its user is away opens no tab. Further down, one that ends with the
  // user present does.
  expect(await page.getByRole('tab', { name: /bars/ }).count()).toBe(0)
  await panel(page).getByRole('button', { name: '保留两者' }).click()
  await row(page, 'done').click()
  // Keeping both gives the moved file a number and leaves the existing done/c.txt as it is.
  await row(page, 'done/c (2).txt').waitFor()
  await row(page, 'done/b.txt').waitFor()
})

test('a deletion goes on while its user trades, who is told why it stops and can repeat it', async () => {
  const { client, page } = await openWorkbench()
  await row(page, 'inbox').click()
  await row(page, 'inbox/a.txt').click()
  await row(page, 'inbox/c.txt').click({ modifiers: ['Shift'] })
  await client.setFaults('site', [{ path: `${API}/operations`, method: 'POST', ...SLOW }])
  // Scripts the outcome of the deletion, while the fault above only delays the request. The retry
  // further down succeeds.
  await client.control('site', 'research/corvane/workspace', { operations: ['failed'] })
  await page.keyboard.press('Delete')
  await button(page, '确认删除').click()
  await page.getByRole('dialog').getByText('处理中…').waitFor()
  // Escape closes the dialog but does not cancel the deletion, which the panel goes on reporting.
  await page.keyboard.press('Escape')
  await panel(page).getByText('正在删除…').waitFor()
  const conversation = await page.evaluate<string>('location.hash')
  await button(page, '实盘交易').click()
  await page.getByText(/^a\.txt：/).waitFor({ timeout: 20_000 })
  await client.setFaults('site', [])

  await client.open(conversation.slice(1))
  await row(page, 'inbox/a.txt').waitFor()
  // The dialog does not come back by itself; the way to repeat the deletion is offered in the
  // panel.
  expect(await page.getByRole('dialog').count()).toBe(0)
  await panel(page).getByRole('group', { name: '工作区操作恢复' }).getByRole('button', { name: '重试' }).click()
  await panel(page).getByText('文件操作已完成。').waitFor()
  // c.txt is the last of the three selected files, so its absence shows that the retry covered the
  // whole selection.
  expect(await row(page, 'inbox/c.txt').count()).toBe(0)
})

test('a stop that is refused while its user trades is told there, and leads back to the conversation', async () => {
  const { client, page } = await startJourney({ route: '/chat' })
  await sendMessage(page, '黄金回测')
  await button(page, '停止运行').waitFor()
  // The refusal comes after three seconds, when the user has already moved on to trading.
  await client.setFaults('site', [{ path: '/velkoApi/yune/api/sessions', method: 'POST', status: 422, ...SLOW }])
  await button(page, '停止运行').click()
  await button(page, '实盘交易').click()
  // The message names the conversation, as nothing else on the trading page tells which run it is
  // about.
  await page.getByText(/^停止运行“黄金回测”：/).waitFor()
  await button(page, '打开会话').click()
  await page.locator('.message-row.user', { hasText: '黄金回测' }).waitFor()
})

test('whoever types in a file types on while it moves and an upload ends', async () => {
  const { client, page } = await openWorkbench()
  await row(page, 'inbox').click()
  await row(page, 'inbox/a.txt').click()
  const editor = panel(page).getByRole('textbox', { name: '代码编辑器' })
  await editor.waitFor()
  await client.setFaults('site', [
    { path: `${API}/operations`, method: 'POST', ...SLOW },
    { path: `${API}/uploads/`, method: 'PUT', ...SLOW },
  ])
  // The clicked row still has the focus, so the shortcut cuts the file and not text in the editor.
  await page.keyboard.press('Control+x')
  await row(page, 'done').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '粘贴并移动' }).click()
  await panel(page)
    .locator('input[type="file"]')
    .setInputFiles({ name: 'bars.csv', mimeType: 'text/csv', buffer: Buffer.from('day,close\n') })
  await editor.click()
  await page.keyboard.press('Control+End')

  // 200 characters at 40 ms each take about eight seconds. Both three-second delays run out in
  // that time, so the move and the upload finish in the middle of the typing.
  const typed = '0123456789'.repeat(20)
  await page.keyboard.type(typed, { delay: 40 })
  await panel(page)
    .getByRole('tab', { name: /^bars\.csv/ })
    .waitFor()
  await panel(page).locator('.tab-frame').getByText('done/a.txt').waitFor()
  // The file began as 'a'. All 200 characters have to follow it, with none lost or sent to the tab
  // that the upload opened.
  expect(await editor.innerText()).toBe(`a${typed}`)
})

test('whoever types in a file types on while it becomes a page or a table', async () => {
  const { client, page } = await openWorkbench()
  // Playwright's keyboard cannot compose text as an input method does, so the browser's own
  // protocol is used for that.
  const input = await page.context().newCDPSession(page)
  // Replaces the text being composed and puts the caret at its end; nothing is final yet.
  const compose = (text: string) =>
    input.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const editor = panel(page).getByRole('textbox', { name: '代码编辑器' })
  const shown = panel(page).locator('.tab-frame')
  await row(page, 'inbox').click()
  await client.setFaults('site', [{ path: `${API}/operations`, method: 'POST', ...SLOW }])

  // The new ending changes how the file is shown: .md as a page and .csv as a table. The switch
  // must not take the editor away from someone who is typing.
  for (const [from, to, view] of [
    ['a.txt', 'a.md', '.markdown'],
    ['b.txt', 'b.csv', 'table'],
  ]) {
    await row(page, `inbox/${from}`).click()
    await editor.waitFor()
    await row(page, `inbox/${from}`).press('F2')
    await panel(page).getByRole('textbox', { name: /文件/ }).fill(to)
    await page.keyboard.press('Enter')
    await editor.click()
    await page.keyboard.press('Control+End')
    // Composition starts while the rename is still delayed, so the new path arrives in the middle
    // of a word.
    await compose('ni')
    await shown.getByText(`inbox/${to}`).waitFor()
    await compose('nihao')
    // Ends the composition: the chosen characters replace nihao.
    await input.send('Input.insertText', { text: '你好' })
    await page.keyboard.type(' 123')
    // Each file holds its own first letter, so a.txt ends up as 'a你好 123'. Letters left over from
    // the composition would show here.
    expect(await editor.innerText()).toBe(`${from[0]}你好 123`)
    await panel(page).getByText(`已保存 ${to}`).waitFor()

    // Going to another file and back ends the editing, and then the new view appears with the
    // typed text in it.
    await row(page, 'inbox/c.txt').click()
    await panel(page)
      .getByRole('tab', { name: new RegExp(`^${to}`) })
      .click()
    await shown.locator(view, { hasText: '你好 123' }).waitFor()
  }
})

test('a file attached to a message and the download of a result go on as well', async () => {
  const { client, page } = await startJourney({
    route: `/strategies/${demoAssetId('strategy', 1)}?strategy_view=analyses`,
  })
  await expect.poll(() => button(page, '下载全部交易时间线').isEnabled()).toBe(true)
  // Set after the button is enabled, so that the delay meets the download and not the loading of
  // the page.
  await client.setFaults('site', [{ path: '/velkoApi/yune/api/strategy-backtests/', ...SLOW }])
  await button(page, '下载全部交易时间线').click()
  await client.open('/account-overview')
  await downloadedFile(client, /交易时间线.*\.csv$/)

  await client.setFaults('site', [{ path: `${API}/uploads/`, method: 'PUT', ...SLOW }])
  await client.open('/chat')
  await page.getByText('今天想一起完成什么？').waitFor()
  const conversation = await page.evaluate<string>('location.hash')
  const composer = page.locator('.chat-composer')
  // The attach button has to be enabled before a file is handed over, as setInputFiles goes
  // straight to the hidden input and does not wait for it.
  await expect.poll(() => composer.locator('button:has(.lucide-paperclip)').isEnabled()).toBe(true)
  await composer
    .locator('input[type="file"]')
    .setInputFiles({ name: 'bars.csv', mimeType: 'text/csv', buffer: Buffer.from('day,close\n') })
  await page.getByText('上传中').waitFor()
  // Starts listening while the upload is pending and before leaving, so that its answer cannot be
  // missed.
  const stored = page.waitForResponse((response) => response.request().method() === 'PUT' && response.ok())
  await client.open('/account-overview')
  await stored
  await client.open(conversation.slice(1))
  // The upload ended while the composer was off screen, yet the file has to be attached to the
  // draft on return.
  await expect.poll(() => composerText(page)).toContain('bars.csv')
})
