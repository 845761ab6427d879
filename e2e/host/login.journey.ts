/*
 * Signs in by SMS code, by password and by registration, starting from an installed backend
 * without a saved login. The tests fill in the login window, wait for the main window to take
 * over, and then look at what the client kept. Two of them restart the client to tell a remembered
 * login from one that counts for a single run: the password login survives, the registration does
 * not.
 */
import { afterEach, expect, test } from 'vitest'
import { DEMO_LOGIN } from '@/simulator/users'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { enterSmsCode } from '../steps/login'

let client: JourneyClient
afterEach(async () => void (await client.quit()))

test('an SMS code leads to the main window', async () => {
  client = await launchClient({ installed: true })
  const login = await client.window('login')
  await enterSmsCode(login, DEMO_LOGIN.phone)
  // The main window reads the account record that the login could not.
  await client.setFaults('account', [{ path: '/user/info', status: 500, times: 1 }])
  await login.getByRole('button', { name: '登录', exact: true }).click()
  const main = await client.window('account-overview')
  // The login window has to go as well, which can happen shortly after the main window opens.
  await expect.poll(() => client.routes()).toEqual(['account-overview'])
  // A numeric id in the page's storage shows that the account record was read after its one
  // failure.
  await expect.poll(() => main.evaluate('localStorage.userid')).toMatch(/^\d+$/)
})

test('a wrong password is reported and kept; the right one is remembered over a restart', async () => {
  client = await launchClient({ installed: true })
  const login = await client.window('login')
  await login.getByRole('tab', { name: '密码' }).click()
  await login.getByPlaceholder('请输入手机号码').fill(DEMO_LOGIN.phone)
  const password = login.getByPlaceholder('请输入密码')
  await password.fill('wrong2026')
  await login.getByRole('checkbox', { name: '记住密码' }).check()
  // Enter submits the first attempt and the button the second, so both ways are covered.
  await password.press('Enter')
  await login.getByText('手机号或密码错误').waitFor()
  expect(await password.inputValue()).toBe('wrong2026')

  await password.fill(DEMO_LOGIN.password)
  await login.getByRole('button', { name: '登录', exact: true }).click()
  await client.window('account-overview')

  await client.restart()
  await client.window('account-overview')
  // Seeing the main window is not enough, since a login window could be open beside it.
  expect(client.routes()).not.toContain('login')
})

test('a registration opens the main window once and leaves the login to the next start', async () => {
  client = await launchClient({ installed: true })
  const login = await client.window('login')
  await login.getByRole('button', { name: '去注册' }).click()
  await enterSmsCode(login, '13700000021')
  // A locator looks its element up anew at each use, so this one still works after the way back to
  // the first step.
  const smsCode = login.getByPlaceholder('请输入短信验证码')
  // A wrong code on purpose: the first step lets it pass, and the error appears after the password
  // step.
  await smsCode.fill('000000')
  await login.getByRole('checkbox').check()
  await login.getByRole('button', { name: '下一步' }).click()
  await login.getByPlaceholder('请设置密码').fill('corvane2027')
  await login.getByPlaceholder('请再次输入密码').fill('corvane2027')
  await login.getByRole('button', { name: '完成' }).click()

  // The service judges the code only now. The way back keeps the rest of the registration.
  await login.getByText('验证码错误或已过期', { exact: true }).waitFor()
  await login.getByRole('button', { name: '返回上一步' }).click()
  expect(await login.getByPlaceholder('请输入手机号码').inputValue()).toBe('13700000021')
  // Just the code is replaced. The phone number, the consent and both passwords are left as they
  // were entered.
  await smsCode.fill(DEMO_LOGIN.code)
  await login.getByRole('button', { name: '下一步' }).click()
  await login.getByRole('button', { name: '完成' }).click()
  await login.getByText('恭喜！您已获得500算力').waitFor()
  await client.window('account-overview')

  await client.restart()
  await client.window('login')
})
