/*
 * Runs the schedule editor without a rendered dialog, mostly to see what becomes of a task when a
 * response is lost, the user types on or the dialog closes in mid-save. createEditor supplies
 * stubbed page actions, list and confirmation, while the requests are replaced per test. A save is
 * often started without awaiting it, so that the next lines act while it is under way. Forms of
 * failed saves are held outside the editor instance, so a second editor in the same test stands
 * for another page that finds them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createApp, effectScope, nextTick, reactive } from 'vue'
import { schedulesApi } from '@/renderer/research/foundation/endpoints/schedules-api'
import { ApiError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import type { Schedule } from '@/renderer/research/foundation/records/schedules'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import type { ScheduleList } from '../list/use-schedule-list'
import type { ChannelTargets } from '../use-channel-targets'
import type { PageActions } from '../use-page-actions'
import { useScheduleEditor } from './use-schedule-editor'

/**
 * Counts as uncertain: the task may exist although no response came, so the editor must repeat the
 * same request and not send a new one.
 */
const LOST = new ApiError('lost', 0, undefined)

/**
 * The id equals the title, so an expected id such as 'first' still names the task after an update
 * has renamed it.
 */
const taskOf = (title: string, fields: Partial<Schedule> = {}): Schedule => ({
  id: title,
  title,
  prompt: 'p',
  kind: 'cron',
  cron: '0 8 * * *',
  timezone: 'Asia/Shanghai',
  enabled: true,
  version: 1,
  providers: [],
  ...fields,
})

function createEditor() {
  // Reactive, because a save waits for isBusy to turn false and the editor watches list.schedules;
  // plain objects would trigger neither.
  const actions = reactive({ isBusy: false, clearNotices: vi.fn(), notify: vi.fn() })
  const list = reactive({ schedules: [] as Schedule[], loadSchedules: vi.fn(), showChange: vi.fn() })
  const confirm = vi.fn(async () => true)
  // The dialogs are injected under this global symbol, so the key must match the one that
  // useDialogs looks up.
  const app = createApp({}).provide(Symbol.for('corvane-client.yune-next.dialogs'), { confirm })
  const create = () =>
    useScheduleEditor(
      actions as unknown as PageActions,
      { hasIm: false } as ChannelTargets,
      list as unknown as ScheduleList,
    )
  // Injection works only within the app context, and the scope collects the editor's watchers. It
  // is not stopped, so they live on through the test.
  const editor = effectScope().run(() => app.runWithContext(create))!
  return { editor, actions, list, confirm }
}

// Ending the login aborts the signal stored with a left form, so the next test's editor drops that
// form instead of opening with it.
afterEach(() => {
  endLogin()
  vi.restoreAllMocks()
})

test('a task with a rule of a newer service is not opened', () => {
  const { editor, actions } = createEditor()
  editor.open(taskOf('A', { kind: 'sunrise' as 'cron' }))
  expect({ isOpen: editor.isOpen, notices: actions.notify.mock.calls.length }).toEqual({ isOpen: false, notices: 1 })
})

// The second save repeats 'first', which is still unconfirmed. As the login ends during that
// request, create must throw there; going on would send 'second' as a third call under the new
// login.
test('a task whose creation was lost is not created for the user who has signed in since', async () => {
  const { editor } = createEditor()
  const create = vi.spyOn(schedulesApi, 'create').mockRejectedValueOnce(LOST)
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  await editor.saveSchedule()
  editor.change({ title: 'second' })
  create.mockImplementation(async () => {
    endLogin()
    throw new UnauthorizedError()
  })
  await editor.saveSchedule()
  expect(create.mock.calls.map(([{ title }]) => title)).toEqual(['first', 'first'])
})

/** The dialog is closed while the task is saved, whose response is lost. What was typed since the press is discarded. */
async function loseCreation({ editor, actions }: ReturnType<typeof createEditor>, title: string) {
  // Taken out of the promise so that the creation stays pending until the helper has closed the
  // dialog and tried to open others.
  let fail!: (reason: Error) => void
  const create = vi.spyOn(schedulesApi, 'create').mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  editor.open()
  editor.change({ title, prompt: 'p' })
  const saved = editor.saveSchedule()
  editor.change({ prompt: 'discarded' })
  editor.close()
  // Another task's form must not be the one that closes once this is saved, nor the same text be saved twice.
  for (const page of [{ editor, actions }, createEditor()]) {
    // Both the same page and a second one are refused with one notice, since the saving flag is
    // shared between editors.
    page.editor.open()
    const notices = page.actions.notify.mock.calls.length
    expect({ isOpen: page.editor.isOpen, notices }).toEqual({ isOpen: false, notices: 1 })
  }
  fail(LOST)
  await saved
  // Later creations succeed but return no task, so a save that needs the task has to ask
  // schedulesApi.created for it.
  return create.mockResolvedValue(undefined)
}

test.each([
  { next: 'the same user', title: 'first' },
  { next: 'the same user, once the list shows the task,', title: '' },
  { next: 'another user', title: '' },
])('a save goes on without its dialog; if its response is lost, $next finds the form "$title"', async (row) => {
  const told = vi.spyOn(toast, 'warning').mockReturnValue()
  const page = createEditor()
  await loseCreation(page, 'first')
  expect(told).toHaveBeenCalledExactlyOnceWith('保存任务“first”：未收到确认，请核对是否生效。', undefined)
  // The form is still stored, but its login is aborted, so takeLeftForm deletes it and leaves the
  // new form empty.
  if (row.next === 'another user') endLogin()
  // The listed task matches what was sent and nothing else was left to save, so the watcher drops
  // the form. It runs only after the tick awaited below.
  if (row.next.includes('list')) page.list.schedules = [taskOf('first')]
  await nextTick()
  const { editor } = createEditor()
  editor.open()
  expect(editor.form.title).toBe(row.title)
})

// The second press resends 'first', as that content is unconfirmed, and 'second' is what the
// closed form still wants. Once the list shows 'first', the left form moves from the key of new
// tasks to that task's id, where saving it is an update.
test('a task that was renamed before its dialog was closed stays one task and keeps its new name', async () => {
  vi.spyOn(toast, 'warning').mockReturnValue()
  const { editor, list } = createEditor()
  const create = vi.spyOn(schedulesApi, 'create').mockRejectedValue(LOST)
  const update = vi.spyOn(schedulesApi, 'update').mockResolvedValue(undefined)
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  await editor.saveSchedule()
  editor.change({ title: 'second' })
  const saved = editor.saveSchedule()
  // Nothing was typed since the press, so this closes without a question while the save is still
  // running.
  await editor.requestClose()
  await saved
  list.schedules = [taskOf('first')]
  await nextTick()
  editor.open()
  // A new task starts empty, because the left form now belongs to the listed task.
  expect(editor.form.title).toBe('')
  editor.close()
  editor.open(list.schedules[0])
  expect(editor.form.title).toBe('second')
  await editor.saveSchedule()
  expect(create.mock.calls.map(([input]) => input.title)).toEqual(['first', 'first'])
  expect(update.mock.calls.map(([id, { title }]) => [id, title])).toEqual([['first', 'second']])
})

test('what is typed while a task is saved keeps the dialog open, and is saved into the same task', async () => {
  const { editor } = createEditor()
  const create = vi.spyOn(schedulesApi, 'create').mockResolvedValue(taskOf('first'))
  const update = vi.spyOn(schedulesApi, 'update').mockResolvedValue(undefined)
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  const saved = editor.saveSchedule()
  editor.change({ title: 'second' })
  await saved
  // isCreating is false because the created task has become the edited one, which turns the next
  // save into an update.
  expect(editor).toMatchObject({ isOpen: true, isCreating: false, form: { title: 'second' } })
  await editor.saveSchedule()
  expect(editor.isOpen).toBe(false)
  // Repeated, the creation might be refused by now, as one whose time has come.
  expect(create).toHaveBeenCalledOnce()
  expect(update).toHaveBeenCalledExactlyOnceWith('first', expect.objectContaining({ title: 'second' }), 1)
})

test('whoever discards what was typed during a save sees that the save has failed meanwhile', async () => {
  const { editor, confirm } = createEditor()
  vi.spyOn(schedulesApi, 'create').mockRejectedValue(LOST)
  editor.open()
  editor.change({ title: 'first', prompt: 'p' })
  const saved = editor.saveSchedule()
  editor.change({ title: 'second' })
  // The save fails while the question is open. Agreeing to discard was about the typed text, so
  // the dialog stays to show the error, and only the second request closes it.
  confirm.mockImplementationOnce(async () => {
    await saved
    return true
  })
  await editor.requestClose()
  expect(editor).toMatchObject({ isOpen: true, formError: '操作未完成，请稍后重试。' })
  await editor.requestClose()
  expect(editor.isOpen).toBe(false)
})

// In the first row the list already holds the same content, so nothing is sent. In the second,
// 'first' exists and 'second' becomes a separate creation. In the third, the request for 'first'
// is repeated and the task is then updated to 'second'.
test.each([
  ['the same task, which exists, creates none', 'first', [taskOf('first')], ['first']],
  ['another task over one that exists creates that too', 'second', [taskOf('first')], ['first', 'second']],
  ['another name for one that is not there yet repeats the request', 'second', [], ['first', 'first']],
])('a form that comes back: saving %s', async (_, title, schedules, created) => {
  vi.spyOn(toast, 'warning').mockReturnValue()
  const page = createEditor()
  const create = await loseCreation(page, 'first')
  vi.spyOn(schedulesApi, 'list').mockResolvedValue({ schedules })
  vi.spyOn(schedulesApi, 'created').mockResolvedValue(taskOf('first'))
  vi.spyOn(schedulesApi, 'update').mockResolvedValue(undefined)
  page.editor.open()
  page.editor.change({ title })
  await page.editor.saveSchedule()
  expect(create.mock.calls.map(([input]) => input.title)).toEqual(created)
  // A request id stands for one content: two calls with 'first' share one id, while 'first' and
  // 'second' need two.
  const ids = new Set(create.mock.calls.map(([input]) => input.client_request_id))
  expect({ ids: ids.size, isOpen: page.editor.isOpen }).toEqual({ ids: new Set(created).size, isOpen: false })
})

test.each([
  ['the user has just paused is saved', taskOf('A', { version: 2, enabled: false }), [1, 2], ''],
  [
    'was changed elsewhere says so, and can be saved then',
    taskOf('A', { version: 2, prompt: 'other' }),
    [1],
    '任务已在别处更改，再次保存将覆盖该更改。',
  ],
])('a task that %s', async (_, current, versions, error) => {
  const { editor, actions } = createEditor()
  const sent: number[] = []
  // Stubbed below schedulesApi so that its own conflict detection and comparison take part. A PUT
  // succeeds only with the current version, 2, and gets 409 with version 1; other requests return
  // the current task.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    if (init?.method !== 'PUT') return Response.json({ schedules: [current] })
    const { expected_version } = JSON.parse(init.body as string) as { expected_version: number }
    sent.push(expected_version)
    return Response.json({}, { status: expected_version === current.version ? 200 : 409 })
  })
  // Stands for another command under way: the save must count as started but send nothing until
  // this is released.
  actions.isBusy = true
  editor.open(taskOf('A'))
  editor.change({ title: 'B' })
  const saved = editor.saveSchedule()
  await nextTick()
  expect({ isSaving: editor.isSaving, sent }).toEqual({ isSaving: true, sent: [] })
  actions.isBusy = false
  await saved
  expect({ sent, error: editor.formError, title: editor.form.title }).toEqual({ sent: versions, error, title: 'B' })
  // After the pause the dialog has closed, so this press does nothing. After the foreign change
  // the editor holds version 2, and this press sends it.
  await editor.saveSchedule()
  expect({ sent, isOpen: editor.isOpen }).toEqual({ sent: [1, 2], isOpen: false })
})
