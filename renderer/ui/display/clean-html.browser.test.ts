/*
 * Checks in a real browser that clicking a link in rendered markup calls the desktop bridge once
 * with its address and does not navigate the page.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import CleanHtml from './CleanHtml.vue'

test('a link opens in the system browser and leaves the window where it is', async () => {
  const openExternalUrl = vi.fn()
  vi.stubGlobal('desktopApi', { openExternalUrl })
  const page = render(CleanHtml, { props: { html: '<a href="https://x.test/notice">公告</a>' } })
  const url = location.href
  await page.getByText('公告').click()
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith('https://x.test/notice')
  expect(location.href).toBe(url)
})
