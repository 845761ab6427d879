/*
 * Drives the login form with a stub bridge and a stub login API. Before each test the form is
 * mounted with a remembered login, whose password is stored as an MD5 hash. The tests follow that
 * hash through sending, editing and rejection, and check that text typed by the user is hashed
 * while the stored hash is sent unchanged. Each test sets the API's reply itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { DesktopApi } from '@/common/bridge'
import { md5Hex } from '@/renderer/utils/md5'
import { authApi } from '../auth/auth-api'
import Login from './Login.vue'

// Vitest moves this above the imports, so the form gets the stub too.
vi.mock('../auth/auth-api', () => ({ authApi: { passwordLogin: vi.fn(), getUserInfo: vi.fn() } }))

const saved = { countryCode: '+852', phoneNumber: '61234567', password: md5Hex('corvane2026') }
const bridge = {
  platform: 'linux',
  getSavedCredentials: vi.fn(async () => saved),
  setSavedCredentials: vi.fn(async () => {}),
  clearSavedCredentials: vi.fn(async () => {}),
  setAuthToken: vi.fn(async () => {}),
  clearAuthToken: vi.fn(async () => {}),
  loginSuccess: vi.fn(async () => {}),
}
const passwordLogin = vi.mocked(authApi.passwordLogin)
const password = page.getByPlaceholder('请输入密码')
const reveal = page.getByRole('button', { name: '显示密码' })

beforeEach(async () => {
  globalThis.desktopApi = bridge as unknown as DesktopApi
  vi.mocked(authApi.getUserInfo).mockResolvedValue({ code: 200, data: { id: 7 } })
  render(Login)
  // The saved login arrives asynchronously; a test that began earlier would find an empty field.
  await expect.element(password).toHaveValue(saved.password)
})
afterEach(() => {
  globalThis.desktopApi = undefined
  localStorage.clear()
  vi.clearAllMocks()
})

test('a remembered password is never revealed and is sent as it was stored', async () => {
  passwordLogin.mockResolvedValue({ code: 200, data: 'token' })
  await expect.element(reveal).not.toBeInTheDocument()
  await page.getByRole('button', { name: '登录' }).click()
  await vi.waitFor(() => expect(bridge.loginSuccess).toHaveBeenCalled())
  // The plus sign of the calling code is dropped for the server, but kept in what is saved again.
  expect(passwordLogin).toHaveBeenCalledWith({ countryCode: '852', phone: '61234567', password: saved.password })
  expect(bridge.setSavedCredentials).toHaveBeenCalledWith(saved)
  expect(bridge.setAuthToken).toHaveBeenCalledWith({ token: 'token', userId: '7' })
})

test('the first edit replaces a remembered login, and the typed text is hashed', async () => {
  passwordLogin.mockRejectedValue(new Error('Network Error'))
  await password.click()
  // Even with the caret at the end, the first key must replace the whole hash. Appending to it
  // would give a password that nobody typed.
  await userEvent.keyboard('{End}secret9')
  await expect.element(password).toHaveValue('secret9')
  await expect.element(reveal).toBeVisible()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() =>
    expect(passwordLogin).toHaveBeenCalledWith(expect.objectContaining({ password: md5Hex('secret9') })),
  )
  await expect.element(password).toHaveValue('secret9')
})

test('a remembered password is cleared when rejected, but kept on a network error', async () => {
  const login = page.getByRole('button', { name: '登录' })
  // A rejected call says nothing about the password. A reply with another code, like the 4002
  // below, does, and clears both the field and the saved login.
  passwordLogin.mockRejectedValueOnce(new Error('Network Error'))
  await login.click()
  await expect.element(password).toHaveValue(saved.password)
  expect(bridge.clearSavedCredentials).not.toHaveBeenCalled()

  passwordLogin.mockResolvedValueOnce({ code: 4002, message: '手机号或密码错误' })
  await login.click()
  await expect.element(password).toHaveValue('')
  expect(bridge.clearSavedCredentials).toHaveBeenCalled()
})

test('the keys that steer an IME neither log in nor choose a calling code', async () => {
  const pressComposing = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true, bubbles: true }))
  await password.click()
  pressComposing('Enter')
  await page.getByRole('button', { name: '国际区号 +852' }).click()
  const search = page.getByPlaceholder('搜索地区或区号')
  await expect.element(search).toHaveFocus()
  // The highlighted option must be the same after the composing keys: ArrowDown would move it,
  // Enter choose it and Escape close the list.
  const active = search.element().getAttribute('aria-activedescendant')
  for (const key of ['ArrowDown', 'Enter', 'Escape']) pressComposing(key)
  await expect.element(search).toHaveAttribute('aria-activedescendant', active!)
  // The same keys outside a composition do work, which proves that the list was listening.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await expect.element(search).not.toBeInTheDocument()
  expect(passwordLogin).not.toHaveBeenCalled()
})
