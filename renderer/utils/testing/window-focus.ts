import { expect, onTestFinished } from 'vitest'
import { cdp } from 'vitest/browser'

const browser = cdp() as unknown as { send: <R>(method: string, parameters?: object) => Promise<R> }

async function setWindowState(windowState: 'normal' | 'minimized'): Promise<void> {
  const { windowId } = await browser.send<{ windowId: number }>('Browser.getWindowForTarget')
  await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
}

/** The user turns to another program's window, or back to this one; at the latest when the test ends. */
export async function setWindowFocus(hasFocus: boolean): Promise<void> {
  // A press has given a minimised window the focus back without restoring it.
  await setWindowState('normal')
  if (!hasFocus) {
    onTestFinished(() => setWindowState('normal'))
    // The test's browser lets each page believe that it has the focus. A session can end only what it has begun itself.
    for (const enabled of [true, false]) await browser.send('Emulation.setFocusEmulationEnabled', { enabled })
    await setWindowState('minimized')
  }
  await expect.poll(() => document.hasFocus()).toBe(hasFocus)
}
