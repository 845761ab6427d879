import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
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
