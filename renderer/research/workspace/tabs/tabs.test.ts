/*
 * Drives a whole workbench through its fixture and checks the tabs, the drafts, the text on disk
 * and the notices. Api calls are delayed, failed or left hanging, and `settle` lets time pass, so
 * the lengths of the waits decide whether an answer comes before or after the user's next step. A
 * call marked `void` is often meant to be still running when the next line acts. `unmount` and
 * `remount` close the panel and open it again, with texts and tabs expected to survive in between.
 */
import { expect, test, vi } from 'vitest'
import type { DraftPhase, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import { toast } from '@/renderer/ui/overlays/toast'
import { toResourceUpdate, type Resource } from '../feed/resource-feed'
import { settle, startWorkbench } from '../testing/workbench-fixture'
import { fileTab } from './tab-rules'

/**
 * Makes an update as run "r1" would send it. The extra fields come last and override the rest,
 * even `source_run_id`.
 */
const update = (resource: Resource, phase: DraftPhase, fields: Partial<ResourceUpdate> = {}) => ({
  ...toResourceUpdate({ ...resource, source_run_id: 'r1' }, phase, true),
  ...fields,
})
/**
 * Names the same run as `update`, so those updates belong to the run in progress.
 */
const RUNNING = { activeRunId: 'r1', executing: true }

test('a run folds into the tab of its factor, and stands alone without one', async () => {
  const { tabs, tabIds } = await startWorkbench({})
  tabs.openResource({ kind: 'factor_analysis', id: 'run1', factor_id: 'f', read_only: true })
  expect(tabIds()).toEqual(['run1'])
  tabs.openResource({ kind: 'factor', id: 'f' })
  tabs.openResource({ kind: 'factor_analysis', id: 'run2', factor_id: 'f', read_only: true })
  expect(tabIds()).toEqual(['f'])
  // Both runs name factor "f", so one tab is left, and its `run_id` is that of the run opened
  // last.
  expect(tabs.active.value).toEqual({ kind: 'factor', id: 'f', view_tab: 'analyses', run_id: 'run2', preview: false })
})

/**
 * Holds an api answer back, for `settle` to pass or to stop short of.
 */
const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

test('a tab opens on the press, and what its look-up finds leaves a user who has moved on alone', async () => {
  const { openWorkspaceFile, openLookedUp, tabs, tabIds, api, layout } = await startWorkbench({ a: 'a', b: 'b' })
  const front = () => tabs.active.value
  // The fixture's own look-up is kept, so that the delayed one still gives real answers.
  const lookUp = api.fileEntry.getMockImplementation()!
  api.fileEntry.mockImplementation((path) => later(3000).then(() => lookUp(path)))
  void openWorkspaceFile('a', false)
  void openWorkspaceFile('a')
  expect(front()).toMatchObject({ id: 'a', opening: true })
  // "b" is pressed while "a" is still looked up, so the answer for "a" must not bring its tab
  // forward again.
  void openWorkspaceFile('b')
  await settle(3000)
  expect({ front: front()?.id, opening: layout.tabs.map(({ opening }) => opening) }).toEqual({
    front: 'b',
    opening: [false, false],
  })
  // Three presses make two look-ups, because the second press on "a" joins the one under way.
  expect(api.fileEntry).toHaveBeenCalledTimes(2)

  const run = { kind: 'factor_analysis', id: 'run', factor_id: 'f' } as const
  // The tab is opened with kind and id alone. The factor comes with the answer, so the run cannot
  // fold into the tab of "f" before that.
  const openRun = () => openLookedUp({ kind: run.kind, id: run.id }, () => later(3000).then(() => run))
  tabs.openResource({ kind: 'factor', id: 'f' })
  void openRun()
  expect(front()).toMatchObject({ id: 'run', opening: true })
  // The user leaves the waiting tab. The run still has to join "f", the third tab, but "a" stays
  // in front.
  tabs.activateTab('personal:file:a')
  await settle(3000)
  expect({ tabIds: tabIds(), front: front()?.id, run: layout.tabs[2].run_id }).toEqual({
    tabIds: ['a', 'b', 'f'],
    front: 'a',
    run: 'run',
  })
  // This time the user stays, so the front moves from the waiting tab to the factor's, on the run
  // that was found.
  void openRun()
  await settle(3000)
  expect(front()).toMatchObject({ id: 'f', run_id: 'run', view_tab: 'analyses' })
})

// The look-up takes 3000 ms, so the panel comes back before the answer in one case and after it in
// the other.
test.each([1000, 5000])(
  'a link whose panel closes while it is looked up is open in the next one, after %i ms',
  async (ms) => {
    const { openLookedUp, tabs, unmount, remount } = await startWorkbench({})
    const lookUp = (id: string) => () => later(3000).then(() => ({ kind: 'factor', id, title: id }) as const)
    tabs.openResource({ kind: 'factor', id: 'f' })
    // The ids that are asked for differ from those found, so each tab changes its key when it
    // settles, one of them while in front.
    for (const id of ['front', 'behind']) void openLookedUp({ kind: 'factor', id: `tuning of ${id}` }, lookUp(id))
    tabs.activateTab('personal:factor:tuning of front')
    unmount()
    await settle(ms)
    const next = remount()
    // Even if the answer came while no panel was there, the tab returns as still opening and
    // settles afterwards.
    expect(next.tabs.active.value).toMatchObject({ id: 'tuning of front', opening: true })
    await settle(3000)
    expect({ tabs: next.layout.tabs.map(({ id }) => id), front: next.tabs.active.value }).toMatchObject({
      tabs: ['f', 'front', 'behind'],
      front: { id: 'front', title: 'front', opening: false },
    })
  },
)

test('the tab of a missing or unfinished file closes again', async () => {
  const { open, tabs, tree, api, marks, status } = await startWorkbench({ a: 'a', b: 'b', half: '' })
  marks.set('half', { incomplete: true })
  for (const path of ['a', 'b']) await open(path)
  // "b" was opened last, so going back to "a" shows that the former front tab returns, not just
  // the last in the row.
  tabs.activateTab('personal:file:a')
  for (const path of ['half', 'gone']) {
    // This rejection stays in force for later calls, so it is set only when "gone" has its turn;
    // "half" needs the normal look-up.
    if (path === 'gone') api.fileEntry.mockRejectedValue(Object.assign(new Error(), { status: 404 }))
    await open(path)
    expect({ front: tabs.active.value?.id, tone: status.current.value?.tone }).toEqual({ front: 'a', tone: 'error' })
    // Clears the line, so that an error seen in the next pass is that pass's own.
    status.show('')
  }
  expect(tree.selected()).toEqual([])

  // The user closes the tab before its look-up fails, and the failure is then no longer worth a
  // message.
  void open('gone')
  tabs.remove('personal:file:gone')
  await settle()
  expect(status.current.value).toBeNull()
})

test('a look-up and a read that hang are begun anew by a later press', async () => {
  const { openWorkspaceFile, tabs, files, api } = await startWorkbench({ a: 'text' })
  // The first look-up and the first read never end. Later calls get the fixture's answers, so the
  // test passes only if both are begun again.
  api.fileEntry.mockReturnValueOnce(new Promise(() => {}))
  api.file.mockReturnValueOnce(new Promise(() => {}))
  void openWorkspaceFile('a')
  // A press right after the first would join its look-up; after 15 seconds it starts a new one.
  await settle(15_000)
  void openWorkspaceFile('a')
  await settle()
  expect(tabs.active.value).toMatchObject({ id: 'a', opening: false })
  expect(files.get('a')).toMatchObject({ draft: 'text', loading: false })
})

test('a look-up that was thought to hang may still end first', async () => {
  const { openWorkspaceFile, tabs, api } = await startWorkbench({ a: 'text' })
  const lookUp = api.fileEntry.getMockImplementation()!
  // The first look-up answers at 20 seconds. The second begins at 15 and fails at 45, long after
  // the tab has settled, and that failure must not undo anything.
  api.fileEntry.mockImplementationOnce((path) => later(20_000).then(() => lookUp(path)))
  api.fileEntry.mockImplementationOnce(() => later(30_000).then(() => Promise.reject(new Error('timeout'))))
  void openWorkspaceFile('a')
  await settle(15_000)
  void openWorkspaceFile('a')
  await settle(5000)
  expect(tabs.active.value).toMatchObject({ id: 'a', opening: false })
  await settle(30_000)
  expect(tabs.active.value).toMatchObject({ id: 'a', opening: false })
})

test('tool previews wait to be listed and count towards the limit of 50', async () => {
  const { tabs, toolPreviews, props, status, tabIds } = await startWorkbench({})
  const preview = {
    id: 'r:1',
    path: '/opt/yune/skills/a/SKILL.md',
    content: 'x',
    status: 'completed',
    truncated: false,
  } as const
  // The preview is asked for before the props list it, and is shown once they do.
  toolPreviews.openToolPreview(preview)
  props.toolPreviews = [preview]
  await settle()
  expect(toolPreviews.shown.value).toEqual(preview)

  // The tool preview takes one of the 50 places, so 49 factors fit and the last one gets the
  // message.
  for (let id = 1; id <= 50; id++) tabs.openResource({ kind: 'factor', id: String(id) })
  expect({ tabIdCount: tabIds().length, text: status.current.value?.text }).toEqual({
    tabIdCount: 49,
    text: '工作台最多打开 50 个标签，请先关闭部分标签',
  })
  // Factor "1" is already open, so the limit does not stop it, and it takes the front from the
  // preview.
  tabs.openResource({ kind: 'factor', id: '1' })
  expect({ id: tabs.active.value?.id, shown: toolPreviews.shown.value }).toEqual({ id: '1', shown: undefined })
})

test('closing several tabs stops at the first that the user keeps', async () => {
  const { open, saves, closeTabs, layout, unsaved, tabIds, disk, guardLeave, unmount } = await startWorkbench({
    a: '',
    b: '',
    c: '',
  })
  for (const path of disk.keys()) await open(path)
  saves.editFileDraft('b', 'typed')
  // The tabs close in order: "a" is unedited and goes, "b" asks, and the cancel ends the whole
  // round, so the unedited "c" stays too.
  void closeTabs(layout.tabs)
  await settle()
  void unsaved.choose('cancel')
  await settle()
  expect(tabIds()).toEqual(['b', 'c'])

  // A panel that goes while its question is open has to answer the guard with false; otherwise
  // this promise would wait for ever.
  const leaving = guardLeave()
  await settle()
  unmount()
  expect(await leaving).toBe(false)
})

test('a save that hangs keeps neither the question nor the answer from the user', async () => {
  const { open, saves, api, closeTabs, layout, unsaved, tabIds } = await startWorkbench({ hangs: '' })
  await open('hangs')
  api.saveFile.mockReturnValue(new Promise(() => {}))
  saves.editFileDraft('hangs', 'typed')
  // An edit is saved by itself within this time, so the hanging save is under way before the next
  // one is typed.
  await settle(1500)
  saves.editFileDraft('hangs', 'typed on')
  void closeTabs(layout.tabs)
  // The save in the background does not count as the user's own: the question can be answered, and
  // shows saving only after "save" is chosen.
  expect(unsaved.question.value?.isSaving).toBe(false)
  void unsaved.choose('save')
  await settle(5000)
  expect({ isSaving: unsaved.question.value?.isSaving, tabIds: tabIds() }).toEqual({
    isSaving: true,
    tabIds: ['hangs'],
  })
  // The cancel works at once, with no wait in between, though the save has not ended.
  void unsaved.choose('cancel')
  expect(unsaved.question.value).toBeUndefined()
  await settle()
  void closeTabs(layout.tabs)
  void unsaved.choose('discard')
  await settle()
  expect(tabIds()).toEqual([])
})

// `told` counts the notices. `onDisk` is what the disk held before "newer" was written to it; the
// rest is what opening the file again shows. A draft "typed" with the conflict "newer" means that
// the text was kept and meets a disk that has changed.
test.each([
  { left: 'tab', save: 'succeeds', told: 0, expected: { onDisk: 'typed', draft: 'newer' } },
  { left: 'tab', save: 'fails', told: 1, expected: { onDisk: 'typed', draft: 'newer' } },
  { left: 'tab', save: 'is refused', told: 1, expected: { onDisk: 'theirs', draft: 'typed', conflict: 'newer' } },
  { left: 'panel', save: 'succeeds', told: 0, expected: { onDisk: 'typed', draft: 'newer' } },
  { left: 'panel', save: 'fails', told: 1, expected: { onDisk: 'base', draft: 'typed', conflict: 'newer' } },
  { left: 'panel', save: 'is refused', told: 1, expected: { onDisk: 'theirs', draft: 'typed', conflict: 'newer' } },
  { left: 'panel', save: 'had succeeded before', told: 0, expected: { onDisk: 'typed', draft: 'newer' } },
])('a $left closes without a question during a save, which $save', async ({ left, save, told, expected }) => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  // Text that is kept outlives the panel, so each case gets a user of its own.
  const userId = `${left}: ${save}`
  const { open, saves, api, disk, guardLeave, closeTabs, layout, tabIds, unmount, remount } = await startWorkbench(
    { a: 'base' },
    { userId },
  )
  await open('a')
  const write = api.saveFile.getMockImplementation()!
  const attempt: typeof write = async (request) => {
    // The outcome is decided after 3 seconds, when the tab or panel has gone. "Refused" puts
    // another text on the disk just before the write, and "succeeded before" puts the same text
    // there.
    await later(3000)
    if (save === 'fails') throw new TypeError()
    if (save === 'is refused') disk.set('a', 'theirs')
    if (save === 'had succeeded before') disk.set('a', 'typed')
    return write(request)
  }
  // Two saves take this path; further ones go to the plain fixture. That is how the closed tab's
  // text still reaches the disk after two failures, as the panel is there to try again.
  api.saveFile.mockImplementationOnce(attempt).mockImplementationOnce(attempt)
  saves.editFileDraft('a', 'typed')
  await settle(1500)
  if (left === 'tab') {
    await closeTabs(layout.tabs)
    expect(tabIds()).toEqual([])
  } else {
    expect(await guardLeave()).toBe(true)
    unmount()
  }
  await settle(30_000)
  if (left === 'tab') unmount()

  // Read before "newer" replaces it, a change made elsewhere while nobody has the file open.
  const onDisk = disk.get('a')
  disk.set('a', 'newer')
  const { openWorkspaceFile, files } = remount()
  void openWorkspaceFile('a')
  await settle()
  const { draft, conflict } = files.get('a')!
  expect({ onDisk, draft, conflict: conflict?.content }).toEqual(expected)
  expect(notices.mock.calls).toEqual(Array(told).fill(['a：保存未确认，草稿已保留，重新打开即可继续。']))
})

test('a save that fails while the user answers about another text is asked about, too', async () => {
  const { open, saves, api, guardLeave, unsaved } = await startWorkbench({ a: '', b: '' })
  await open('a')
  await open('b')
  api.saveFile.mockImplementationOnce(() => later(3000).then(() => Promise.reject(new TypeError())))
  saves.editFileDraft('a', 'typed')
  await settle(1500)
  saves.editFileDraft('b', 'typed')
  const mayLeave = guardLeave()
  // "a" is in the middle of its save, so the first question is about "b". The save of "a" fails
  // during this wait and brings up a second question.
  await settle(3000)
  expect(unsaved.question.value?.title).toBe('b')
  void unsaved.choose('save')
  await settle()
  expect(unsaved.question.value?.title).toBe('a')
  // The rejection was for one call, so this save succeeds and the user may leave.
  void unsaved.choose('save')
  expect(await mayLeave).toBe(true)
})

test('whoever saves during a run leaves at once, and finds the texts kept and saved after it', async () => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  const { open, saves, api, disk, guardLeave, unsaved, unmount, remount, props } = await startWorkbench({
    a: '',
    b: '',
  })
  for (const path of ['a', 'b']) {
    await open(path)
    saves.editFileDraft(path, `typed in ${path}`)
  }
  // During a run nothing is written. Choosing "save" still moves on to the next question and then
  // lets the user go, and a notice for each file says that its draft is kept.
  props.executing = true
  const mayLeave = guardLeave()
  for (const title of ['a', 'b']) {
    expect(unsaved.question.value?.title).toBe(title)
    void unsaved.choose('save')
    await settle()
  }
  expect(await mayLeave).toBe(true)
  unmount()
  await settle()
  expect(api.saveFile).not.toHaveBeenCalled()
  expect(notices.mock.calls.flat()).toEqual(
    ['a', 'b'].map((path) => `${path}：保存未确认，草稿已保留，重新打开即可继续。`),
  )

  // The panel is back but the run goes on, so 5 seconds pass without a write.
  remount()
  await settle(5000)
  expect(disk.get('a')).toBe('')
  // The end of the run releases both texts, though nobody has opened or typed anything since.
  props.executing = false
  await settle(5000)
  expect([...disk.values()]).toEqual(['typed in a', 'typed in b'])
})

test.each([
  { save: 'fails', ms: 0 },
  { save: 'hangs', ms: 2000 },
])('nobody is kept from trading by a save that $save, and the text is there later', async ({ save, ms }) => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  const { open, saves, api, guardLeave, unsaved, unmount, remount } = await startWorkbench({ a: '' })
  await open('a')
  const attempt = () =>
    (save === 'fails' ? Promise.resolve() : later(60_000)).then(() => Promise.reject(new TypeError()))
  api.saveFile.mockImplementationOnce(attempt)
  saves.editFileDraft('a', 'typed')
  // A spy instead of an await, because the test has to know whether the guard has answered by now.
  // An await would pass however late the answer came.
  const mayLeave = vi.fn()
  void guardLeave(true).then(mayLeave)
  void unsaved.choose('save')
  await settle(ms)
  expect(mayLeave).toHaveBeenCalledExactlyOnceWith(true)
  unmount()
  // Lets the hanging save fail as well, so both cases end with exactly one notice and the same
  // kept draft.
  await settle(60_000)
  expect(notices.mock.calls).toEqual([['a：保存未确认，草稿已保留，重新打开即可继续。']])
  const { files } = remount()
  await settle()
  expect(files.get('a')?.draft).toBe('typed')
})

test.each([
  { answer: 'is still awaited', front: 'a' },
  { answer: 'was cancelled meanwhile', front: 'b' },
])('a tab whose save fails comes to the front if the answer $answer', async ({ answer, front }) => {
  const { open, saves, disk, api, guardLeave, unsaved, tabs } = await startWorkbench({ a: 'base', b: '' })
  for (const path of ['a', 'b']) await open(path)
  saves.editFileDraft('a', 'typed')
  // The disk changes under the edit, so the save that is chosen below is refused after 3 seconds.
  disk.set('a', 'theirs')
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementation((request) => later(3000).then(() => write(request)))
  const mayLeave = guardLeave()
  void unsaved.choose('save')
  // The cancel comes while the save runs. The guard answers false in both cases, but here the
  // failure must not pull the user away from "b", which was opened last.
  if (front === 'b') void unsaved.choose('cancel')
  await settle(3000)
  expect({ mayLeave: await mayLeave, answer, front: tabs.active.value?.id }).toEqual({ mayLeave: false, answer, front })
})

test('a file that is renamed while it is saved is not reported as left', async () => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  const { open, saves, api, closeTabs, layout, operations } = await startWorkbench({ old: 'base' })
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementation((request) => later(3000).then(() => write(request)))
  await open('old')
  saves.editFileDraft('old', 'typed')
  await settle(1500)
  // "old" is first left with its save still running. Once opened again it no longer counts as
  // left, even though its name goes away below.
  await closeTabs(layout.tabs)
  await settle(3000)

  await open('old')
  // The rename takes 2 seconds, and the edit of "old" falls within them.
  api.operate.mockImplementation(({ request_id }) => later(2000).then(() => ({ request_id, status: 'completed' })))
  operations.beginFileOperation('rename', ['old'])
  operations.setName('new')
  void operations.runFileOperation()
  saves.editFileDraft('old', 'typed on')
  await settle(5000)
  expect(notices).not.toHaveBeenCalled()
})

// Both saves are still out 4 seconds after the panel returns, so the file is loading. At 10
// seconds the first has ended, while the second has been given up on and the kept text is shown.
test.each([
  { save: 'takes long', ms: 5000 },
  { save: 'hangs', ms: 40_000 },
])('a file that is opened again waits for its save, but not for ever: it $save', async ({ save, ms }) => {
  const { open, saves, api, disk, unmount, remount } = await startWorkbench({ a: 'base' }, { userId: save })
  await open('a')
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementationOnce((request) => later(ms).then(() => write(request)))
  saves.editFileDraft('a', 'typed')
  await settle(1500)
  unmount()
  const { files, saves: laterSaves } = remount()
  await settle(4000)
  expect(files.get('a')).toMatchObject({ draft: '', loading: true })
  await settle(6000)
  expect(files.get('a')).toMatchObject({ draft: 'typed', loading: false, conflict: undefined })
  laterSaves.editFileDraft('a', 'typed on')
  // Long enough for the 40-second save to end too. Its late result may neither replace "typed on"
  // nor show up as a conflict.
  await settle(40_000)
  expect({ onDisk: disk.get('a'), shown: files.get('a') }).toMatchObject({
    onDisk: 'typed on',
    shown: { draft: 'typed on', conflict: undefined },
  })
})

// Each row says where the save of "wrong" stands when the user discards, and which text must be
// left on the disk.
test.each([
  ['on its way', 'base'],
  ['done', 'base'],
  ['done without a response', 'base'],
  ['followed by a save elsewhere', 'theirs'],
])('discarded text leaves the disk when its save is %s, although the panel closes', async (save, expected) => {
  const { open, saves, api, disk, guardLeave, unsaved, unmount, remount } = await startWorkbench({ a: 'base' })
  await open('a')
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementationOnce(async (request) => {
    await later(3000)
    // The write comes first in all the rows, so "wrong" does reach the disk. One row then reports
    // a failure all the same.
    const saved = await write(request)
    if (save === 'followed by a save elsewhere') disk.set('a', 'theirs')
    return save === 'done without a response' ? Promise.reject(new TypeError()) : saved
  })
  saves.editFileDraft('a', 'wrong')
  await settle(1500)
  // A running save alone raises no question; this newer, unsaved text does.
  saves.editFileDraft('a', 'wrong again')
  const mayLeave = guardLeave()
  // The "done" rows answer after the save has ended, the other two while it is on its way.
  if (save.startsWith('done')) await settle(3000)
  void unsaved.choose('discard')
  expect(await mayLeave).toBe(true)
  unmount()

  const { openWorkspaceFile, files } = remount()
  void openWorkspaceFile('a')
  // Covers the rest of the save and the write that puts "base" back. Where somebody else has
  // written since, their text stays.
  await settle(6000)
  expect({ onDisk: disk.get('a'), shown: files.get('a')?.draft }).toEqual({ onDisk: expected, shown: expected })
})

test.each([
  { save: 'ends after the answer', onDisk: 'first', told: 0 },
  { save: 'ends before the answer', onDisk: 'first', told: 0 },
  { save: 'fails after the answer', onDisk: 'base', told: 1 },
  { save: 'fails before the answer', onDisk: 'base', told: 1 },
])('a discard keeps what its tab was closed with, whose save $save', async ({ save, onDisk, told }) => {
  const notices = vi.spyOn(toast, 'error').mockReturnValue()
  const { open, saves, api, disk, files, closeTabs, layout, unsaved, tabIds } = await startWorkbench({ a: 'base' })
  await open('a')
  const write = api.saveFile.getMockImplementation()!
  // This holds for each save, not just the first, so in the failing rows the disk never leaves
  // "base".
  api.saveFile.mockImplementation(async (request) => {
    await later(3000)
    return save.startsWith('fails') ? Promise.reject(new TypeError()) : write(request)
  })
  saves.editFileDraft('a', 'first')
  await settle(1500)
  // The tab closes without a question and "first" counts as handed in. What is typed after opening
  // it again is all that the discard may take away.
  await closeTabs(layout.tabs)
  await open('a')
  saves.editFileDraft('a', 'first, second')
  void closeTabs(layout.tabs)
  // Places the end of the first save before the answer; without this wait it falls after it.
  if (save.endsWith('before the answer')) await settle(3000)
  void unsaved.choose('discard')
  await settle(5000)
  expect({ tabIds: tabIds(), onDisk: disk.get('a'), draft: files.get('a')?.draft }).toEqual({
    tabIds: [],
    onDisk,
    draft: 'first',
  })
  expect(notices).toHaveBeenCalledTimes(told)
})

test('a discard leaves alone what somebody else writes while the question is open', async () => {
  const { open, saves, api, disk, guardLeave, unsaved, invalidateWorkspace } = await startWorkbench({ a: 'base' })
  await open('a')
  api.saveFile.mockRejectedValueOnce(new TypeError())
  saves.editFileDraft('a', 'typed')
  await settle(1500)
  // Undone, but the save may have reached the disk.
  saves.editFileDraft('a', 'base')
  void guardLeave()
  // Discarding would otherwise put "base" back, since the failed save may have written. A text
  // from elsewhere has arrived by then and must not be overwritten.
  disk.set('a', 'theirs')
  invalidateWorkspace(['a'])
  await settle()
  void unsaved.choose('discard')
  await settle()
  expect(disk.get('a')).toBe('theirs')
})

test("the agent's files share one preview tab, and an unchanged update does nothing again", async () => {
  const { props, tabs, tabIds, open, api, closeTabs, layout } = await startWorkbench(
    { a: '', b: '', c: '', mine: '' },
    RUNNING,
  )
  // Both files come from the agent, so "b" takes over the preview tab of "a".
  const written = ['a', 'b'].map((path) => update(fileTab(path), 'written'))
  props.updates = written
  await settle()
  await open('mine')
  api.file.mockClear()
  // These are new objects with equal fields, so a comparison by identity would take them for
  // changes. The cleared mock shows that no file is read again.
  props.updates = written.map((entry) => ({ ...entry }))
  await settle()
  expect({ tabIds: tabIds(), id: tabs.active.value?.id, size: tabs.unread.size, calls: api.file.mock.calls }).toEqual({
    tabIds: ['b', 'mine'],
    id: 'mine',
    size: 0,
    calls: [],
  })

  // A new etag makes this a real change. The tab is marked unread but does not come to the front.
  props.updates = [update(fileTab('b'), 'written', { etag: 'new' })]
  await settle()
  expect({ active: tabs.active.value?.id, unread: [...tabs.unread] }).toEqual({
    active: 'mine',
    unread: ['personal:file:b'],
  })

  // The user closes "b", and run "r1" cannot bring it back with a further change. An update from
  // run "r2" can.
  await closeTabs(layout.tabs.slice(0, 1))
  props.updates = [update(fileTab('b'), 'written', { etag: 'newer' })]
  await settle()
  expect(tabIds()).toEqual(['mine'])
  Object.assign(props, { activeRunId: 'r2', updates: [update(fileTab('b'), 'written', { source_run_id: 'r2' })] })
  await settle()
  expect(tabIds()).toEqual(['mine', 'b'])
})

test('a saved factor takes the place of its draft, unless the user closed the draft', async () => {
  const { props, tabs, tabIds, closeTabs, layout } = await startWorkbench({}, RUNNING)
  const draft = (id: string) => update({ kind: 'factor_draft', id }, 'proposed')
  const saved = (id: string, draft_id: string) => update({ kind: 'factor', id, draft_id }, 'saved')
  props.updates = [draft('d1')]
  await settle()
  // A second tab makes the place visible: the saved factor has to take over both the draft's first
  // position and its place in front.
  tabs.openResource({ kind: 'factor', id: 'other' })
  tabs.activateTab('personal:factor_draft:d1')
  props.updates = [draft('d1'), saved('f1', 'd1')]
  await settle()
  expect({ tabIds: tabIds(), id: tabs.active.value?.id }).toEqual({ tabIds: ['f1', 'other'], id: 'f1' })

  props.updates = [draft('d2')]
  await settle()
  // The third tab is the draft "d2". As the user has closed it, the factor saved from it does not
  // open either.
  await closeTabs(layout.tabs.slice(2))
  props.updates = [saved('f2', 'd2')]
  await settle()
  expect(tabIds()).toEqual(['f1', 'other'])
})

// Without a phase the run ends and says nothing more about its proposal. The disk then decides: a
// file that is there is shown and unlocked, while without one the proposal stays, locked and with
// an error.
test.each([
  ['written', { a: 'on disk' }, { draft: 'on disk', locked: false, error: undefined }],
  ['failed', { a: 'on disk' }, { draft: 'on disk', locked: false, error: '文件生成失败' }],
  ['failed', {}, { draft: 'proposal', locked: true, error: '文件生成失败' }],
  [undefined, { a: 'on disk' }, { draft: 'on disk', locked: false, error: undefined }],
  [undefined, {}, { draft: 'proposal', locked: true, error: expect.any(String) }],
] as const)('a proposal that ends as %s over %o', async (phase, texts, expected) => {
  const updates = [update(fileTab('a'), 'proposed', { content: 'proposal' })]
  const { props, files, saves, invalidateWorkspace } = await startWorkbench(texts, { ...RUNNING, updates })
  // While the run goes on, a reload must not replace the proposal with the text on disk.
  invalidateWorkspace(['a'])
  await settle()
  expect(files.get('a')).toMatchObject({ draft: 'proposal', unconfirmed: true })

  Object.assign(props, {
    executing: false,
    activeRunId: undefined,
    updates: phase ? [update(fileTab('a'), phase)] : updates,
  })
  await settle()
  const { draft, error } = files.get('a')!
  expect({ draft, error, locked: saves.isLocked('a') }).toEqual(expected)
})

test('a proposal is confirmed while its tab is closed, and settled when a waiting run is cancelled', async () => {
  const proposed = (path: string) => update(fileTab(path), 'proposed', { content: 'proposal' })
  // An active run that is not executing is one that waits, so its proposals are still open.
  const { props, open, closeTabs, layout, saves, files } = await startWorkbench(
    { a: 'written', b: 'unchanged' },
    { activeRunId: 'r1', executing: false, updates: [proposed('a')] },
  )
  await closeTabs(layout.tabs)
  // The news that "a" was written comes while no tab shows it, and must still have unlocked it
  // when it is opened again.
  props.updates = [update(fileTab('a'), 'written'), proposed('b')]
  await settle()
  const { draft } = await open('a')
  expect({ draft, isLockedA: saves.isLocked('a'), isLockedB: saves.isLocked('b') }).toEqual({
    draft: 'written',
    isLockedA: false,
    isLockedB: true,
  })

  // `executing` was false all along, so the missing run id is the one sign that the run is over.
  // "b" then returns to its text on disk.
  props.activeRunId = undefined
  await settle()
  expect({ draft: files.get('b')?.draft, isLocked: saves.isLocked('b') }).toEqual({
    draft: 'unchanged',
    isLocked: false,
  })
})

test('a draft that is generated again loses its earlier failure', async () => {
  const draft: Resource = { kind: 'factor_draft', id: 'd1' }
  const updates = [update(draft, 'failed', { error: 'bad code' })]
  const { props, tabs } = await startWorkbench({}, { ...RUNNING, updates })
  expect(tabs.active.value?.error).toBe('bad code')
  // This update carries no error. The new phase has to clear the old one, not keep it because no
  // value was given.
  props.updates = [update(draft, 'proposed')]
  await settle()
  expect(tabs.active.value?.error).toBeUndefined()
})
