/*
 * Checks what becomes of a list's commands when their page is left, or another one is opened,
 * before the answer arrives. Each page is imitated by an effect scope, and stopping the scope is
 * leaving the page. The request ids and the reference to the shown list live in the tested module,
 * outside any page, which is why two pages in one test can affect each other. Requests and toasts
 * are replaced by spies.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import type { Schedule } from '@/renderer/research/foundation/records/schedules'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import type { ChannelTargets } from '../use-channel-targets'
import { usePageActions, type PageActions } from '../use-page-actions'
import { useScheduleList } from './use-schedule-list'

/**
 * The app context lets the composables inject the dialogs without a mounted component, and the
 * scope gives onScopeDispose something to attach to. The channel targets are an empty object, so
 * loadSchedules would throw here: commands in these tests must end after their page is gone.
 */
function openPage(actions: () => PageActions) {
  const scope = effectScope()
  const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), {})
  const list = scope.run(() => app.runWithContext(() => useScheduleList(actions(), {} as ChannelTargets)))!
  return { list, leave: () => scope.stop() }
}

afterEach(() => void vi.restoreAllMocks())

test('a task whose start was not confirmed is not run twice within ten minutes, also from a new page', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  stubPage()
  const task = { id: 's', title: '' } as Schedule
  function visit() {
    const actions = {
      notify: vi.fn(),
      // Reports the page as left and swallows the failure, so runNow neither notifies nor reloads,
      // and the test can await a lost request.
      perform: (_key: string, _command: string, action: (isCurrent: () => boolean) => Promise<void>) =>
        action(() => false).catch(() => undefined),
    }
    return openPage(() => actions as unknown as PageActions).list
  }
  // The promise's executor runs at once, so fail is set before it is used.
  let fail!: (reason: Error) => void
  const run = vi.spyOn(schedulesApi, 'runNow').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  const lost = new ApiError('lost', 0, undefined)

  const first = visit().runNow(task)
  const later = visit()
  // Both pages look up the same record by task id, so the later one sees the start that the first
  // one has under way.
  expect(later.isStarting(task)).toBe(true)
  fail(lost)
  await first
  expect(later.isStarting(task)).toBe(false)
  run.mockRejectedValue(lost)
  await later.runNow(task)
  // Eleven minutes are past the ten for which a request id may be repeated, so the next start gets
  // a new id.
  await vi.advanceTimersByTimeAsync(11 * 60_000)
  await later.runNow(task)
  run.mockResolvedValue({})
  await later.runNow(task)
  await later.runNow(task)
  const ids = run.mock.calls.map(([, id]) => id)
  // Each id is replaced by the position of its first use. Calls 1 and 2 share an id, call 3 has a
  // new one after the wait, call 4 repeats it and succeeds, which clears it, and call 5 gets
  // another.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 2, 4])
})

const failed = (status: number) => Response.json({}, { status })

// The first column names the row and also decides whether the user signs out; an undefined text
// means that no toast is expected.
test.each([
  ['that is refused', 'toggle', failed(422), 'error', '暂停“晨报”：定时任务请求失败，请稍后重试。'],
  ['whose task was changed elsewhere', 'toggle', failed(409), 'error', '暂停“晨报”：内容已更新，请刷新后重试。'],
  ['whose response is lost', 'toggle', failed(502), 'warning', '暂停“晨报”：未收到确认，请核对是否生效。'],
  [
    'that runs nothing',
    'runNow',
    Response.json({ status: 'skipped', reason: '当日休市。' }),
    'error',
    '立即运行“晨报”：当日休市。',
  ],
  ['that succeeds', 'toggle', Response.json({}), 'error', undefined],
  ['whose user has signed out', 'toggle', failed(422), 'error', undefined],
] as const)('a command %s after its page was left', async (how, name, response, tone, text) => {
  stubPage()
  const told = vi.spyOn(toast, tone).mockReturnValue()
  let respond!: (response: Response) => void
  vi.spyOn(globalThis, 'fetch')
    .mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
    .mockResolvedValue(failed(502))
  const { list, leave } = openPage(usePageActions)
  const done = list[name]({ id: 's', title: '晨报', enabled: true } as Schedule)
  // The page must be left before the answer comes, or the command would report on the page itself.
  leave()
  if (how.includes('signed out')) endLogin()
  respond(response)
  await done
  expect(told.mock.calls).toEqual(text ? [[text, undefined]] : [])
})

test('a pause that succeeds after its page was left is shown by the page that was opened since', async () => {
  stubPage()
  const task = { id: 's', title: '晨报', enabled: true } as Schedule
  let respond!: (response: Response) => void
  // A response body can be read only once, so each later request gets a new response.
  vi.spyOn(globalThis, 'fetch')
    .mockReturnValueOnce(new Promise((resolve) => (respond = resolve)))
    .mockImplementation(async () => Response.json({ schedules: [{ ...task, enabled: false }] }))
  const { list, leave } = openPage(usePageActions)
  const paused = list.toggle(task)
  leave()
  // This page never loads by itself; its rows can only come from the refresh that the earlier
  // page's command sets off.
  const { list: later } = openPage(usePageActions)
  respond(Response.json({}))
  await paused
  // The command does not wait for that refresh, so the rows may arrive after it has ended.
  await vi.waitFor(() => expect(later.schedules).toMatchObject([{ id: 's', enabled: false }]))
})
