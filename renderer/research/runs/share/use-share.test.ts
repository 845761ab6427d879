/*
 * Follows one revocation across closing and reopening the dialog. The revocation is held open by
 * hand, so the test can show that closing is allowed, that the reopened dialog waits before it
 * creates a link, and that the late failure reaches the user as a toast.
 */
import { expect, test, vi } from 'vitest'
import { createApp, effectScope, reactive } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { toast } from '@/renderer/ui/overlays/toast'
import { useShare } from './use-share'

test('a revocation goes on when the dialog closes: its failure is told, and a new link waits for it', async () => {
  stubPage({})
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  const createShare = vi.spyOn(factorsApi, 'createShare').mockResolvedValue({ token: 'a'.repeat(43), result: {} })
  let fail!: (reason: Error) => void
  // Stays pending until the test calls `fail`.
  vi.spyOn(factorsApi, 'revokeShare').mockReturnValue(new Promise((_, reject) => (fail = reject)))
  // Reactive, because the composable watches these fields to prepare again.
  const target = reactive({ open: true, kind: 'factor' as const, runId: 'r' })
  const dialogs = { confirm: async () => true }
  const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), dialogs)
  const share = app.runWithContext(() => effectScope().run(() => useShare(target, vi.fn())))!
  await expect.poll(() => share.share.value).toBeTruthy()

  const revoked = share.revoke()
  await expect.poll(() => share.busy.value).toBe(true)
  expect(share.mayClose()).toBe(true)
  target.open = false
  await expect.poll(() => share.busy.value).toBe(false)
  target.open = true
  // Gives a premature second creation the time to show up.
  await new Promise((resolve) => setTimeout(resolve))
  expect(createShare).toHaveBeenCalledTimes(1)
  fail(new Error())
  await revoked
  // A failed revocation must not block the new link.
  await expect.poll(() => createShare.mock.calls.length).toBe(2)
  expect(told).toHaveBeenCalledExactlyOnceWith('无法撤销分享链接，请重试。')
})
