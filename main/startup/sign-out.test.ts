import { expect, test, vi } from 'vitest'
import type { BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import type { LoginWindows } from '../windows/login-window'
import { createSignOut } from './sign-out'
import type { Splash } from './splash'

test('the backend is left alone while an update replaces its files', async () => {
  const host = { shell: {}, state: { loadingWindows: new Set() } } as unknown as Host
  const splash = { ensureSplashWindow: async () => true } as Splash
  const stopBackendService = vi.fn(async () => undefined)
  const backend = { stopBackendService, startBackendAndWait: async () => 'ready' } as Partial<BackendSupervisor>
  const loginWindows = { openLoginWindow: vi.fn() } as Partial<LoginWindows> as LoginWindows
  let endUpdate!: () => void
  const updates = { settled: () => new Promise<void>((resolve) => (endUpdate = resolve)) }

  const signOut = createSignOut(host, splash, backend as BackendSupervisor, updates, loginWindows, vi.fn())()
  await new Promise((resolve) => setTimeout(resolve))
  expect(stopBackendService).not.toHaveBeenCalled()
  endUpdate()
  await signOut
  expect(stopBackendService).toHaveBeenCalled()
  expect(loginWindows.openLoginWindow).toHaveBeenCalledWith('login')
})
