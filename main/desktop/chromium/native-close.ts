import type { CDPSession, Page } from 'playwright-core'

/** A page that is left right after it asked to go elsewhere is not being closed. */
const LEAVING_MS = 1000

/**
 * Lets the client answer when the user closes a window by its title bar: Chromium asks a page that wants to be asked
 * before it goes, whether its window closes or another document comes.
 */
export async function askBeforeClosing(page: Page, session: CDPSession, mayClose: () => boolean): Promise<void> {
  let leaving = 0
  session.on('Page.frameRequestedNavigation', () => (leaving = Date.now()))
  session.on('Page.frameStartedNavigating', () => (leaving = Date.now()))
  page.on('dialog', (dialog) => {
    const goes = dialog.type() === 'beforeunload' && (Date.now() - leaving < LEAVING_MS || mayClose())
    const answer = goes ? dialog.accept() : dialog.dismiss()
    answer.catch(() => undefined) // The page went without the answer.
  })
  // Only a page that the user has touched is asked: this counts as a touch.
  page.on('load', () => {
    session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined)
  })
  await page.addInitScript(`addEventListener('beforeunload', (event) => event.preventDefault())`)
}
