/*
 * Three browser journeys check what a user sees on and around the profile page: a charge followed
 * from chat to billing, messaging channels being linked and unlinked, and display settings kept
 * over a reload. Each test calls startJourney for its own client and page. The page acts as the
 * user, while the client sets how the site behaves next, so a scripted state or fault has to be in
 * place before the click that meets it. Locators are looked up again on each use, which lets one
 * constant serve before and after the page changes.
 */
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { setLanguage, setViewport } from '../page'
import { button, closeDialog, sendMessage } from '../steps/controls'
import { chargeIn } from '../steps/research'

const API = '/velkoApi/yune/api'

test('chat, then find the charge in the notifications and in billing', async () => {
  const { client, page } = await startJourney({ route: '/chat' })
  // Three unread is the baseline. The chat below has to raise it to four, which ties the newest
  // notification to this conversation's charge.
  await button(page, '通知中心，有 3 条未读').waitFor()
  await client.control('site', 'research/corvane/chat', { speed: 20 })
  await sendMessage(page, '总结一下昨夜新闻')
  await page.locator('.conversation-timeline[data-status="completed"]').waitFor()

  // Matched by its beginning because the name carries the unread count, which may still be three
  // or already four at this moment.
  await button(page, /^通知中心/).click()
  const centre = page.getByRole('dialog', { name: '通知中心' })
  const notifications = centre.getByRole('group')
  await button(page, '通知中心，有 4 条未读').waitFor()
  // Read only after the count has reached four, since before that the first entry would be an
  // older one. The text is kept for the comparison with billing.
  const newest = await notifications.first().innerText()
  // [^]* also matches line breaks, which innerText puts between the blocks of an entry.
  expect(newest).toMatch(/会话运行扣费[^]*联网搜索/)
  // A double click on one entry has to count as one reading, taking the count from four to three.
  await notifications.first().dblclick()
  await button(page, '通知中心，有 3 条未读').waitFor()
  // Wheel events go to whatever lies under the pointer, so the pointer has to be over the list
  // before it scrolls. Scrolling then brings in more than ten entries.
  await centre.getByRole('region', { name: '通知列表' }).hover()
  await page.mouse.wheel(0, 2000)
  await expect.poll(() => notifications.count()).toBeGreaterThan(10)
  await button(centre, '全部已读').click()
  await button(page, '通知中心').waitFor()
  expect(await centre.getByRole('group', { name: /点击标记为已读/ }).count()).toBe(0)
  await closeDialog(page)

  await button(page, '打开个人中心').click()
  const billing = page.getByRole('region', { name: '算力消耗记录' })
  const entry = billing.getByRole('button', { name: /扣费/ }).first()
  // Both texts go through chargeIn, so the amounts are compared and not the different wording
  // around them.
  expect(chargeIn(await entry.innerText())).toBe(chargeIn(newest))
  // With times: 1 the first read of the entry fails and the one made by the retry button gets
  // through.
  await client.setFaults('site', [{ path: `${API}/billing/entries/`, status: 500, times: 1 }])
  await entry.click()
  const details = page.getByRole('dialog', { name: '账单明细' })
  await details.getByText('该条账单明细暂时无法读取。').waitFor()
  await button(details, '重试').click()
  await details.getByText('第 1 轮模型调用').waitFor()
  await closeDialog(page)

  await billing.getByRole('combobox', { name: '账单类别' }).click()
  await page.getByRole('option', { name: '策略回测' }).click()
  // An empty list would pass this check too, so the next line also waits for an entry of the
  // chosen category.
  await expect.poll(() => billing.getByText('会话运行扣费').count()).toBe(0)
  await billing.getByText('策略回测运行扣费').first().waitFor()

  // Replaces the body instead of the status: the request succeeds, but days is null, and the page
  // has to notice that by itself.
  await client.setFaults('site', [{ path: `${API}/profile/activity`, body: { days: null }, times: 1 }])
  await button(page, '因子').click()
  await page.getByText('活动数据格式无效。').waitFor()
  await button(page, '重试').click()
  await page.getByText('累计创建命名版本数').waitFor()
  await page.locator('[data-view="day"] button').nth(100).hover()
  expect(await page.getByRole('tooltip').innerText()).toMatch(/^\d{4}-\d\d-\d\d\s+\d+ 次$/)
  // Billing has left the page now that the factor view is shown.
  expect(await billing.count()).toBe(0)

  // The whole year fits the smallest window, and the keyboard enters it at today.
  await setViewport(page, 'smallest')
  const scroller = page.locator('.heatmap .scroller')
  // Zero means that the content is no wider than its box, so nothing has to be scrolled sideways.
  // It is polled because the layout follows the new window size with a delay.
  await expect.poll(() => scroller.evaluate((box) => box.scrollWidth - box.clientWidth)).toBe(0)
  const days = page.locator('[data-view="day"] button')
  await button(page, '每周').press('Tab')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowUp')
  // Today is the last button, nth(-1). Left goes back a week and Up one more day, eight days in
  // all, which gives nth(-9).
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe(await days.nth(-9).getAttribute('aria-label'))
})

test('link a channel by code and another by pairing after an expired QR code; unlink one', async () => {
  const { client, page } = await startJourney({ route: '/profile' })
  const row = (name: string) => page.getByRole('listitem', { name })
  const dialog = page.getByRole('dialog')
  // Each list holds the states that a login passes through in order. The first channel asks for a
  // code before it connects; the second stops at an expired QR code.
  const logins = { weixin: ['connecting', 'need_verifycode', 'connected'], dingtalk: ['connecting', 'expired'] }
  await client.control('site', 'research/corvane/account', { logins })

  await button(row('微信'), '绑定').click()
  await dialog.getByRole('img', { name: '微信 QR code' }).waitFor()
  const code = dialog.getByRole('textbox')
  await code.fill('1')
  await code.press('Enter')
  await dialog.getByText('配对码不正确，请重新输入。').waitFor()
  // A refused code stays in the field, so the user can correct it instead of typing it again.
  expect(await code.inputValue()).toBe('1')
  // The spaces around the code have to be tolerated, as they easily come along when a code is
  // pasted.
  await code.fill(' 246810 ')
  await button(dialog, '确认').click()
  await page.getByText('微信已连接。').first().waitFor()
  await dialog.waitFor({ state: 'detached' })
  await button(row('微信'), '解绑').waitFor()

  await button(row('钉钉'), '绑定').click()
  await button(dialog, /二维码已过期/).waitFor()
  // The new states have to be set before the expired code is clicked, because that click starts
  // the next login.
  await client.control('site', 'research/corvane/account', { logins: { dingtalk: ['connecting', 'pairing'] } })
  await button(dialog, /二维码已过期/).click()
  await dialog.getByText(/^\/pair /).waitFor()
  // Closing the dialog does not give up the pairing: the message about the connection still has to
  // arrive.
  await closeDialog(page)
  await page.getByText('钉钉已连接。').waitFor()

  // This channel needs no linking first, as the journey starts with it linked.
  await button(row('飞书'), '解绑').click()
  await button(page.getByRole('dialog', { name: '解绑飞书？' }), /确认|确定/).click()
  await button(row('飞书'), '绑定').waitFor()
})

test('change the theme and the language; both outlast a reload', async () => {
  const { client, page } = await startJourney({ route: '/profile', edition: 'zwk' })
  await setLanguage(page, 'zh-TW')
  // A function and not a value, so that each poll and the check after the reload read the
  // attribute afresh.
  const theme = () => page.locator('.yune-next-root').getAttribute('data-theme')
  await page.getByRole('slider', { name: '主題' }).press('End')
  await expect.poll(theme).toBe('dark')
  await page.getByTitle('淺色').click()
  await expect.poll(theme).toBe('light')
  // This edition offers no messaging channels, so their section is missing from the profile.
  expect(await page.getByText('IM 通訊').count()).toBe(0)

  // Without times the fault stays until it is cleared below, so repeated attempts to save would
  // fail as well.
  await client.setFaults('site', [{ path: '/zwkApi/yune/api/user/config/locale', status: 500 }])
  await page.getByRole('slider', { name: '介面語言' }).press('ArrowRight')
  const failure = page.getByRole('alert')
  await failure.waitFor()
  await client.setFaults('site', [])
  // The button is already in English although saving failed: the interface switches first and the
  // choice is stored afterwards.
  await button(failure, 'Retry').click()
  await failure.waitFor({ state: 'detached' })

  await page.reload()
  await page.getByText('Credits usage history').waitFor()
  // Position 1 is English, one step to the right of where the slider stood for traditional
  // Chinese.
  expect(await page.getByRole('slider', { name: 'Interface language' }).inputValue()).toBe('1')
  expect(await theme()).toBe('light')
})
