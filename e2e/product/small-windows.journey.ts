/*
 * Opens the client's small windows one after the other and audits each of their states in the
 * light and the dark theme. Every test starts a client of its own, whose cleanup quits it and
 * fails the test if the client gathered problems. The audits are soft expectations, so a flawed
 * view does not keep the later ones from being audited. The steps within a test build on each
 * other, since one window leads to the next.
 */
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { launchClient, type LaunchOptions } from '../harness'
import { auditView } from './page-audit'

async function startClient(options: LaunchOptions) {
  const client = await launchClient(options)
  onTestFinished(async () => {
    // Copied before the quit, so that problems caused by shutting down do not count. Comparing
    // them only afterwards ensures that the client is quit even if the test then fails.
    const problems = [...client.problems]
    await client.quit()
    expect(problems).toEqual([])
  })
  return client
}

/** Switches the theme in place: a reload would lose the state of the window's job. */
async function auditWindow(page: Page, view: string): Promise<void> {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  for (const theme of ['light', 'dark']) {
    await page.evaluate(`void (document.documentElement.dataset.theme = '${theme}')`)
    expect.soft(await auditView(page, `window ${view} ${theme}`)).toEqual([])
  }
}

test('the setup window is whole and accessible, also after a failure', async () => {
  // The exit code 5 has to come back in the failure text below.
  const client = await startClient({ args: ['--setup'], env: { CORVANE_INSTALLER_EXIT_CODE: '5' } })
  const setup = await client.window('setup')
  await setup.getByLabel('安装位置').waitFor()
  await auditWindow(setup, 'setup')
  await setup.getByRole('button', { name: '立即安装' }).click()
  await setup.getByText('安装失败，退出码: 5').waitFor()
  await auditWindow(setup, 'setup failed')
  // The setup program has no tray to quit from.
  await setup.getByRole('button', { name: '关闭' }).click({ noWaitAfter: true })
  await client.ended()
})

test('the download and login windows are whole and accessible', async () => {
  const client = await startClient({})
  const download = await client.window('download')
  await download.getByRole('button', { name: '立即使用' }).waitFor()
  await auditWindow(download, 'download')
  await download.getByRole('button', { name: '立即使用' }).click()

  const login = await client.window('login')
  await login.getByRole('tab', { name: '密码' }).waitFor()
  await auditWindow(login, 'login by code')
  await login.getByRole('tab', { name: '密码' }).click()
  await auditWindow(login, 'login by password')
  await login.getByRole('button', { name: '去注册' }).click()
  await auditWindow(login, 'registration')
})

test('the update and uninstall windows are whole and accessible', async () => {
  const client = await startClient({ loggedIn: true })
  const main = await client.mainWindow()
  // The release has to be in place before the update check is clicked.
  await client.control('backend', 'world', {
    release: {
      update_type: 'client_only',
      latest_client_version: '1.1.0',
      release_date: '2999-01-01 00:00:00',
      release_notes: ['[服务端] 更快地连接柜台', '[客户端] 账户页支持按品种筛选', '修复若干问题'],
    },
  })
  await main.getByRole('button', { name: '设置' }).click()
  await main.getByText('版本更新').click()
  const update = await client.window('check-update')
  await update.getByRole('button', { name: '立即更新' }).waitFor()
  await auditWindow(update, 'update')
  await update.getByRole('button', { name: '暂不更新' }).click({ noWaitAfter: true })
  // Only the main window's route may be left, which shows that the update window has closed.
  await expect.poll(() => client.routes()).toEqual(['account-overview'])

  client.command('tray 卸载程序')
  const uninstall = await client.window('uninstall-confirm')
  await uninstall.getByRole('button', { name: '确认卸载' }).waitFor()
  await auditWindow(uninstall, 'uninstall')
  // The real progress window closes by itself, so its page is shown in this one.
  await uninstall.evaluate(`location.hash = '#/uninstall-progress'`)
  // Changing the hash loads no new document, so without this wait the audit could still read the
  // confirmation page.
  await uninstall.getByRole('button', { name: '确认卸载' }).waitFor({ state: 'detached' })
  await auditWindow(uninstall, 'uninstall progress')
})
