import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useScheduleEditor } from './use-schedule-editor'

function createEditor(actions: object) {
  const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), {})
  return app.runWithContext(() =>
    useScheduleEditor(actions as PageActions, { hasIm: false } as ChannelTargets, vi.fn()),
  )
}

test('a task with a rule of a newer service is not opened', () => {
  const actions = { clearNotices: vi.fn(), notify: vi.fn() }
  const editor = createEditor(actions)
  editor.open({ id: 's', title: 'A', prompt: 'B', kind: 'sunrise' as 'cron', enabled: true, providers: [] })
  expect({ isOpen: editor.isOpen, notices: actions.notify.mock.calls.length }).toEqual({ isOpen: false, notices: 1 })
})

test('a task whose creation was lost is not created for the user who has signed in since', async () => {
  let isSignedIn = true
  const actions = {
    clearNotices: vi.fn(),
    perform: (_key: string, action: (isCurrent: () => boolean) => Promise<void>) => action(() => isSignedIn),
  }
  const editor = createEditor(actions)
  const create = vi.spyOn(schedulesApi, 'create').mockRejectedValueOnce(new ApiError('lost', 0, undefined))
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  await editor.saveSchedule()
  editor.change({ title: 'second' })
  create.mockImplementation(async () => {
    isSignedIn = false
    throw new UnauthorizedError()
  })
  await editor.saveSchedule()
  expect(create.mock.calls.map(([{ title }]) => title)).toEqual(['first', 'first'])
})

test.each([
  { next: 'the same user', title: 'first' },
  { next: 'another user', title: '' },
])('a save goes on without its dialog; if it fails, $next finds the form "$title"', async ({ next, title }) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  const actions = {
    clearNotices: vi.fn(),
    notify: vi.fn(),
    perform: (_key: string, action: (isCurrent: () => boolean) => Promise<void>) => action(() => true),
  }
  const editor = createEditor(actions)
  let fail!: (reason: Error) => void
  vi.spyOn(schedulesApi, 'create').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  const saved = editor.saveSchedule()
  await editor.requestClose()
  // Another task's form must not be the one that closes once this is saved.
  editor.open()
  expect({ isOpen: editor.isOpen, notices: actions.notify.mock.calls.length }).toEqual({ isOpen: false, notices: 1 })
  fail(new ApiError('lost', 0, undefined))
  await saved
  expect(told).toHaveBeenCalledExactlyOnceWith('first：操作未完成，请稍后重试。')
  if (next === 'another user') endLogin()
  const later = createEditor(actions)
  later.open()
  expect(later.form.title).toBe(title)
  later.close()
  vi.restoreAllMocks()
})
