import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useScheduleEditor } from './use-schedule-editor'

test('a task whose creation was lost is not created for the user who has signed in since', async () => {
  let isSignedIn = true
  const actions = {
    clearNotices: vi.fn(),
    perform: (_key: string, action: (isCurrent: () => boolean) => Promise<void>) => action(() => isSignedIn),
  } as unknown as PageActions
  const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), {})
  const editor = app.runWithContext(() => useScheduleEditor(actions, { hasIm: false } as ChannelTargets, vi.fn()))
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
