/*
 * Checks how a file's draft, its last known disk text and the real disk are kept in step. The
 * table at the top calls `mergeFileDocument` directly; the other cases start a workbench from the
 * fixture, type through `saves`, change `disk` behind its back and let time pass with `settle`.
 * The API mocks are replaced where a case needs a slow, failing or repeated response. Cases about
 * kept drafts start a second workbench under the same `userId`, which plays the next page.
 */
import { expect, test } from 'vitest'
import { askAgent } from '@/renderer/research/foundation/open-texts'
import { settle, startWorkbench } from '../testing/workbench-fixture'
import { hasUnsavedText, mergeFileDocument } from './file-document'

/**
 * The etag is derived from the text, so two versions have equal etags exactly when their texts are
 * equal, and an expected etag can be written out by hand.
 */
const file = (content: string) => ({ path: 'a.py', content, etag: `etag:${content}` })
const request = { path: 'a.py', content: 'sent', base_etag: 'etag:base', request_id: 'r1' }

// Each row lays a state over a document that was read as 'base' and merges a fresh text into it.
// In the first row the fresh 'sent' equals the request, so the own save has landed; the conflict
// 'etag:later' is neither the fresh etag nor the request's base, so it is a later version, and
// with the draft untouched since sending it is adopted. In 'own overwrite' the conflict is the
// very base of the request, so it counts as replaced.
test.each([
  [
    'own save, overtaken',
    { draft: 'sent', request, conflict: file('later') },
    'sent',
    { content: 'later', draft: 'later', isPending: false },
  ],
  [
    'own save, overtaken while typing',
    { draft: 'typed', request, conflict: file('later') },
    'sent',
    { content: 'sent', draft: 'typed', conflict: 'later', isPending: false },
  ],
  [
    'own overwrite',
    { draft: 'sent', request, conflict: file('base') },
    'sent',
    { content: 'sent', draft: 'sent', isPending: false },
  ],
  ['own save while typing', { draft: 'typed', request }, 'sent', { content: 'sent', draft: 'typed', isPending: false }],
  [
    'the same edit on disk',
    { draft: 'typed', request },
    'typed',
    { content: 'typed', draft: 'typed', isPending: false },
  ],
  [
    'both changed',
    { draft: 'typed', request },
    'theirs',
    { content: 'base', draft: 'typed', conflict: 'theirs', isPending: true },
  ],
  [
    'only the draft changed',
    { draft: 'typed', request, conflict: file('gone') },
    'base',
    { content: 'base', draft: 'typed', isPending: true },
  ],
  [
    'a base that was to replace another version',
    { draft: 'base', request: { ...request, content: 'base' } },
    'theirs',
    { content: 'base', draft: 'base', conflict: 'theirs', isPending: true },
  ],
  ['only the disk changed', { draft: 'base' }, 'theirs', { content: 'theirs', draft: 'theirs', isPending: false }],
])('merging: %s', (_, state, fresh, expected) => {
  // `toEqual` treats an undefined property like a missing one, so a row that names no conflict
  // still demands that none is left. `isPending` tells whether the request survived the merge and
  // would be sent again.
  const { content, draft, conflict, request } = mergeFileDocument({ ...file('base'), ...state }, file(fresh))
  expect({ content, draft, conflict: conflict?.content, isPending: !!request }).toEqual(expected)
})

test('a failed autosave is repeated unchanged, and then the newer draft follows under a new id', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  // The failure leaves open whether the text has arrived, which is why the next save has to send
  // the identical request first.
  api.saveFile.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  saves.editFileDraft('a.py', 'one')
  await settle(1500)
  // The message has to be neither empty nor the raw wording of the rejected fetch.
  expect(document.error).not.toMatch(/^$|fetch/)

  saves.editFileDraft('a.py', 'two')
  expect(await Promise.all([saves.saveFileDocument('a.py'), saves.saveFileDocument('a.py')])).toEqual([true, true])
  // Exactly three sends: 'one' failing, the same 'one' again, then 'two' on top of 'etag:one'. The
  // two simultaneous calls above share this work, so `more` stays empty.
  const [first, repeated, next, ...more] = api.saveFile.mock.calls.map(([sent]) => sent)
  expect({ repeated, base_etag: next.base_etag, more, aPy: disk.get('a.py') }).toEqual({
    repeated: first,
    base_etag: 'etag:one',
    more: [],
    aPy: 'two',
  })
  expect(next.request_id).not.toBe(first.request_id)
})

test('a refused text is not sent again once it was mended', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'base' })
  await open('a.py')
  // Taken before the mock is replaced, because the replacement still needs the fixture's own write
  // to reach `disk`.
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementation(async (request) => {
    if (request.content === 'too long') throw Object.assign(new Error(), { status: 413 })
    return write(request)
  })
  // Repeating this request unchanged, as after a lost connection, would be refused each time, and
  // 'short' would never get its turn.
  saves.editFileDraft('a.py', 'too long')
  await settle(1500)
  saves.editFileDraft('a.py', 'short')
  await settle(1500)
  expect(disk.get('a.py')).toBe('short')
})

test('a save that was refused although the text on disk is the same is sent anew', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'text' })
  await open('a.py')
  // The refusal comes while the disk still holds 'text', so reading the file again shows no
  // conflict to settle. The draft has to go out once more, under another id than the refused
  // request.
  api.saveFile.mockRejectedValueOnce(Object.assign(new Error(), { status: 409 }))
  saves.editFileDraft('a.py', 'typed')
  await settle(20_000)
  const [first, second] = api.saveFile.mock.calls.map(([{ request_id }]) => request_id)
  expect({ onDisk: disk.get('a.py'), isRepeated: first === second }).toEqual({ onDisk: 'typed', isRepeated: false })
})

test('a file that could not be read cannot be edited', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'precious' })
  api.file.mockRejectedValueOnce(new TypeError())
  const document = await open('a.py')
  // With the first read failed there is no etag, so the edit is not taken up. Otherwise an
  // autosave could replace 'precious' with text typed into an empty editor.
  saves.editFileDraft('a.py', 'typed')
  await settle(2000)
  expect({ draft: document.draft, isLocked: saves.isLocked('a.py'), aPy: disk.get('a.py') }).toEqual({
    draft: '',
    isLocked: true,
    aPy: 'precious',
  })
  // Opening a document with an error reads it again into the same object, so `document` shows the
  // result.
  await open('a.py')
  expect({ draft: document.draft, isLocked: saves.isLocked('a.py') }).toEqual({ draft: 'precious', isLocked: false })
})

test('a failed autosave repeats itself, also when a click on the file has read it again', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  api.saveFile.mockRejectedValueOnce(new TypeError()).mockRejectedValueOnce(new TypeError())
  saves.editFileDraft('a.py', 'typed')
  // Covers the first attempt and one automatic repeat, both of which are rejected.
  await settle(1500 + 5000)
  expect(api.saveFile).toHaveBeenCalledTimes(2)
  expect(document.error).toBeTruthy()
  // This read finds 'base' unchanged, so the merge clears the error but keeps the draft and its
  // request. The save must still follow by itself.
  await open('a.py')
  await settle(1500)
  expect({ error: document.error, aPy: disk.get('a.py') }).toEqual({ error: undefined, aPy: 'typed' })
})

test.each([
  ['nothing', 'base', { draft: 'typed', conflict: undefined, error: undefined }],
  ['a write elsewhere', 'theirs', { draft: 'typed', conflict: { content: 'theirs' } }],
  ['the same edit elsewhere', 'typed', { draft: 'typed', content: 'typed' }],
  ['its deletion', undefined, { draft: 'typed', error: expect.any(String) }],
])('a draft outlives its page; meanwhile: %s', async (meanwhile, onDisk, expected) => {
  // Both workbenches of a row share this id, so the second finds the draft of the first, while the
  // rows stay apart.
  const userId = `drafts: ${meanwhile}`
  const { open, saves, unmount } = await startWorkbench({ 'a.py': 'base' }, { userId })
  await open('a.py')
  saves.editFileDraft('a.py', 'typed')
  unmount()

  const later = await startWorkbench({ 'a.py': onDisk ?? '' }, { userId })
  // The fixture did get an empty a.py for this row; it counts as deleted only because its reads
  // fail from here on.
  if (onDisk === undefined) {
    const gone = Object.assign(new Error(), { status: 404 })
    later.api.file.mockRejectedValue(gone)
    later.api.fileEntry.mockReturnValue(new Promise((_, reject) => setTimeout(reject, 100, gone)))
  }
  void later.openWorkspaceFile('a.py')
  await settle(100)
  expect(later.files.get('a.py')).toMatchObject(expected)
  expect(later.tabIds()).toEqual(['a.py'])
  await settle(1500)
  // Only in this row does the read leave an edited draft without a conflict or an error, so only
  // here is it passed on for saving.
  if (meanwhile === 'nothing') expect(later.disk.get('a.py')).toBe('typed')
})

test.each([
  ['renamed', 'new/a.py'],
  ['deleted', undefined],
])('a kept draft follows a file that is %s before it was opened', async (change, target) => {
  const userId = `kept draft: ${change}`
  const { open, saves, unmount } = await startWorkbench({ 'dir/a.py': 'base' }, { userId })
  await open('dir/a.py')
  saves.editFileDraft('dir/a.py', 'typed')
  unmount()

  // Both paths exist in both rows, so each can be opened and the draft alone shows where the
  // change has led it.
  const later = await startWorkbench({ 'dir/a.py': 'base', 'new/a.py': 'base' }, { userId })
  later.files.followPath('dir', target && 'new')
  await settle()
  expect((await later.open('dir/a.py')).draft).toBe('base')
  expect((await later.open('new/a.py')).draft).toBe(target ? 'typed' : 'base')
})

test('text typed while its file becomes a table is saved there, also by the next page', async () => {
  const texts = { 'a.txt': 'base', 'a.csv': 'base' }
  const { open, saves, files, unmount } = await startWorkbench(texts, { userId: 'becomes a table' })
  await open('a.txt')
  saves.editFileDraft('a.txt', 'typed')
  files.followPath('a.txt', 'a.csv')
  expect(files.get('a.csv')).toMatchObject({ draft: 'typed', keepsEditor: true })
  unmount()

  // The next page would draw a.csv as a preview, but finds the kept draft first and gives the file
  // an editor, from which the text can be saved.
  const later = await startWorkbench(texts, { userId: 'becomes a table' })
  await later.open('a.csv')
  await settle(1500)
  expect(later.disk.get('a.csv')).toBe('typed')
  later.files.releaseEditor('a.csv')
  // Zero means a first drawing: the document made for the editor has no `previewVersion`, so
  // counting starts at -1 + 1.
  expect(later.files.get('a.csv')?.previewVersion).toBe(0)
})

test.each(['written', 'given up'])("a kept draft outlives the agent's change of a file, %s", async (outcome) => {
  const userId = `agent's change: ${outcome}`
  const { open, saves, unmount } = await startWorkbench({ 'a.py': 'base' }, { userId })
  await open('a.py')
  saves.editFileDraft('a.py', 'typed')
  unmount()

  const isWritten = outcome === 'written'
  const { files } = await startWorkbench({ 'a.py': isWritten ? 'proposed' : 'base' }, { userId })
  files.propose('a.py', { content: 'proposed' })
  if (isWritten) files.confirmProposal('a.py')
  // Either way the file is read together with the kept draft, which is based on 'base'. A written
  // proposal differs from that base and becomes a conflict; after one that was given up the disk
  // still holds 'base', so 'typed' is a plain unsaved edit.
  await (isWritten ? files.refresh('a.py') : files.settleProposal('a.py'))
  const { draft, conflict } = files.get('a.py')!
  expect({ draft, content: conflict?.content }).toEqual({ draft: 'typed', content: isWritten ? 'proposed' : undefined })
})

test('a file that the agent writes anew, piece by piece, gets one other editor, without the old undo steps', async () => {
  const { open, files } = await startWorkbench({ 'a.py': 'base' })
  const editors = [(await open('a.py')).editorId]
  // The first piece replaces a document that is on disk, which is dropped along with its editor.
  // Later pieces find an unconfirmed proposal and take over its `editorId`.
  for (const [phase, content] of [
    ['generating', 'ne'],
    ['generating', 'new'],
    ['proposed', 'newer'],
  ] as const) {
    files.propose('a.py', { phase, content })
    editors.push(files.get('a.py')!.editorId)
  }
  const [old, written] = editors
  expect(editors).toEqual([old, written, written, written])
  expect(written).not.toBe(old)
})

test('a slow read does not undo a save that overtook it', async () => {
  const { open, saves, files, api } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  // This response carries the text from before the save. When it arrives, the etag is no longer
  // the one noted as the read began, so it is ignored. Merged, it would meet a draft equal to
  // `content`, pass for a change on disk and put 'base' back into the editor.
  api.file.mockReturnValueOnce(new Promise((resolve) => setTimeout(() => resolve(file('base')), 2000)))
  void files.refresh('a.py')
  saves.editFileDraft('a.py', 'new')
  await settle(2000)
  expect({ content: document.content, draft: document.draft }).toEqual({ content: 'new', draft: 'new' })
})

test('a text taken back during its save does not return, although the file is read again meanwhile', async () => {
  const { open, saves, files, api, disk } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementationOnce(async (request) => {
    await new Promise((next) => setTimeout(next, 3000))
    return write(request)
  })
  saves.editFileDraft('a.py', 'typed')
  await settle(1500)
  saves.editFileDraft('a.py', 'base')
  // The disk still holds 'base', as the mock writes only after its delay. Merging that would
  // settle the document as unedited and forget the request, although 'typed' is yet to land; the
  // draft must instead be saved once more after it.
  await files.refresh('a.py')
  await settle(10_000)
  expect({ draft: document.draft, aPy: disk.get('a.py') }).toEqual({ draft: 'base', aPy: 'base' })
})

test('nothing is saved during a composition, a run or the close question', async () => {
  const { open, saves, api, props, closeTabs, layout, unsaved, tabIds, disk } = await startWorkbench({ 'a.py': 'base' })
  await open('a.py')
  saves.setPaused('a.py', true)
  saves.editFileDraft('a.py', 'typed')
  await settle(2000)
  props.executing = true
  // Text of a composition that was open as the run began still counts. The edit after the pause
  // has ended does not, so 'typed out' is what reaches the disk in the end.
  saves.editFileDraft('a.py', 'typed out')
  saves.setPaused('a.py', false)
  saves.editFileDraft('a.py', 'typed too late')
  await settle(2000)
  props.executing = false
  // Shorter than the wait that an autosave gets elsewhere here, so the text is still unsaved when
  // the close question comes up.
  await settle(1000)
  void closeTabs(layout.tabs)
  await settle(2000)
  expect(api.saveFile).not.toHaveBeenCalled()

  void unsaved.choose('cancel')
  await settle(1500)
  expect({ tabIds: tabIds(), aPy: disk.get('a.py') }).toEqual({ tabIds: ['a.py'], aPy: 'typed out' })
})

test('the revision check reads only changed files, reports missing ones, and ends on unmount', async () => {
  const { open, api, disk, files, props, reloadFile, unmount } = await startWorkbench({
    same: '1',
    changed: '1',
    gone: '1',
    'b.pdf': '1',
  })
  for (const path of disk.keys()) await open(path)
  // Forgets the reads made by opening, so that only those caused by the check are counted.
  api.file.mockClear()
  disk.set('changed', '2').delete('gone')
  await settle(5000)
  expect(api.file.mock.calls.map(([path]) => path)).toEqual(['changed'])
  expect({ error: files.get('gone')?.error, previewVersion: files.get('b.pdf')?.previewVersion }).toEqual({
    error: '文件已被删除或移动；当前草稿已保留',
    previewVersion: 0,
  })

  // A run that has ended.
  props.refreshVersion = 1
  await settle()
  // The run left the file's revision as it was, so the preview is not drawn again. A changed
  // revision redraws it below, and `reloadFile` does so even without a change.
  expect(files.get('b.pdf')?.previewVersion).toBe(0)
  disk.set('b.pdf', '2')
  props.refreshVersion = 2
  await settle()
  expect(files.get('b.pdf')?.previewVersion).toBe(1)
  await reloadFile('b.pdf')
  expect(files.get('b.pdf')?.previewVersion).toBe(2)

  unmount()
  api.fileRevisions.mockClear()
  await settle(60_000)
  expect(api.fileRevisions).not.toHaveBeenCalled()
})

test('the agent gets what was typed until it was asked; what is typed meanwhile waits', async () => {
  const { open, saves, api, disk } = await startWorkbench({ 'a.py': 'base', 'b.py': 'base' })
  await open('a.py')
  await open('b.py')
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementation(async (request) => {
    await new Promise((next) => setTimeout(next, 4000))
    return write(request)
  })
  saves.editFileDraft('a.py', 'one')
  await settle(1500)
  saves.editFileDraft('a.py', 'two')
  // The call draws the line: 'two' was typed before it and has to be on disk once `saved`
  // resolves, after the slow save of 'one'. The result lists both files as the agent begins and
  // again 20 seconds later; equal halves show that nothing was written in between.
  const asked = askAgent(async (saved) => {
    await saved
    const texts = [disk.get('a.py'), disk.get('b.py')]
    await new Promise((next) => setTimeout(next, 20_000))
    return [...texts, disk.get('a.py'), disk.get('b.py')]
  })
  saves.editFileDraft('b.py', 'typed on')
  await settle(5000)
  saves.editFileDraft('a.py', 'three')
  await settle(25_000)
  expect(await asked).toEqual(['two', 'base', 'two', 'base'])
  await settle(6000)
  expect(Object.fromEntries(disk)).toEqual({ 'a.py': 'three', 'b.py': 'typed on' })
})

test('the draft is written over a newer version, also once the own change was taken back', async () => {
  const { open, saves, files, disk } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  saves.editFileDraft('a.py', 'typed')
  disk.set('a.py', 'theirs')
  await files.refresh('a.py')
  // The draft now equals `content`, so comparing the two no longer shows that the user wants this
  // text on disk. Only the request of the overwrite tells the merge not to adopt 'newer'.
  saves.editFileDraft('a.py', 'base')
  await settle(5000)
  disk.set('a.py', 'newer')
  // The user had seen the conflict with 'theirs', not 'newer', so this overwrite must only bring
  // up the newer version. The second one, made with 'newer' in view, goes through.
  await saves.saveFileDocument('a.py', true)
  expect(document).toMatchObject({ draft: 'base', conflict: { content: 'newer' } })
  await saves.saveFileDocument('a.py', true)
  expect({ conflict: document.conflict, aPy: disk.get('a.py') }).toEqual({ conflict: undefined, aPy: 'base' })
})

/** With saves that take three seconds, one of each file begins right before the agent does. */
async function startRunDuringSaves(texts: Record<string, string>, userId?: string) {
  const workbench = await startWorkbench(texts, { userId })
  const { open, saves, api, props } = workbench
  const write = api.saveFile.getMockImplementation()!
  api.saveFile.mockImplementation(async (request) => {
    // Writes first and waits afterwards: the text is on disk early, and only the response is late.
    const saved = await write(request)
    await new Promise((next) => setTimeout(next, 3000))
    return saved
  })
  const documents = []
  for (const path of Object.keys(texts)) {
    documents.push(await open(path))
    saves.editFileDraft(path, 'typed')
  }
  props.activeRunId = 'r1'
  // Less than a response takes, so the saves are still unanswered when the caller goes on.
  await settle(2000)
  return { ...workbench, documents }
}

test.each([
  ['during it', 10_000],
  ['after it', 1000],
])('the disk decides after a run about a save whose response comes %s', async (_, runMs) => {
  const { documents, files, disk, props } = await startRunDuringSaves({ 'a.py': 'base', 'b.py': 'base' })
  props.executing = true
  await settle(runMs / 2)
  // The service also reports what this save has changed.
  await files.refresh('a.py')
  disk.set('a.py', 'written by the agent, who had read the base')
  await settle(runMs / 2)
  // A save answered during the run still counts as unsaved, because the agent may replace its
  // text. The request is kept until the disk can be read after the run.
  expect(documents.map(hasUnsavedText)).toEqual([true, true])
  props.executing = false
  await settle(10_000)
  const outcomes = documents.map(({ draft, content, conflict }) => ({ draft, content, conflict: conflict?.content }))
  // The agent wrote over a.py, so 'typed' was never confirmed there and meets a conflict. Nobody
  // touched b.py, so reading it confirms the save.
  expect(outcomes).toEqual([
    { draft: 'typed', content: 'base', conflict: disk.get('a.py') },
    { draft: 'typed', content: 'typed', conflict: undefined },
  ])
})

test('the disk decides about a save that ends after its panel has closed, while a run prepares to begin', async () => {
  const userId = 'closed before a run'
  const { unmount } = await startRunDuringSaves({ 'a.py': 'base' }, userId)
  unmount()
  // The response arrives with no panel left. If it gave up the kept draft, the next page would
  // show 'theirs' without a word about 'typed'.
  await settle(10_000)
  const { open } = await startWorkbench({ 'a.py': 'theirs' }, { userId })
  expect(await open('a.py')).toMatchObject({ draft: 'typed', conflict: { content: 'theirs' } })
})

test('a save that had got there without a response is not confirmed again after a run', async () => {
  const { open, saves, api, disk, props } = await startWorkbench({ 'a.py': 'base' })
  const document = await open('a.py')
  const write = api.saveFile.getMockImplementation()!
  const read = api.file.getMockImplementation()!
  const saved = new Map<string, Awaited<ReturnType<typeof write>>>()
  api.saveFile.mockImplementation(async (request) => {
    // A repeated id gets the stored answer without another write, so sending the request again
    // after the run would report success although the disk holds 'theirs'. Only a read can reveal
    // the conflict.
    const known = saved.get(request.request_id)
    if (known) return known
    saved.set(request.request_id, await write(request))
    throw Object.assign(new Error(), { status: 503 })
  })
  api.file.mockImplementation(async (path) => {
    // Slow reads leave time after the run in which a repeated save could overtake the read.
    await new Promise((next) => setTimeout(next, 3000))
    return read(path)
  })
  saves.editFileDraft('a.py', 'typed')
  await settle(1600)
  props.executing = true
  await settle(5000)
  disk.set('a.py', 'theirs')
  props.executing = false
  await settle(30_000)
  expect(document).toMatchObject({ draft: 'typed', conflict: { content: 'theirs' } })
})
