/*
 * Runs the client's setup, its uninstall and a failing client update from their windows, and
 * compares what the pages say with the files on disk and with whether the backend responds. Setup
 * tests launch with `--setup`, and the others with a saved login. Faults come from outside the
 * client: an environment variable for the installer's exit code, and controls on the simulated
 * storage and backend. The hook after a test also fails it if the client's pages reported
 * problems.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { backendRoot, userData } from '../prepared-home'

let client: JourneyClient
// The problems are copied before quitting, and compared after it so that a failed comparison
// leaves no client running.
afterEach(async () => {
  const problems = [...client.problems]
  await client.quit()
  expect(problems).toEqual([])
})

test.each([undefined, 'zwk'] as const)(
  'setup installs into the chosen folder and starts the client (%s)',
  async (edition) => {
    client = await launchClient({ args: ['--setup'], edition })
    const page = await client.window('setup')
    const field = page.getByLabel('安装位置')
    // The client prints a `[folder]` line when it asks for a folder, and the test answers with a
    // command. Counting the lines before the click makes sure that the answer follows the new
    // question, not an earlier one.
    const choose = async (folder: string) => {
      const asked = () => client.output.filter((line) => line.startsWith('[folder]')).length
      const before = asked()
      await page.getByRole('button', { name: '选择目录' }).click()
      await expect.poll(asked).toBe(before + 1)
      client.command(`folder ${folder}`)
    }
    await choose('')
    await expect.poll(() => field.inputValue()).toBe(join(client.home, 'Applications/Corvane'))
    expect(await page.evaluate('typeof desktopApi.getAuthToken')).toBe('undefined')

    // The folder's name has a space and Chinese characters, and the folder already holds a file.
    // Setup adds its own subfolder, so `我的 程序` becomes `我的 程序/Corvane`.
    const programs = join(client.home, '我的 程序')
    mkdirSync(programs)
    writeFileSync(join(programs, 'other.txt'), '')
    await choose(programs)
    await expect.poll(() => field.inputValue()).toBe(join(programs, 'Corvane'))

    await page.getByRole('button', { name: '立即安装' }).click()
    await page.getByRole('button', { name: '立即使用' }).click({ timeout: 60_000 })

    // The backend is there already, so the client skips its download window.
    const login = await client.window('login')
    await login.getByRole('button', { name: '登录', exact: true }).waitFor()
    expect(await login.evaluate('corvaneSettings.settings.researchEdition')).toBe(edition ?? 'corvane')
    // The file names the program that was launched, which shows that the chosen folder reached the
    // installer.
    expect(readFileSync(join(client.home, 'launched-by-setup'), 'utf8').trim()).toBe(
      join(programs, 'Corvane/Corvane.exe'),
    )
    client.command('close')
  },
)

test('a failing installer ends the setup with its exit code, and no backend is installed', async () => {
  client = await launchClient({ args: ['--setup'], env: { CORVANE_INSTALLER_EXIT_CODE: '5' } })
  const page = await client.window('setup')
  await page.getByRole('button', { name: '立即安装' }).click()
  // A percentage on the page means that the installation is under way, so the close command
  // arrives in the middle of it.
  await page.getByText('%').waitFor()
  // A window that closed now would take the running installer with it.
  client.command('close')
  await page.getByText('安装失败，退出码: 5').waitFor()
  await page.getByRole('button', { name: '关闭' }).click({ noWaitAfter: true })
  // The installer's 5 is reported on the page, while the client itself still ends with 0.
  expect(await client.ended()).toBe(0)
  expect(existsSync(backendRoot(client.home))).toBe(false)
})

test('setup replaces a running backend, and leaves it running when its download breaks', async () => {
  client = await launchClient({ args: ['--setup'], installed: true })
  const program = join(backendRoot(client.home), 'velko_trading/velko_trading')
  // The test starts this backend itself, on the port that the client will look at, so it is not
  // the client's own child.
  const running = spawn(program, {
    env: { ...process.env, CORVANE_BACKEND_PORT: new URL(client.services.backend).port },
  })
  // Listens before setup can stop the process, because an exit event is not repeated for late
  // listeners.
  const ended = once(running, 'exit')
  await expect.poll(() => client.backendResponds()).toBe(true)

  await client.control('storage', 'downloads', { cutAfterBytes: 1000 })
  let page = await client.window('setup')
  await page.getByRole('button', { name: '立即安装' }).click()
  await page.getByText('安装失败，请重试').waitFor()
  // The broken download must cost nothing: the old backend still runs, and the half-finished
  // installation is cleared away.
  expect(await client.backendResponds()).toBe(true)
  expect(existsSync(join(backendRoot(client.home), '.installing'))).toBe(false)
  await page.getByRole('button', { name: '关闭' }).click({ noWaitAfter: true })
  // The first run has to be over before the restart below.
  await client.ended()

  // Empty settings lift the cut, so the next download comes through whole.
  await client.control('storage', 'downloads', {})
  await client.restart()
  page = await client.window('setup')
  await page.getByRole('button', { name: '立即安装' }).click()
  await page.getByRole('button', { name: '立即使用' }).waitFor({ timeout: 60_000 })
  await ended
  // Installing stops the old backend without starting the new one. That happens once the client
  // itself opens.
  expect(await client.backendResponds()).toBe(false)
  await page.getByRole('button', { name: '立即使用' }).click()
  await client.window('login')
  expect(await client.backendResponds()).toBe(true)
})

test('a cancelled uninstall changes nothing; a confirmed one removes the backend and the user’s data', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.mainWindow()
  // Stores a preference and a risk disclosure, so that the uninstall has user data to remove.
  await main.evaluate(`desktopApi.setClosePref('minimize').then(() => desktopApi.setRiskDisclosure({ 7: {} }))`)
  // The main window may not confirm an uninstall, even by calling the bridge directly.
  await expect(main.evaluate('desktopApi.confirmUninstall()')).rejects.toThrow('请从卸载窗口重新操作。')

  client.command('tray 卸载程序')
  await (await client.window('uninstall-confirm')).keyboard.press('Escape')
  await expect.poll(() => client.routes()).toEqual(['account-overview'])
  expect(await client.backendResponds()).toBe(true)

  await client.open('/chat')
  await main.getByRole('textbox', { name: '消息内容' }).fill('unsent')
  const unsentTexts = join(userData(client.home), 'engine/Default/IndexedDB')
  // Without this wait the last check could pass merely because the text had never been stored.
  await expect.poll(() => existsSync(unsentTexts)).toBe(true)

  client.command('tray 卸载程序')
  await (
    await client.window('uninstall-confirm')
  )
    .getByRole('button', { name: '确认卸载' })
    .click({ noWaitAfter: true })
  await (await client.window('uninstall-progress')).getByText('卸载完成').waitFor()
  expect(await client.ended()).toBe(0)

  expect(await client.backendResponds()).toBe(false)
  expect(existsSync(backendRoot(client.home))).toBe(false)
  // Chromium writes its own preferences when it ends.
  expect(readdirSync(userData(client.home))).toEqual(['engine'])
  expect(existsSync(unsentTexts)).toBe(false)
})

test('a client update that fails says so and leaves a working client', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.mainWindow()
  const release = { update_type: 'client_only', latest_client_version: '1.1.0', release_date: '2999-01-01 00:00:00' }
  await client.control('backend', 'world', { release })

  await main.getByRole('button', { name: '设置' }).click()
  await main.getByText('版本更新').click()
  const update = await client.window('check-update')
  await update.getByRole('button', { name: '立即更新' }).click()
  await update.getByText('客户端更新未完成，请稍后重试。').waitFor()
  // The file is read once without polling, as the page has already reported the failure. The log
  // holds the reason, which the page's message leaves out.
  const log = readFileSync(join(userData(client.home), 'logs/startup-update.log'), 'utf8')
  expect(log).toContain('当前系统暂不支持客户端自动更新。')

  await update.getByRole('button', { name: '暂不更新' }).click({ noWaitAfter: true })
  await expect.poll(() => client.routes()).toEqual(['account-overview'])
  expect(await client.backendResponds()).toBe(true)
})
