import type { CDPSession, Page } from 'playwright-core'

export interface PageWatcher {
  /** Whether this document may replace the one in the top frame. */
  mayNavigate(url: string): boolean
  mayOpen(url: string): boolean
  onLoaded(): void
  onNavigated(): void
  onNavigatedInPage(): void
}

const LOADED_BY_A_PAGE = /^(https?|data|blob|about|file|javascript|chrome-error):/i

/** Reports a page's events, and checks before its top frame navigates or a popup opens. Returns the page's target id. */
export async function watchPage(
  page: Page,
  session: CDPSession,
  control: CDPSession,
  watcher: PageWatcher,
): Promise<string> {
  const { targetInfo } = await session.send('Target.getTargetInfo')
  const topFrame = targetInfo.targetId

  session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    const allowed = frameId !== topFrame || watcher.mayNavigate(request.url)
    const handled = allowed
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    handled.catch(() => undefined) // The page is gone, and its request with it.
  })
  session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
    if (frameId === topFrame && !LOADED_BY_A_PAGE.test(url)) watcher.mayNavigate(url)
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === topFrame) watcher.onNavigated()
  })
  session.on('Page.navigatedWithinDocument', ({ frameId }) => {
    if (frameId === topFrame) watcher.onNavigatedInPage()
  })
  page.on('load', () => {
    if (!page.url().startsWith('chrome-error:')) watcher.onLoaded()
  })
  watchPopups(page, session, control, topFrame, watcher)
  await session.send('Page.enable')
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  return topFrame
}

/** Chromium opens every window that a page asks for: a refused one is closed before it loads anything. */
function watchPopups(page: Page, session: CDPSession, control: CDPSession, opener: string, watcher: PageWatcher): void {
  const asked: string[] = []
  const onCreated = ({ targetInfo }: { targetInfo: { targetId: string; type: string; openerId?: string } }) => {
    if (targetInfo.type !== 'page' || targetInfo.openerId !== opener) return
    const url = asked.shift()
    if (url && watcher.mayOpen(url)) return
    control.send('Target.closeTarget', { targetId: targetInfo.targetId }).catch(() => undefined) // It closed itself.
  }
  session.on('Page.windowOpen', ({ url }) => asked.push(url))
  control.on('Target.targetCreated', onCreated)
  page.once('close', () => control.off('Target.targetCreated', onCreated))
  page.on('popup', (popup) => {
    followPopup(page, popup, control, watcher).catch(() => undefined) // The popup has closed already.
  })
}

/** A window that a page opened closes with its opener and follows the same navigation rules. */
async function followPopup(
  opener: Page,
  popup: Page,
  control: CDPSession,
  { mayNavigate, mayOpen }: PageWatcher,
): Promise<void> {
  opener.once('close', () => void popup.close().catch(() => undefined))
  const nothing = () => undefined
  await watchPage(popup, await popup.context().newCDPSession(popup), control, {
    mayNavigate,
    mayOpen,
    onLoaded: nothing,
    onNavigated: nothing,
    onNavigatedInPage: nothing,
  })
}
