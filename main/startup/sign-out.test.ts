/*
 * Checks the order of a sign-out: wait for a running update, stop the backend completely, start
 * it, then open the login window. The stubs record their steps, and the update ends only when the
 * test says so.
 */
import { expect, test, vi } from 'vitest'
import type { BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import type { LoginWindows } from '../windows/login-window'
import { createSignOut } from './sign-out'
import type { Splash } from './splash'

test('the backend is left alone while an update replaces its files, and starts again only once it has stopped', async () => {
  const host = { shell: {}, state: { loadingWindows: new Set() } } as unknown as Host
  const splash = { ensureSplashWindow: async () => true } as Splash
  const steps: string[] = []
  const backend: Partial<BackendSupervisor> = {
    async stopBackendService() {
      steps.push('stopping')
      // The gap between the two steps would let a start that did not await the stop slip in
      // between.
      await new Promise((resolve) => setTimeout(resolve))
      steps.push('stopped')
    },
    async startBackendAndWait() {
      steps.push('started')
      return 'ready'
    },
  }
  const loginWindows = { openLoginWindow: vi.fn() } as Partial<LoginWindows> as LoginWindows
  let endUpdate!: () => void
  const updates = { settled: () => new Promise<void>((resolve) => (endUpdate = resolve)) }

  const signOut = createSignOut(host, splash, backend as BackendSupervisor, updates, loginWindows, vi.fn())()
  // Gives the sign-out time to run as far as it can; with the update pending it must not touch the
  // backend.
  await new Promise((resolve) => setTimeout(resolve))
  expect(steps).toEqual([])
  endUpdate()
  await signOut
  expect(steps).toEqual(['stopping', 'stopped', 'started'])
  expect(loginWindows.openLoginWindow).toHaveBeenCalledWith('login')
})
