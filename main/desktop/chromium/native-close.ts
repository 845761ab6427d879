import type { CDPSession, Page } from 'playwright-core'

/** An unload this soon after a navigation request is a navigation, not a close. */
const LEAVING_MS = 1000

/**
 * Lets the client veto closing a window by its title bar, through "beforeunload". Chromium fires that event both when
 * the window closes and when the page navigates.
 */
export async function askBeforeClosing(page: Page, session: CDPSession, mayClose: () => boolean): Promise<void> {
  let leaving = 0
  session.on('Page.frameRequestedNavigation', () => (leaving = Date.now()))
  session.on('Page.frameStartedNavigating', () => (leaving = Date.now()))
  page.on('dialog', (dialog) => {
    const goes = dialog.type() === 'beforeunload' && (Date.now() - leaving < LEAVING_MS || mayClose())
    const handled = goes ? dialog.accept() : dialog.dismiss()
    handled.catch(() => undefined) // The page closed first.
  })
  // Chromium shows the "beforeunload" dialog only after a user gesture; this counts as one.
  page.on('load', () => {
    session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined)
  })
  await page.addInitScript(`addEventListener('beforeunload', (event) => event.preventDefault())`)
}
