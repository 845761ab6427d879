/*
 * Takes the workbench beside the chat through backtests, autosave and conflicts, file operations
 * and uploads. Before each test a fresh journey fills client and page, which the helpers read when
 * they are called; that is why the locators are functions and not constants. Messages go out
 * through say, and runsEnded then waits for the run they start. control puts the simulator into a
 * state, such as an unfinished copy, while setFaults makes single requests fail or lag. Steps
 * within a test build on each other, so moving one changes the text, tabs and run counts that
 * later ones expect.
 */
import { appendFileSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { downloadedFile } from '../exported-files'
import { startJourney } from '../journey'
import { composerText } from '../page'

const SCRIPT = 'etf-trend/backtest.py'

let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client, page } = await startJourney({ route: '/chat' }))
  await page.getByText('今天想一起完成什么？').waitFor()
})

const control = (route: string, body: object) => client.control('site', `research/corvane/${route}`, body)
const panel = () => page.getByRole('complementary', { name: '工作台' })
/**
 * Exact, because 新建文件 is also the beginning of 新建文件夹 and a loose match would find both buttons.
 */
const button = (name: string, within: Page | Locator = page) => within.getByRole('button', { name, exact: true })
/**
 * The title holds the whole path, so notes does not match notes/plan.txt. A path with a double
 * quote would break the selector.
 */
const row = (path: string) => panel().locator(`.tree-row[title="${path}"]`)
const tab = (name: string | RegExp) => page.getByRole('tablist', { name: '工作台标签' }).getByRole('tab', { name })
/**
 * Reads the tabs as they are, without waiting, and gives an empty list when there are none. Poll
 * it while tabs are still changing.
 */
const tabNames = () => tab(/./).evaluateAll((tabs) => tabs.map((element) => element.getAttribute('aria-label')))
const editor = () => panel().locator('.tab-frame .cm-content').last()
const dialog = () => page.getByRole('dialog')

async function say(text: string): Promise<void> {
  await page.getByRole('textbox', { name: '消息内容' }).fill(text)
  await page.keyboard.press('Enter')
  await expect.poll(() => composerText(page)).toBe('')
}

/**
 * The count is the total for the conversation, not the number of new runs, and failed runs count
 * as well. In the autosave test 你好 makes 1, the script change 2, the failed write 3 and 所有步骤 4. A
 * number already passed can no longer match and runs into the timeout.
 */
const runsEnded = (count: number) =>
  expect
    .poll(() => page.locator('.conversation-timeline:is([data-status="completed"], [data-status="failed"])').count(), {
      timeout: 60_000,
    })
    .toBe(count)

async function choose(target: Locator, item: string): Promise<void> {
  await target.click({ button: 'right' })
  await page.getByRole('menuitem', { name: item, exact: true }).click()
}

async function openEmptyWorkbench(): Promise<void> {
  await control('chat', { speed: 20 })
  await say('你好')
  await runsEnded(1)
  await button('展开工作台').click()
  await panel().getByText('选择文件进行查看').waitFor()
}

/**
 * insertText delivers the text as one input without key presses. Each call adds behind the last
 * character, so “# fir”, “st” and “ mine” become “# first mine”.
 */
async function typeAtEnd(text: string): Promise<void> {
  await editor().click()
  await page.keyboard.press('Control+End')
  await page.keyboard.insertText(text)
}

test('a backtest opens its file, strategy and run; the layout survives a reload; tuning and repair reach the chat', async () => {
  await control('lab', { stepMs: 0 })
  await say('用双均线做一个 ETF 策略并回测')
  // The script's preview tab is soon replaced, so only the tabs that stay are awaited.
  await runsEnded(1)
  await tab(/^ETF 双均线择时/).waitFor()
  await tab(/^report\.md/).waitFor()
  await row('artifacts').click()
  await tab(/^ETF 双均线择时/).click()
  await panel().getByRole('tab', { name: '策略回测' }).click()
  await panel().getByText('核心指标').waitFor()

  await page.getByRole('separator', { name: '调整工作台宽度' }).press('ArrowRight')
  const before = await tabNames()
  await page.reload()
  await panel().getByText('核心指标').waitFor()
  // The mark for new content is not expected to outlast the reload: “report.md · 有新内容” has to come
  // back as “report.md”.
  await expect.poll(tabNames).toEqual(before.map((name) => name!.replace(' · 有新内容', '')))
  // The key press on the separator came before the reload, so this width must have been stored and
  // not just applied.
  expect((await panel().boundingBox())!.width).toBe(620)

  await control('chat', { speed: 20 })
  await panel().getByRole('tab', { name: '调优历史' }).click()
  await button('运行参数调优', panel()).click()
  await page.locator('.message-row.user', { hasText: '请检查当前参数并进行参数调优' }).waitFor()
  await runsEnded(2)

  await panel().getByRole('region', { name: '策略库' }).getByText('风险平价').click()
  // Two strategies are open by now and each may have a tab of this name; the filter takes the one
  // on view.
  await panel().getByRole('tab', { name: '策略回测' }).filter({ visible: true }).click()
  await button('AI 修复', panel()).click()
  await page.locator('.message-row.user', { hasText: '帮我修复这个执行报错' }).waitFor()
  await runsEnded(3)

  await button('收起工作区').click()
  await panel().waitFor({ state: 'detached' })
  await page.reload()
  await button('展开工作台').waitFor()
})

test('edits autosave; a draft survives the agent changing the file; leaving asks; failed writes and skills show', async () => {
  await openEmptyWorkbench()
  await row('etf-trend').click()
  await row(SCRIPT).dblclick()
  await typeAtEnd('# fir')
  await panel().getByText('已保存 backtest.py').waitFor()

  const failingWrite = { path: '/velkoApi/yune/api/workspace/files/content', method: 'PUT', status: 503 }
  await client.setFaults('site', [{ ...failingWrite, times: 1 }])
  await typeAtEnd('st')
  await button('重试', panel()).waitFor()
  // The one fault is used up by the failed save, so the next attempt gets through. The test leaves
  // 重试 alone to see that the edit is saved without it.
  await row(SCRIPT).click()
  await button('已保存', panel()).waitFor()

  // The draft cannot be saved before the agent writes the file.
  await client.setFaults('site', [{ ...failingWrite, times: 1 }])
  await typeAtEnd(' mine')
  await button('重试', panel()).waitFor()
  await button('新增会话').click()
  await dialog().getByText('保存对“backtest.py”的修改？').waitFor()
  // Set while the dialog is still open and without a limit on times: after the cancel, a further
  // attempt would otherwise save the draft and there would be no conflict.
  await client.setFaults('site', [failingWrite])
  await button('取消', dialog()).click()
  await say('把脚本修改一下')
  await runsEnded(2)
  await client.setFaults('site', [])
  const conflict = panel().getByRole('region', { name: '文件版本冲突' })
  // The order matters: the user's draft comes first, the agent's version second.
  await expect
    .poll(() => conflict.locator('.cm-content').allInnerTexts())
    .toEqual([expect.stringContaining('# first mine'), expect.stringContaining('Yune:')])
  await button('用草稿覆盖').click()
  await conflict.waitFor({ state: 'detached' })

  // The check for changed files could otherwise show their text before the user types.
  await client.setFaults('site', [failingWrite])
  await typeAtEnd(' again')
  // Changes the file behind the client's back while its draft cannot be saved. The byte order mark
  // and the CRLF are there to be kept: the editor shows plain “# theirs\n# too”, yet the next
  // write must carry both again, with just the “!” added.
  await control('workspace', { files: { [SCRIPT]: '\uFEFF# theirs\r\n# too' } })
  await client.setFaults('site', [])
  await page.keyboard.press('Control+s')
  await button('放弃草稿').click()
  await page.getByRole('dialog').getByRole('button', { name: '放弃草稿' }).click()
  await expect.poll(() => editor().innerText()).toBe('# theirs\n# too')
  // Starts listening before the typing, as the autosave could otherwise be sent unnoticed.
  const write = page.waitForRequest((request) => request.method() === 'PUT')
  await typeAtEnd('!')
  expect((await write).postDataJSON()).toMatchObject({ content: '\uFEFF# theirs\r\n# too!' })

  // What was typed, and then the discarding, after a look at another file.
  await row('etf-trend/params.json').click()
  await expect.poll(() => editor().innerText()).toContain('fast')
  await row(SCRIPT).click()
  await editor().click()
  await page.keyboard.press('Control+z')
  expect(await editor().innerText()).toBe('# theirs\n# too')
  // The first undo took back the “!”, this one takes back the discarding, so the draft returns.
  // The redo below discards it again, which leaves the text equal to a saved one.
  await page.keyboard.press('Control+z')
  expect(await editor().innerText()).toContain(' again')
  await page.keyboard.press('Control+Shift+Z')
  await button('已保存', panel()).waitFor()

  await say('写入失败')
  await runsEnded(3)
  await panel().getByText('写入失败：磁盘空间不足').waitFor()
  await tab(/^unsaved\.py · 只读/).waitFor()

  await say('所有步骤')
  await runsEnded(4)
  await page.getByText(/^用时/).last().click()
  await page.locator('.conversation-timeline').last().locator('summary', { hasText: '读取' }).first().click()
  await page
    .locator('.conversation-timeline')
    .last()
    .getByRole('button', { name: /SKILL\.md/ })
    .last()
    .click()
  await expect.poll(() => editor().innerText()).toContain('yune-')
  expect((await tabNames())[0]).toBe('SKILL.md')
})

test('create, rename, drag, copy, upload, download and delete', async () => {
  await openEmptyWorkbench()
  // Fills the field that creating and renaming both open in the panel. After a refused name such
  // as “a/b” the field stays open, so the next call simply corrects it.
  const name = async (text: string) => {
    await panel().getByRole('textbox', { name: /文件/ }).fill(text)
    await page.keyboard.press('Enter')
  }
  await button('新建文件夹').click()
  await name('notes')
  await row('notes').waitFor()
  await button('新建文件').click()
  await name('a/b')
  await panel().getByText('请输入有效文件名。').waitFor()
  await name('idea.txt')
  await tab('idea.txt').waitFor()
  await typeAtEnd('carry')
  await page.keyboard.press('Control+s')
  await panel().getByText('已保存 idea.txt').waitFor()

  await row('idea.txt').click()
  await page.keyboard.press('F2')
  await name('plan.txt')
  await expect.poll(tabNames).toEqual(['plan.txt'])
  await row('plan.txt').dragTo(row('notes'))
  // The open tab has to follow the move: its frame shows the new path, and the text is still
  // there.
  await panel().locator('.tab-frame').getByText('notes/plan.txt').waitFor()
  await expect.poll(() => editor().innerText()).toBe('carry')

  // File keys do nothing outside the file pane.
  await tab('plan.txt').press('Delete')
  expect(await dialog().count()).toBe(0)

  await row('notes').click()
  await row('notes/plan.txt').click()
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+v')
  await button('保留两者').waitFor()
  await button('保留两者').click()
  await row('notes/plan (2).txt').waitFor()

  // Makes the copy stop halfway, so that the half-copied folder offers 恢复复制 in its menu.
  await control('workspace', { operations: ['incomplete'] })
  await choose(row('etf-trend'), '复制')
  await choose(row('notes'), '粘贴')
  await button('取消', panel()).click()
  await choose(row('notes/etf-trend'), '恢复复制')
  await panel().getByText('复制已完成。').waitFor()

  await control('workspace', { uploads: ['saving'] })
  await panel()
    .locator('input[type="file"]')
    .setInputFiles({ name: 'bars.csv', mimeType: 'text/csv', buffer: Buffer.from('day,close\n1,4242\n') })
  await button('查询状态').click()
  await button('引用', panel()).click()
  await expect.poll(() => composerText(page)).toContain('bars.csv')

  await choose(tab('plan.txt'), '下载')
  expect(readFileSync(await downloadedFile(client, /^plan\.txt$/), 'utf8')).toBe('carry')
  await choose(row('notes'), '下载为 ZIP')
  await downloadedFile(client, /^notes\.zip$/)

  await button('新建文件').click()
  await name('diary.md')
  await button('编辑 Markdown', panel()).click()
  await dialog().locator('.cm-focused').waitFor()
  await page.keyboard.type('# Carry')
  await button('关闭', dialog()).last().click()
  await panel().getByRole('heading', { name: 'Carry' }).waitFor()
  await panel().getByText('已保存 diary.md').waitFor()
  await button('编辑 Markdown', panel()).click()
  await button('关闭', dialog()).last().click()

  await control('workspace', { operations: ['pending'] })
  await choose(row('notes'), '删除')
  await button('确认删除', dialog()).click()
  await button('重试', dialog()).waitFor()
  await button('重试', dialog()).click()
  await row('notes').waitFor({ state: 'detached' })
  // Deleting the folder also closes the tabs of the files that were in it.
  expect(await tabNames()).toEqual([])
})

test('files dropped from outside are uploaded within the limits; a directory reference is revealed', async () => {
  // Playwright's own dragTo moves elements within the page and cannot bring files from outside, so
  // the drop is sent through the DevTools protocol. That needs absolute paths, hence resolve, and
  // a mask of 1, which allows copying.
  const session = await page.context().newCDPSession(page)
  async function drop(target: Locator, ...projectFiles: string[]): Promise<void> {
    // Hovering scrolls the target into view first, so the box measured next lies inside the
    // window.
    await target.hover()
    const { x, y } = (await target.boundingBox())!
    const data = { items: [], files: projectFiles.map((path) => resolve(path)), dragOperationsMask: 1 }
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      await session.send('Input.dispatchDragEvent', { type, x: x + 10, y: y + 10, data })
    }
  }
  const uploadRows = panel().locator('.upload-rows li')

  await openEmptyWorkbench()
  await drop(row('knowledge'), 'package.json', 'tsconfig.json')
  await row('uploads/package.json').waitFor()
  await row('uploads/tsconfig.json').waitFor()
  expect(await panel().locator('.drop-target').count()).toBe(0)

  // A log that grows meanwhile is stored as it was.
  const folder = mkdtempSync(join(tmpdir(), 'corvane-uploads-'))
  const [log, large] = ['run.log', 'large.bin'].map((name) => join(folder, name))
  writeFileSync(log, 'first\n')
  writeFileSync(large, '')
  // Grows the empty file to 40,000,000 bytes without writing them out.
  truncateSync(large, 40e6)
  await client.setFaults('site', [{ path: '/velkoApi/yune/api/workspace/uploads', method: 'POST', delayMs: 1000 }])
  const begun = page.waitForRequest(/workspace\/uploads$/)
  await drop(row('knowledge'), log, large)
  // The delayed answer leaves a second in which one file grows and the other disappears, after the
  // upload has begun but before it is done.
  await begun
  appendFileSync(log, 'second\n')
  rmSync(large)
  await row('uploads/run.log').waitFor()
  await uploadRows.filter({ hasText: 'large.bin' }).getByText('文件已被删除').waitFor()
  await client.setFaults('site', [])
  rmSync(folder, { recursive: true })

  await row('etf-trend').click()
  await row(SCRIPT).click()
  await expect.poll(() => editor().innerText()).toContain('import ')
  const source = await editor().innerText()
  await drop(editor(), 'e2e')
  await panel().getByText('请上传文件夹中的文件').waitFor()
  await control('workspace', { uploadLimits: { max_batch_files: 1 } })
  await drop(editor(), 'package.json', 'tsconfig.json')
  await panel().getByText('所选文件超过服务端上传限制。').waitFor()
  // The rows are package.json, tsconfig.json, run.log and large.bin. The refused folder and the
  // refused pair add none, and the editor must not have taken the dropped files in as text.
  expect(await uploadRows.count()).toBe(4)
  expect(await editor().innerText()).toBe(source)

  await button('收起导航栏').click()
  await control('workspace', { uploads: ['failed'] })
  await drop(editor(), 'README.md')
  const broken = uploadRows.filter({ hasText: 'README.md' })
  await broken.getByRole('alert').waitFor()
  await broken.getByRole('button', { name: '查询状态' }).click()
  await broken.getByText('已保存').waitFor()

  await row('Skills').click()
  await choose(row('Skills/CustomSkills'), '引用到消息')
  await expect.poll(() => composerText(page)).toContain('CustomSkills')
  // Closes the folder again, so that a click on the reference has to open the workbench and the
  // tree down to the directory by itself.
  await row('Skills').click()
  await button('收起工作区').click()
  await panel().waitFor({ state: 'detached' })
  await page.getByRole('textbox', { name: '消息内容' }).getByText('CustomSkills').last().click()
  await row('Skills/CustomSkills/daily-recap').waitFor()
  expect(await panel().locator('.tree-row.selected').getAttribute('title')).toBe('Skills/CustomSkills')
})
