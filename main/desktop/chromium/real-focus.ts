import type { CDPSession } from 'playwright-core'

/**
 * Playwright lets each page believe that it always has the focus. Here it has it only while its window does, as in
 * Electron.
 */
export async function useRealFocus(session: CDPSession): Promise<void> {
  async function endEmulation(): Promise<void> {
    // A session can end only what it has begun itself.
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: false })
  }
  // Each process that takes over the page gets Playwright's settings again.
  session.on('Page.frameNavigated', ({ frame }) => {
    if (!frame.parentId) endEmulation().catch(() => undefined) // The page is gone.
  })
  await session.send('Page.enable')
  await endEmulation()
}
