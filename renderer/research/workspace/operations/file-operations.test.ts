/*
 * Drives a whole workbench against a mocked service and checks what file operations and downloads
 * send, show and leave behind. An operation is begun, run and, after an error or conflict, run
 * again or resolved; the mocks record the requests and play the service's answers in order. Time
 * moves on through settle, so the delays in the mocks decide which of two overlapping events comes
 * first. Unmounting and remounting stands for closing a panel or changing the conversation, which
 * running work has to survive.
 */
import { expect, test, vi } from 'vitest'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import type { WorkspaceOperation, WorkspaceOperationResult } from '@/renderer/research/foundation/records/workspace'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { toast } from '@/renderer/ui/overlays/toast'
import { settle, startWorkbench } from '../testing/workbench-fixture'
import { freeTargetPath } from './operation-requests'

/**
 * AGENTS.md is protected and the directory under Skills is read-only, which the refused moves
 * further down rely on. Nothing may be assumed writable just because it is listed here.
 */
const FILES = { 'dir/a.py': 'a', 'b.py': 'b', 'AGENTS.md': '', 'Skills/YuneSkills/x.md': '' }

/**
 * Each request takes the next result, and once they run out it simply completes. A test therefore
 * lists only the answers up to the last unusual one.
 */
async function start(...results: Partial<WorkspaceOperationResult>[]) {
  const workbench = await startWorkbench(FILES)
  const sent: WorkspaceOperation[] = []
  workbench.api.operate.mockImplementation(async (request) => {
    // A copy, so that a later change to the request object can't alter what was recorded.
    sent.push({ ...request })
    // The result is spread last and may replace even the request id, which one of the tests below
    // needs.
    return { request_id: request.request_id, status: 'completed', ...results.shift() }
  })
  return { ...workbench, sent }
}

test('a delete is sent once per outermost path, and keeps its id and token through every retry', async () => {
  const { operations, sent, open, tabIds } = await start(
    { status: 'requires_confirmation', confirmation_token: 't' },
    { status: 'deleting' },
  )
  await open('dir/a.py')
  // dir/a.py lies inside dir, so only dir is to be sent.
  operations.beginFileOperation('delete', ['dir/a.py', 'dir'])
  // The second call comes while the first is busy and must not send anything of its own.
  await Promise.all([operations.runFileOperation(), operations.runFileOperation()])
  // The answer "deleting" is not yet an end: the operation stays for a retry, and so does the tab
  // of the file.
  expect({ error: operations.current.value?.error, tabIds: tabIds() }).toEqual({
    error: '操作尚未完成，点击重试将沿用原请求编号。',
    tabIds: ['dir/a.py'],
  })

  await operations.runFileOperation()
  // The first request had no token yet. Apart from that, the two later ones must equal it, the
  // request id included, so that the service can tell a repetition from a new deletion.
  const confirmed = { ...sent[0], path: 'dir', confirmation_token: 't' }
  expect({ repeated: sent.slice(1), operation: operations.current.value, tabIds: tabIds() }).toEqual({
    repeated: [confirmed, confirmed],
    operation: null,
    tabIds: [],
  })
})

// In the failing case the first path completes and the second fails, hence index 1. The folder has
// changed by then and must be read again there too.
test.each([
  { outcome: 'succeeds', results: [], text: '文件操作已完成。', left: null },
  {
    outcome: 'fails',
    results: [{}, { status: 'failed' }],
    text: undefined,
    left: { index: 1, error: '文件操作失败。' },
  },
])(
  'a deletion that $outcome goes on without its dialog, and reads the folder again once',
  async ({ results, text, left }) => {
    const { operations, api, status, tree } = await start(...results)
    tree.toggleDirectory('dir')
    await settle()
    // Forgets the read caused by expanding the folder, so that only reads after the deletion are
    // counted.
    api.tree.mockClear()
    operations.beginFileOperation('delete', ['dir/a.py', 'dir/b.py', 'dir/c.py'])
    const deleted = operations.runFileOperation()
    // Closing hides the dialog while the run stays busy; from here on the status line is what
    // reports it.
    operations.closeDeletion()
    expect({ shown: operations.deletion.value, busy: operations.current.value?.busy }).toEqual({
      shown: null,
      busy: true,
    })
    expect(status.current.value?.text).toBe('正在删除…')
    // The user goes on working meanwhile. Neither the end of the deletion nor its failure may
    // touch this clipboard.
    tree.selectOnly('b.py')
    operations.setWorkspaceClipboard(true)
    await deleted
    expect(operations.clipboard.value).toEqual({ paths: ['b.py'], cut: true })
    // Three paths in one folder lead to one read, not to one for each path.
    expect(api.tree.mock.calls.map(([path]) => path)).toEqual(['dir'])
    expect({ text: status.current.value?.text, left: operations.current.value }).toMatchObject({ text, left })
  },
)

test('a deletion leaves what was written since it was confirmed, also in a retry, and names it', async () => {
  const { operations, api, disk, open, saves, files, status } = await startWorkbench({
    'a.py': 'a',
    'b.py': 'b',
    'c.py': 'c',
    'd.py': 'd',
    'e.py': 'e',
  })
  await open('d.py')
  await open('e.py')
  // This write is under way when the deletion is confirmed. The revisions have to be noted after
  // it has ended, or d.py would count as changed since and be kept.
  saves.editFileDraft('d.py', 'saved first')
  void saves.saveFileDocument('d.py')
  let requests = 0
  api.operate.mockImplementation(async ({ request_id, path }) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    requests += 1
    if (requests === 2) return { request_id, status: 'failed' }
    // Once a file is gone from the disk, the service answers SOURCE_NOT_FOUND, which has to count
    // as deleted.
    return disk.delete(path)
      ? { request_id, status: 'completed' }
      : { request_id, status: 'failed', code: 'SOURCE_NOT_FOUND' }
  })
  operations.beginFileOperation('delete', [...disk.keys()])
  void operations.runFileOperation()
  operations.closeDeletion()
  // The first request takes 1000 ms, so at 500 ms b.py changes after its revision was noted and
  // before its turn. A revision read ahead at the start is too old by then, as it counts for 500
  // ms only.
  await settle(500)
  disk.set('b.py', 'anew')
  await settle(3000)
  expect(operations.current.value).toMatchObject({ index: 1, error: '文件操作失败。', busy: false })

  // A missing file has an empty revision, which does not count as a change, so the retry still
  // goes through c.py.
  disk.delete('c.py')
  // Typing protects e.py, although it was part of what the user had confirmed. b.py stays because
  // of the change noticed in the first run.
  saves.editFileDraft('e.py', 'typed')
  void operations.runFileOperation()
  await settle(5000)
  expect({ onDisk: [...disk], draft: files.get('e.py')?.draft, text: status.current.value?.text }).toEqual({
    onDisk: [
      ['b.py', 'anew'],
      ['e.py', 'typed'],
    ],
    draft: 'typed',
    text: 'b.py、e.py：确认删除后又有改动，已保留。',
  })
})

// Each request shifts one status, and the revision rises when an even number is left. With 4 left
// it goes from 0 to 1, with 2 left from 1 to 2.
test('a directory stays if something has appeared in it, but not if its own deletion has changed it', async () => {
  const { operations, api, status } = await startWorkbench(FILES)
  let revision = 0
  // A directory is no file to this endpoint. That answer is what makes the revision be asked for
  // at the tree endpoint.
  api.fileRevisions.mockImplementation(async (paths) => ({
    revisions: paths.map((path) => ({ path, status: 'not_file' })),
  }))
  api.treeRevisions.mockImplementation(async (paths) => ({
    revisions: paths.map((path) => ({ path, status: 'directory', revision: `${revision}` })),
  }))
  const statuses = ['requires_confirmation', 'requires_confirmation', 'deleting', 'completed']
  api.operate.mockImplementation(async ({ request_id }) => {
    revision += statuses.length % 2 === 0 ? 1 : 0
    return { request_id, status: statuses.shift()!, confirmation_token: 't' }
  })
  // Revision 0 is noted, and the first request raises it to 1. The check before the confirming
  // request sees the difference, so that request is not sent and three statuses are left.
  operations.beginFileOperation('delete', ['dir'])
  await operations.runFileOperation()
  expect({ text: status.current.value?.text, left: statuses.length }).toEqual({
    text: 'dir：确认删除后又有改动，已保留。',
    left: 3,
  })

  // A new operation notes revision 1. Its first request leaves it so, the confirming one raises it
  // to 2 and gets "deleting".
  operations.beginFileOperation('delete', ['dir'])
  await operations.runFileOperation()
  expect(operations.current.value?.error).toBe('操作尚未完成，点击重试将沿用原请求编号。')
  // Revision 2 differs from the noted 1, but the deletion itself has caused this. The noted
  // revision is dropped once the service has begun, so the retry goes through.
  await operations.runFileOperation()
  expect({ text: status.current.value?.text, left: statuses }).toEqual({ text: '文件操作已完成。', left: [] })
})

test('text that is typed while its file is being deleted stays open', async () => {
  const { operations, api, open, saves, files, tabIds } = await start()
  await open('b.py')
  api.operate.mockImplementation(async ({ request_id }) => {
    // Typed after the last check before the request, so the deletion can't be held back any more.
    // What can be kept is the tab with its draft.
    saves.editFileDraft('b.py', 'typed')
    return { request_id, status: 'completed' }
  })
  operations.beginFileOperation('delete', ['b.py'])
  await operations.runFileOperation()
  expect({ tabIds: tabIds(), draft: files.get('b.py')?.draft }).toEqual({ tabIds: ['b.py'], draft: 'typed' })
})

test('a deletion whose confirmation has expired asks for another one', async () => {
  const { operations, sent } = await start(
    { status: 'requires_confirmation', confirmation_token: 'old' },
    { status: 'failed', code: 'INVALID_CONFIRMATION' },
    { status: 'requires_confirmation', confirmation_token: 'new' },
  )
  operations.beginFileOperation('delete', ['dir'])
  await operations.runFileOperation()
  expect(operations.current.value?.error).toBe('删除确认已失效，请重新确认')
  await operations.runFileOperation()
  // The refused token is dropped: the retry starts without one, receives "new" and confirms with
  // that. Keeping "old" would fail again at each retry.
  expect(sent.map(({ confirmation_token }) => confirmation_token)).toEqual([undefined, 'old', undefined, 'new'])
  expect(operations.current.value).toBeNull()
})

// The first row carries the status "completed" and is still refused, because it answers another
// request. The second asks for a confirmation without a token to confirm with.
test.each([
  [{ request_id: 'other' }, '服务返回的请求编号不匹配，保留原请求以便恢复。'],
  [{ status: 'requires_confirmation' }, '服务未返回有效删除确认凭据。'],
  [{ status: 'conflict' }, '目标存在或文件已变化。'],
  [{ status: undefined }, '文件操作失败。'],
])('the result %o is no success', async (result, error) => {
  // An explicit undefined replaces the default "completed" in the spread, so the last row really
  // has no status.
  const { operations, status } = await start(result)
  operations.beginFileOperation('delete', ['b.py'])
  await operations.runFileOperation()
  // The index stays at 0, so a retry takes up the same path.
  expect(operations.current.value).toMatchObject({ error, index: 0, busy: false })
  expect(status.current.value).toBeNull()
})

test('an operation that outlasts its request is followed until it ends', async () => {
  const { operations, api, status } = await start()
  // A timeout leaves open whether the service is still at work, so the operation is neither failed
  // nor sent again but asked about by its id.
  api.operate.mockRejectedValue(Object.assign(new Error('timeout'), { status: 408 }))
  const answers = ['pending', 'pending', 'completed']
  const read = vi
    .spyOn(workspaceApi, 'operationStatus')
    .mockImplementation(async (id) => ({ request_id: id, status: answers.shift()! }))
  operations.moveEntries(['b.py'], 'dir')
  await settle(3000)
  // Two pending answers are not an error; the operation just stays busy.
  expect(operations.current.value).toMatchObject({ busy: true, error: '' })
  await settle(3000)
  expect({ operations: operations.current.value, text: status.current.value?.text }).toEqual({
    operations: null,
    text: '文件操作已完成。',
  })
  // Sending the move again could meet its own half-done work, so one request has to do, with three
  // reads of its status.
  expect(api.operate).toHaveBeenCalledOnce()
  expect(read).toHaveBeenCalledTimes(3)
})

test('a name that exists already can be changed, one of an uncertain request cannot', async () => {
  // The conflict is a definite no, while "pending" leaves open whether c.py will be created.
  const { operations, sent } = await start({ status: 'conflict', code: 'PATH_EXISTS' }, { status: 'pending' })
  operations.beginFileOperation('create_file')
  for (const name of ['b.py', 'c.py', 'd.py']) {
    operations.setName(name)
    await operations.runFileOperation()
  }
  // After the conflict the new name c.py is taken over. After "pending" the name d.py is ignored,
  // and c.py is sent again.
  expect(sent.map(({ path }) => path)).toEqual(['b.py', 'c.py', 'c.py'])
  // Two ids for three requests: b.py has its own, and both requests for c.py share one.
  expect(new Set(sent.map(({ request_id }) => request_id)).size).toBe(2)
})

// The source is refused in the first row and the target in the others. dir/.. would lead out of
// dir, so it is not accepted as a directory path.
test.each([
  [['AGENTS.md'], 'dir', 'AGENTS.md 受保护或只读。'],
  [['b.py'], 'Skills/YuneSkills', '目标目录只读或文件操作尚未完成。'],
  [['b.py'], 'dir/..', '目标目录无效或不可写。'],
])('moving %o into %s is refused', async (paths, target, error) => {
  const { operations, sent } = await start()
  operations.moveEntries(paths, target)
  await settle()
  expect({ error: operations.current.value?.error, sent }).toEqual({ error, sent: [] })
})

// The conflict code comes inside detail here, while other tests have it at the top level. Both
// forms must be understood.
test('a move takes an unsaved draft along, and skipping a conflict goes on with the next path', async () => {
  const { operations, sent, open, saves, files, tabIds } = await start({
    status: 'conflict',
    detail: { code: 'TARGET_EXISTS' },
  })
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  operations.moveEntries(['b.py', 'dir'], 'new')
  await settle()
  // False skips b.py instead of keeping both, so the run goes on with dir.
  operations.resolveOperationConflict(false)
  await settle()
  // The tab was opened as dir/a.py and follows its directory to new/dir/a.py, with the typed text
  // still in it.
  expect({ targets: sent.map(({ target_path }) => target_path), tabIds: tabIds() }).toEqual({
    targets: ['new/b.py', 'new/dir'],
    tabIds: ['new/dir/a.py'],
  })
  expect(files.get('new/dir/a.py')?.draft).toBe('typed')
})

test('a copy asks about all unsaved drafts before it begins', async () => {
  const { operations, sent, open, saves, unsaved } = await start()
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  // b.py comes first and has no draft. If the question came only at the turn of dir, b.py would
  // already have been copied.
  operations.beginFileOperation('copy', ['b.py', 'dir'], 'new')
  void operations.runFileOperation()
  await settle()
  expect(sent).toEqual([])
  void unsaved.choose('save')
  await settle()
  expect(sent.map(({ path }) => path)).toEqual(['b.py', 'dir'])
})

test('during a run, nothing is copied without its unsaved text, also when its tab was closed', async () => {
  const { operations, sent, open, saves, unsaved, props, closeTabs, layout, tabIds, status } = await start()
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  // From now on nothing can be saved. Answering "save" closes the tab, and its text is kept until
  // the run is over.
  props.executing = true
  void closeTabs(layout.tabs)
  void unsaved.choose('save')
  await settle()
  expect(tabIds()).toEqual([])
  // The tab is gone but the kept text is not, so the copy must ask about it all the same.
  operations.beginFileOperation('copy', ['dir'], 'new')
  void operations.runFileOperation()
  await settle()
  void unsaved.choose('save')
  await settle()
  // The file can't be saved now, so nothing is sent, and its tab comes back to show which text is
  // in the way.
  expect({ sent, tabIds: tabIds(), text: status.current.value?.text }).toEqual({
    sent: [],
    tabIds: ['dir/a.py'],
    text: '本轮执行期间不能保存，结束后会自动保存。',
  })
})

test('what was left unsaved in another conversation is saved before its directory is copied', async () => {
  const { open, saves, unmount, remount, disk, api, props } = await start()
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  unmount()
  // The second conversation has no tab for dir/a.py. Its text is found only because kept drafts
  // are looked up by path.
  props.sessionId = 's2'
  const { operations, unsaved } = remount()
  operations.beginFileOperation('copy', ['dir'], 'new')
  void operations.runFileOperation()
  await settle()
  expect(unsaved.question.value?.title).toBe('a.py')
  api.operate.mockImplementation(async ({ request_id }) => {
    // The copy takes what is on the disk at this moment, so it holds "typed" only if the save came
    // before the request.
    disk.set('new/a.py', disk.get('dir/a.py')!)
    return { request_id, status: 'completed' }
  })
  void unsaved.choose('save')
  await settle()
  expect(disk.get('new/a.py')).toBe('typed')
})

test('a copy stops with a reason when its panel closes while a text that was left unsaved is still being read', async () => {
  const { open, saves, unmount, remount, api, props } = await start()
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  unmount()
  props.sessionId = 's2'
  const { operations } = remount()
  // This read answers only by failing when it is aborted, which closing the panel brings about. A
  // copy that waited for it without a way out would stay busy for good.
  api.file.mockImplementationOnce(
    (_, signal) => new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason))),
  )
  operations.beginFileOperation('copy', ['dir'], 'new')
  void operations.runFileOperation()
  await settle()
  unmount()
  await settle(1000)
  // The operation outlives the panel, so the next one finds it stopped, with its reason and ready
  // for a retry.
  expect(remount().operations.current.value).toMatchObject({ busy: false, error: '请先处理文件的保存状态。' })
})

test('a download shows the file that was left unsaved in another conversation and cannot be saved now', async () => {
  const { open, saves, unmount, remount, disk, props } = await start()
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  unmount()
  props.sessionId = 's2'
  // The file has changed since the draft was begun, so saving the draft runs into a conflict.
  disk.set('dir/a.py', 'theirs')
  const { download, layout, status } = remount()
  download(['dir'])
  await settle()
  // The download ends before it reads anything. The tab that opens shows the user which file has
  // to be dealt with.
  expect({ tabs: layout.tabs.map(({ id }) => id), text: status.current.value?.text }).toEqual({
    tabs: ['dir/a.py'],
    text: '请先处理文件的保存状态。',
  })
})

test.each([
  { save: 'succeeds', sends: 1, error: '' },
  { save: 'fails', sends: 0, error: '请先处理文件的保存状态。' },
])('a copy waits for the save of its file, which $save', async ({ save, sends, error }) => {
  const { operations, sent, api, open, saves, unsaved } = await start()
  await open('dir/a.py')
  const write = api.saveFile.getMockImplementation()!
  // Just the first write is slow or fails; later ones use the normal mock again.
  api.saveFile.mockImplementationOnce(async (request) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return save === 'fails' ? Promise.reject(new TypeError()) : write(request)
  })
  saves.editFileDraft('dir/a.py', 'typed')
  void saves.saveFileDocument('dir/a.py')
  operations.beginFileOperation('copy', ['dir'], 'new')
  const copied = operations.runFileOperation()
  await settle()
  // The text is on its way already, so there is nothing to ask. The copy has to hold back until
  // the outcome is known.
  expect({ question: unsaved.question.value, sent }).toEqual({ question: undefined, sent: [] })
  await settle(1000)
  await copied
  // After a failed save the disk still has the old text, and a copy of it would lack what was
  // typed.
  expect({ sends: sent.length, error: operations.current.value?.error ?? '' }).toEqual({ sends, error })
})

test('a copy holds nothing of what the user has just discarded, although its save had begun', async () => {
  const { operations, api, disk, open, saves, unsaved } = await start()
  await open('dir/a.py')
  let copied: string | undefined
  api.operate.mockImplementation(async ({ request_id }) => {
    // Read when the request arrives, as the disk may change again afterwards.
    copied = disk.get('dir/a.py')
    return { request_id, status: 'completed' }
  })
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementationOnce(async (request) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return write(request)
  })
  saves.editFileDraft('dir/a.py', 'wrong')
  void saves.saveFileDocument('dir/a.py')
  // Typing on leaves unsaved text besides the write under way, which is why the question appears
  // this time.
  saves.editFileDraft('dir/a.py', 'wrong again')
  operations.beginFileOperation('copy', ['dir'], 'new')
  void operations.runFileOperation()
  await settle()
  const read = api.file.getMockImplementation()!
  // Reads are slowed only once the question is open, so that they fall into the time after the
  // discard.
  api.file.mockImplementation(async (path) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return read(path)
  })
  void unsaved.choose('discard')
  await settle(3000)
  // The first write had begun before the discard and was still to land. The copy must wait until
  // the disk holds "a" again, and contain neither "wrong" nor "wrong again".
  expect(copied).toBe('a')
})

test('moves go on when their panel closes; the next panel shows the one that failed', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  // Two moves complete and the third meets a conflict, which stops the run before e.py.
  const { operations, sent, open, unmount, remount } = await start(
    {},
    {},
    { status: 'conflict', code: 'TARGET_EXISTS' },
  )
  await open('b.py')
  operations.moveEntries(['b.py', 'c.py', 'd.py', 'e.py'], 'dir')
  unmount()
  await settle()
  expect(sent.map(({ path }) => path)).toEqual(['b.py', 'c.py', 'd.py'])
  // With the panel closed there is no status line to look at, so a toast names the file.
  expect(told.mock.calls).toEqual([['d.py：目标位置已有同名文件或目录']])

  const next = remount()
  // The tab was moved in the stored layout while no panel was there to show it.
  expect(next.layout.tabs.map(({ id }) => id)).toEqual(['dir/b.py'])
  expect(next.operations.current.value).toMatchObject({ index: 2, busy: false, conflict: { code: 'TARGET_EXISTS' } })
  // The new panel can take up the stopped run: skipping d.py leads on to e.py, and then nothing is
  // left.
  next.operations.resolveOperationConflict(false)
  await settle()
  expect({ last: sent.at(-1)?.path, left: next.operations.current.value }).toEqual({ last: 'e.py', left: null })
})

test('a move or deletion leaves the tab in front and the selection, unless they are its own', async () => {
  const { operations, open, saves, files, tabs, tree, tabIds } = await start()
  for (const path of ['dir/a.py', 'b.py', 'AGENTS.md']) await open(path)
  // A tab is activated by its key, which has a prefix before the path, while its id is the bare
  // path.
  tabs.activateTab('personal:file:b.py')
  tree.selectOnly('b.py')
  const shown = () => ({ front: tabs.active.value?.id, selected: tree.selected() })
  operations.moveEntries(['dir/a.py'], 'new')
  await settle()
  // The moved tab keeps its place in the row and does not come to the front.
  expect({ ...shown(), tabIds: tabIds() }).toEqual({
    front: 'b.py',
    selected: ['b.py'],
    tabIds: ['new/a.py', 'b.py', 'AGENTS.md'],
  })

  // The editor id has to survive the move. Another id would mean another editor, and the text
  // typed meanwhile would not be in the one on screen.
  const { editorId } = files.get('b.py')!
  operations.moveEntries(['b.py'], 'new')
  // Typed under the old path while the move is under way, so the draft must follow to the new one.
  saves.editFileDraft('b.py', 'typed')
  await settle()
  expect({ ...shown(), draft: files.get('new/b.py') }).toMatchObject({
    front: 'new/b.py',
    selected: ['new/b.py'],
    draft: { editorId, draft: 'typed' },
  })

  files.discardFileDraft('new/b.py')
  // Without paths, the deletion takes the selection, here new/b.py. Its row and tab go, and the
  // neighbouring tab comes to the front.
  operations.beginFileOperation('delete')
  await operations.runFileOperation()
  expect(shown()).toEqual({ front: 'AGENTS.md', selected: [] })
})

// With 6000 ms a read lasts longer than the 5000 ms for which the save's response is held back, so
// the two can arrive in either order.
test.each([0, 6000])(
  'typing on while a file moves is no conflict with its own save (reads take %i ms)',
  async (readMs) => {
    const { open, files, saves, api, disk, operations } = await startWorkbench({ 'a.py': 'text' })
    await open('a.py')
    const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
    const read = api.file.getMockImplementation()!
    const save = api.saveFile.getMockImplementation()!
    api.file.mockImplementation((path) => later(readMs).then(() => read(path)))
    // The move overtakes the response.
    api.saveFile.mockImplementationOnce(async (request) => {
      // The text is written at once and only the answer is late. Until it comes, the client can't
      // tell that the changed file on the service is its own work.
      const saved = await save(request)
      await later(5000)
      return saved
    })
    api.operate.mockImplementation(async ({ request_id }) => {
      await later(3000)
      // The file moves as it is after 3000 ms, with whatever has been saved to it by then.
      disk.set('b.py', disk.get('a.py')!)
      disk.delete('a.py')
      return { request_id, status: 'completed' }
    })
    operations.beginFileOperation('rename', ['a.py'])
    operations.setName('b.py')
    void operations.runFileOperation()
    saves.editFileDraft('a.py', 'typed')
    // Leaves time for the first text to be sent before more is typed. The later text then has to
    // be saved under the new name.
    await settle(1600)
    saves.editFileDraft('a.py', 'typed on')
    await settle(20_000)
    // The text found in b.py came from this very editor, so taking it for someone else's change
    // would be wrong, and "typed on" must end up on the disk.
    expect({ onDisk: [...disk], conflict: files.get('b.py')?.conflict }).toEqual({
      onDisk: [['b.py', 'typed on']],
      conflict: undefined,
    })
  },
)

test('a move that ends in another conversation changes the tabs of both', async () => {
  const { operations, open, props, unmount, remount } = await start()
  await open('b.py')
  operations.moveEntries(['b.py'], 'dir')
  unmount()
  props.sessionId = 's2'
  const other = remount()
  // The old path is opened here while the move is still under way, so this layout has to be
  // corrected as well when it ends.
  for (const path of ['b.py', 'AGENTS.md']) void other.openWorkspaceFile(path)
  await settle()
  // The tab of b.py changes its path without coming to the front, since AGENTS.md was opened last.
  expect({ tabs: other.layout.tabs.map(({ id }) => id), front: other.layout.active_key }).toEqual({
    tabs: ['dir/b.py', 'AGENTS.md'],
    front: 'personal:file:AGENTS.md',
  })
  unmount()
  props.sessionId = 's1'
  // The first conversation had no panel when the move ended, yet its stored tab points to the new
  // path.
  expect(remount().layout.tabs.map(({ id }) => id)).toEqual(['dir/b.py'])
})

test('an unsaved draft moves along with its file when the panel has closed', async () => {
  const { disk, open, operations, saves, unmount, remount } = await startWorkbench(FILES, { userId: 'moved draft' })
  await open('b.py')
  // c.py goes first, so b.py is edited and left before its own turn has come.
  operations.moveEntries(['c.py', 'b.py'], 'dir')
  saves.editFileDraft('b.py', 'typed')
  unmount()
  await settle()
  disk.set('dir/b.py', 'b')
  const next = remount()
  await next.openWorkspaceFile('dir/b.py')
  await settle()
  // The file on the disk holds "b", so "typed" can only come from the kept draft, which must be
  // stored under the new path by now.
  expect(next.files.get('dir/b.py')?.draft).toBe('typed')
})

test('signing out ends the moves without a word', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  const { operations, api, unmount } = await start()
  api.operate.mockImplementation(async ({ request_id }) => {
    // The login ends while the first answer is on its way. The second path is not sent, and the
    // interruption is not reported as a failure.
    endLogin()
    return { request_id, status: 'completed' }
  })
  operations.moveEntries(['b.py', 'c.py'], 'dir')
  unmount()
  await settle()
  expect({ sent: api.operate.mock.calls.length, told: told.mock.calls }).toEqual({ sent: 1, told: [] })
})

test('the status line names a download, which a second press does not repeat', async () => {
  const { download, status } = await start()
  // Saving a download goes through the desktop interface found on the document, which has to exist
  // here for the save to succeed.
  vi.stubGlobal('document', { defaultView: { desktopApi: { saveYuneDownload: async () => undefined } } })
  // The type matters: a single file that does not come as an octet stream is refused as changed.
  const file = new Blob([], { type: 'application/octet-stream' })
  const read = vi
    .spyOn(workspaceApi, 'download')
    .mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 3000, file)))
  // Both presses fall within 15 seconds, so the second joins the first and its request does
  // nothing.
  download(['b.py'])
  download(['b.py'])
  await settle(2000)
  expect(status.current.value?.text).toBe('正在下载 b.py…')
  await settle(2000)
  expect({ status: status.current.value?.text, reads: read.mock.calls.length }).toEqual({
    status: '已下载 b.py',
    reads: 1,
  })
})

test('a download that hangs is asked for again by a later press, and saved once', async () => {
  const { download, status } = await start()
  const saveYuneDownload = vi.fn(async () => undefined)
  vi.stubGlobal('document', { defaultView: { desktopApi: { saveYuneDownload } } })
  const after = (ms: number) =>
    new Promise<Blob>((resolve) => setTimeout(resolve, ms, new Blob([], { type: 'application/octet-stream' })))
  const read = vi.spyOn(workspaceApi, 'download')
  // Both timers start here, not when the requests are sent, so the files come at 20 and 60
  // seconds.
  read.mockReturnValueOnce(after(20_000)).mockReturnValueOnce(after(60_000))
  // The presses come at 0, 14 and 16 seconds. At 14 the silence is still shorter than 15 seconds,
  // so only the press at 16 sends a second request.
  for (const ms of [14_000, 2000, 0]) {
    download(['b.py'])
    await settle(ms)
  }
  expect(read).toHaveBeenCalledTimes(2)
  await settle(60_000)
  // The file of the first request arrives at 20 seconds and settles the promise. The one at 60
  // seconds finds it settled and is not saved again.
  expect({ status: status.current.value?.text, saved: saveYuneDownload.mock.calls.length }).toEqual({
    status: '已下载 b.py',
    saved: 1,
  })
})

test('a download that comes at last is not ended by a later request that fails', async () => {
  const { download, status } = await start()
  vi.stubGlobal('document', { defaultView: { desktopApi: { saveYuneDownload: async () => undefined } } })
  const file = new Blob([], { type: 'application/octet-stream' })
  const read = vi.spyOn(workspaceApi, 'download')
  read.mockImplementationOnce((_, signal, onBytes) => {
    // The second press at 16 seconds gives up hope in the first request. These bytes at 18 seconds
    // bring it back before the second one fails at 20.
    setTimeout(onBytes, 18_000)
    return new Promise((resolve, reject) => {
      setTimeout(resolve, 30_000, file)
      // If the failure ended the download, the signal would abort this request too, and the file
      // due at 30 seconds would be lost.
      signal.addEventListener('abort', () => reject(signal.reason as Error))
    })
  })
  read.mockImplementationOnce(() => new Promise((_, reject) => setTimeout(reject, 4000, new Error())))
  download(['b.py'])
  await settle(16_000)
  download(['b.py'])
  await settle(15_000)
  expect({ status: status.current.value?.text, reads: read.mock.calls.length }).toEqual({
    status: '已下载 b.py',
    reads: 2,
  })
})

test('a download ends by itself when nothing more comes, however long it took so far', async () => {
  const { download, status } = await start()
  const read = vi.spyOn(workspaceApi, 'download').mockImplementation((_, signal, onBytes) => {
    // The limit is 5 minutes of silence, and bytes put it off: from minute 5 to 9, and then to 13.
    for (const minute of [4, 8]) setTimeout(onBytes, minute * 60_000)
    return new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason as Error)))
  })
  download(['b.py'])
  // Minute 12 is far beyond 5 minutes in total, but only 4 after the last bytes, so the download
  // is still running.
  await settle(12 * 60_000)
  expect(status.current.value?.text).toBe('正在下载 b.py…')
  // At minute 14 the limit of minute 13 has passed, and the download has failed without a press.
  await settle(2 * 60_000)
  expect(status.current.value?.tone).toBe('error')
  // The ended download is no longer listed as running, so this press begins a new one instead of
  // joining it.
  download(['b.py'])
  await settle()
  expect(read).toHaveBeenCalledTimes(2)
})

test('a failed download is told to whoever has left its panel', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue()
  const { download, status, unmount } = await start()
  vi.spyOn(workspaceApi, 'download').mockRejectedValue(Object.assign(new Error(), { status: 404 }))
  download(['dir/a.py'])
  await settle()
  // With the panel open the status line is enough, and a toast would say the same thing twice.
  expect({ tone: status.current.value?.tone, told: told.mock.calls.length }).toEqual({ tone: 'error', told: 0 })
  download(['dir/a.py'])
  unmount()
  await settle()
  // Only the second failure is told by a toast, and it gives the name without its directory.
  expect(told).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^a\.py：/))
})

test('a download does not pass for the text that the user has left while it was being saved', async () => {
  const { open, saves, api, unmount, remount } = await start()
  const read = vi.spyOn(workspaceApi, 'download').mockResolvedValue(new Blob())
  await open('b.py')
  // The write is under way when the panel closes and fails only afterwards, so the new panel has
  // to know of a save that it did not start.
  api.saveFile.mockReturnValueOnce(new Promise((_, reject) => setTimeout(reject, 1000, new TypeError())))
  saves.editFileDraft('b.py', 'typed')
  void saves.saveFileDocument('b.py')
  unmount()
  const next = remount()
  next.download(['b.py'])
  await settle(1000)
  // No request goes out, since the service still has the old text and the download would pass it
  // off as the current one.
  expect({ reads: read.mock.calls.length, text: next.status.current.value?.text }).toEqual({
    reads: 0,
    text: '请先处理文件的保存状态。',
  })
})

test('a draft whose file was deleted elsewhere is saved by creating the file again', async () => {
  const { operations, api, disk, open, files, saves } = await start()
  await open('b.py')
  saves.editFileDraft('b.py', 'typed')
  disk.delete('b.py')
  // Gives the workbench time to find out that the file is gone while its draft is unsaved.
  await settle(2000)
  api.operate.mockImplementation(async ({ request_id, path, content = '' }) => {
    disk.set(path, content)
    return { request_id, status: 'completed' }
  })
  // The new file is empty. Creating it must not replace the draft, which now stands in conflict
  // with that empty content.
  operations.beginFileOperation('create_file', [], '')
  operations.setName('b.py')
  void operations.runFileOperation()
  await settle()
  expect(files.get('b.py')).toMatchObject({ draft: 'typed', conflict: { content: '' } })
  // True saves in spite of the conflict, which the creation has just brought about.
  await saves.saveFileDocument('b.py', true)
  expect(disk.get('b.py')).toBe('typed')
})

test('an unfinished copy can be deleted but not moved', async () => {
  const { operations, sent, marks, directories } = await start()
  marks.set('dir', { incomplete: true, operation_status: 'conflict' })
  // Reads the root again, as the mark becomes known only with a fresh listing.
  await directories.loadDirectory()
  operations.moveEntries(['dir'], 'new')
  await settle()
  operations.beginFileOperation('delete', ['dir'])
  await operations.runFileOperation()
  // The move is refused before a request, so the deletion is the only thing sent. Otherwise the
  // user could not get rid of an unfinished copy.
  expect(sent).toMatchObject([{ action: 'delete', path: 'dir' }])
})

// Numbering starts at 2 and goes before the last extension. Since report (2).csv is taken,
// report.csv becomes (3); the dot that starts .env begins no extension, so the number goes to the
// end.
test.each([
  ['d/report.csv', 'd/report (3).csv'],
  ['.env', '.env (2)'],
  ['archive.tar.gz', 'archive.tar (2).gz'],
])('keeping both of %s', (target, expected) => {
  expect(freeTargetPath(target, (path) => path === 'd/report (2).csv')).toBe(expected)
})
