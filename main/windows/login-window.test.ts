/*
 * Runs the login windows together with the real showWindowWhenReady on a fake shell, so the tests
 * can look at which windows are visible. The splash is reduced to a stub that hands its retry
 * function to the test, and the flag "updating" plays the part of a running update.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { systemClock } from '../clock'
import { FakeShell } from '../desktop/testing/fake-shell'
import type { ClientState, Host } from '../host'
import type { Splash } from '../startup/splash'
import { createLoginWindows } from './login-window'
import { createShowWindowWhenReady } from './show-when-ready'

let shell: FakeShell
let updating: boolean
let retry: () => unknown
let windows: ReturnType<typeof createLoginWindows>

beforeEach(() => {
  shell = new FakeShell()
  updating = false
  const state = { loadingWindows: new Set() } as unknown as ClientState
  const host = { shell, state, clock: systemClock, logStartup: () => undefined } as unknown as Host
  const splash = {
    destroySplashWindow: () => undefined,
    // Keeps the retry that a failed page offers, so that a test can press it later.
    showSplashError: (_message: string, again: () => unknown) => (retry = again),
  } as unknown as Splash
  windows = createLoginWindows(host, createShowWindowWhenReady(host, splash), () => updating)
})

/**
 * A timer runs after the promise callbacks already queued, which lets the fake page loads finish
 * first.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

test('a running update keeps the update page open', async () => {
  windows.openLoginWindow('check-update')
  await settled()
  updating = true
  shell.at('check-update')?.close()
  expect(shell.visible()).toEqual(['check-update'])
  updating = false
  // The same close call now succeeds, since isUpdating is asked at each attempt and not once when
  // the window opens.
  shell.at('check-update')?.close()
  expect(shell.visible()).toEqual([])
})

test('another route replaces the window, also after a failure', async () => {
  const lastClosed = vi.fn()
  shell.events.on('all-windows-closed', lastClosed)
  windows.openLoginWindow('check-update')
  await settled()
  const { loadPage } = shell
  shell.loadPage = () => Promise.reject(new Error('ERR_FAILED'))
  windows.switchLoginWindowRoute('login')
  await settled()
  // The failed login page leaves the previous window on screen, as that one closes only after its
  // successor is shown.
  expect(shell.visible()).toEqual(['check-update'])

  shell.loadPage = loadPage
  retry()
  await settled()
  expect(shell.visible()).toEqual(['login'])
  // Neither the failed window nor the replaced one may be left behind, hidden.
  expect(shell.windows()).toHaveLength(1)
  expect(lastClosed).not.toHaveBeenCalled()
})
