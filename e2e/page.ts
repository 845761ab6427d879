import type { ConsoleMessage, Locator, Page } from 'playwright-core'
import { setWindowState } from '@/main/desktop/chromium/window-page'
import { STORAGE_KEYS } from '@/common/storage-keys'

/**
 * The main window's minimum size, also on a laptop's screen that the system enlarges to 200 %, and two common large
 * screens; a phone for the public pages.
 */
const VIEWPORTS = {
  phone: { width: 390, height: 844 },
  enlarged: { width: 960, height: 492 },
  smallest: { width: 1250, height: 850 },
  large: { width: 1920, height: 1080 },
  largest: { width: 2560, height: 1440 },
}

export function setViewport(page: Page, size: keyof typeof VIEWPORTS): Promise<void> {
  return page.setViewportSize(VIEWPORTS[size])
}

/** The user turns to another program's window, or back to this one. */
export async function setWindowFocus(page: Page, hasFocus: boolean): Promise<void> {
  const session = await page.context().newCDPSession(page)
  // A press has given a minimised window the focus back without restoring it.
  await setWindowState(session, 'normal')
  if (!hasFocus) await setWindowState(session, 'minimized')
  await session.detach()
  await page.waitForFunction(`document.hasFocus() === ${hasFocus}`)
}

/** Sets the theme of both sides and reloads the page. */
export function setTheme(page: Page, theme: 'dark' | 'light'): Promise<void> {
  return reloadWith(page, { [STORAGE_KEYS.theme]: theme, [STORAGE_KEYS.researchTheme]: theme })
}

/** Sets the research language of a client launched with `edition: 'zwk'` and reloads the page. */
export function setLanguage(page: Page, language: 'en' | 'zh-TW'): Promise<void> {
  return reloadWith(page, { language: language === 'en' ? 'en' : 'hk' })
}

async function reloadWith(page: Page, stored: Record<string, string>): Promise<void> {
  await page.evaluate(`void Object.assign(localStorage, ${JSON.stringify(stored)})`)
  await page.reload()
  await waitForApp(page)
}

/** What the research composer holds, without its placeholder; a reference chip reads as its label. */
export async function composerText(page: Page): Promise<string> {
  const editor = page.getByRole('textbox', { name: /^(消息内容|Message)$/ })
  return (await editor.locator('.cm-placeholder').count()) > 0 ? '' : ((await editor.textContent()) ?? '')
}

export function waitForApp(page: Page): Promise<void> {
  return page.locator('#app > *').first().waitFor({ state: 'attached' })
}

/**
 * Lets every click wait like a person who looks first: the page drops one where another control lay a moment ago
 * (`renderer/utils/settled-controls.ts`).
 */
export function clickLikePeople(page: Page): void {
  const locators = Object.getPrototypeOf(page.locator('html')) as Pick<Locator, 'click' | 'dblclick'>
  if (changed.has(locators)) return
  changed.add(locators)
  for (const action of ['click', 'dblclick'] as const) {
    const press = locators[action]
    locators[action] = async function (this: Locator, options) {
      await this.evaluate(untilSettled, undefined, options)
      await press.call(this, options)
    }
  }
}

const changed = new WeakSet<object>()

interface PageElement {
  closest(selector: string): unknown
  scrollIntoViewIfNeeded(): void
}

/** Counted in the page's own time, which stands still with the page on a busy machine. */
async function untilSettled(control: PageElement): Promise<void> {
  if (!control.closest('[data-means]:not([data-means^="stop "])')) return
  // Or the click would do so, after the wait.
  control.scrollIntoViewIfNeeded()
  for (let rest = 7; rest > 0; rest--) await new Promise((resolve) => setTimeout(resolve, 100))
}

/** Collects uncaught errors and content security policy violations, also those from before this call. */
export async function collectProblems(page: Page, problems: Set<string>): Promise<void> {
  const onError = (error: Error) => problems.add(error.stack || error.message)
  const onMessage = (message: ConsoleMessage) => {
    if (message.type() === 'error' && /Content.Security.Policy/i.test(message.text())) problems.add(message.text())
  }
  page.on('pageerror', onError).on('console', onMessage)
  for (const error of await page.pageErrors()) onError(error)
  for (const message of await page.consoleMessages()) onMessage(message)
}
