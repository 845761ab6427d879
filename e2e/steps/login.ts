import type { Page } from 'playwright-core'
import { DEMO_LOGIN } from '@/simulator/users'
import { button } from './controls'

/** Requests an SMS code, drags the slider to its end and types the code. */
export async function enterSmsCode(page: Page, phone = DEMO_LOGIN.phone): Promise<void> {
  await page.getByPlaceholder('请输入手机号码').fill(phone)
  await page.getByRole('button', { name: '获取验证码' }).click()
  // Hovering waits until the dialog has stopped moving.
  const thumb = page.getByRole('dialog').locator('.thumb')
  await thumb.hover()
  const { x, y, height } = (await thumb.boundingBox())!
  await page.mouse.down()
  await page.mouse.move(x + 330, y + height / 2, { steps: 10 })
  await page.mouse.up()
  await page.getByText(`短信验证码已成功发送至 +86-${phone}`).waitFor()
  await page.getByPlaceholder('请输入短信验证码').fill(DEMO_LOGIN.code)
}

/** From the open settings. */
export async function signOut(page: Page): Promise<void> {
  await button(page, '退出登录').click()
  await button(page, '确认退出').click()
}
