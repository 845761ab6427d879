import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import type { Schedule } from '@/renderer/research/foundation/records/schedules'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useScheduleList } from './use-schedule-list'

test('a task whose start was not confirmed is not run twice within ten minutes, also from a new page', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  stubPage()
  const task = { id: 's' } as Schedule
  function openPage() {
    const actions = {
      notify: vi.fn(),
      perform: (_key: string, action: (isCurrent: () => boolean) => Promise<void>) =>
        action(() => false).catch(() => undefined),
    }
    const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), {})
    return app.runWithContext(() => useScheduleList(actions as unknown as PageActions, {} as ChannelTargets))
  }
  let fail!: (reason: Error) => void
  const run = vi.spyOn(schedulesApi, 'runNow').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  const lost = new ApiError('lost', 0, undefined)

  const first = openPage().runNow(task)
  const later = openPage()
  expect(later.isStarting(task)).toBe(true)
  fail(lost)
  await first
  expect(later.isStarting(task)).toBe(false)
  run.mockRejectedValue(lost)
  await later.runNow(task)
  await vi.advanceTimersByTimeAsync(11 * 60_000)
  await later.runNow(task)
  run.mockResolvedValue({})
  await later.runNow(task)
  await later.runNow(task)
  const ids = run.mock.calls.map(([, id]) => id)
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 2, 4])
})
