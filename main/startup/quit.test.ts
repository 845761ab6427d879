/*
 * Checks when starting the client again during a quit leads to a relaunch. The backend's stop is
 * held open by hand, so the event arrives while the quit is still in progress.
 */
import { expect, test } from 'vitest'
import type { BackendSupervisor } from '../backend/contract'
import { fakeHost } from '../testing/fake-host'
import { stopInOrder } from './quit'
import type { Splash } from './splash'

test.each([
  ['second-instance', false, true],
  ['activate', false, true],
  ['second-instance', true, false],
] as const)(
  '"%s" during a quit (for an installer: %s) starts the client again: %s',
  async (event, forInstaller, starts) => {
    const { host, shell } = fakeHost()
    let endStop = () => {}
    const stopBackendService = () => new Promise<void>((resolve) => (endStop = resolve))
    const splash = { destroySplashWindow: () => undefined } as Splash
    stopInOrder(host, { stop: () => undefined }, splash, { stopBackendService } as BackendSupervisor)

    shell.events.emit(event, undefined)
    // Before the quit the same event must not schedule a relaunch.
    expect(shell.app.relaunched).toBeUndefined()
    host.state.isBeingReplaced = forInstaller
    shell.app.quit()
    shell.events.emit(event, undefined)
    // Only now can the process exit, which the poll below waits for.
    endStop()
    await expect.poll(() => shell.app.exitCode).toBe(0)
    expect(shell.app.relaunched ?? false).toBe(starts)
  },
)
