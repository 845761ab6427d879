/*
 * Runs `useUploadDrafts` against a spied upload client and fake timers, with a reactive `page` in
 * place of the message store. `attach` starts the composable and uploads the named files; their
 * content then hangs in `transfers` until a test calls `finish` with the record the service would
 * return. `states` reads what was reported to the store, `saved` what the composable shows, so the
 * tests can tell the two apart when another scope is shown. The login ends after each test, which
 * aborts what is still under way.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { replaceUploads, type UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import * as client from '@/renderer/research/foundation/endpoints/upload-client'
import type { WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { useUploadDrafts } from './use-upload-drafts'

// With `spy` the module keeps its real code, so `WorkspaceUploadError`, `ifForgotten` and the
// default limits work as usual; only the functions given a mock below are replaced.
vi.mock('@/renderer/research/foundation/endpoints/upload-client', { spy: true })

/** Content transfers in flight, by file name, which is also the upload's id. */
const transfers = new Map<string, { finish(record: WorkspaceUpload): void; abort: () => void }>()
const ready = (id: string): WorkspaceUpload => ({ id, status: 'ready', reference: { kind: 'file', path: `up/${id}` } })
/**
 * Runs pending promise callbacks without moving the clock, so no 500 ms status read comes due.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)

const notify = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  transfers.clear()
  vi.mocked(client.fetchUploadLimits).mockResolvedValue(client.DEFAULT_UPLOAD_LIMITS)
  // The `pending` status is what makes `transferUpload` go on to send the content.
  vi.mocked(client.createUpload).mockImplementation(async ({ name }) => ({ id: name, status: 'pending' }))
  vi.mocked(client.deleteUpload).mockResolvedValue()
  vi.mocked(client.uploadFileContent).mockImplementation(
    (id, _file, _onProgress, onRequest) =>
      new Promise((finish) => {
        // `abort` only records the call and leaves the promise open, so a test can still deliver a
        // result after the abort.
        const transfer = { finish, abort: vi.fn() }
        transfers.set(id, transfer)
        onRequest?.(transfer as unknown as XMLHttpRequest)
      }),
  )
})
afterEach(() => {
  endLogin()
  vi.useRealTimers()
})

async function attach(...names: string[]) {
  const page = reactive({
    scopeKey: 'one',
    stored: {} as Record<string, readonly UploadDraft[]>,
    links: {} as Record<string, string>,
  })
  const uploads = effectScope().run(() =>
    useUploadDrafts({
      scopeKey: () => page.scopeKey,
      stored: () => page.stored[page.scopeKey],
      isBlocked: () => false,
      referenceCount: () => 0,
      caret: () => 0,
      // The scope is read when the reporter is made, but its link only when a list is reported. A
      // list from a draft that has since become a conversation thus lands in that conversation.
      reporter() {
        const { scopeKey } = page
        return (drafts, before) => {
          const place = page.links[scopeKey] ?? scopeKey
          page.stored[place] = replaceUploads(page.stored[place] ?? [], before, drafts)
        }
      },
      openPicker() {},
      notify,
    }),
  )!
  // Until the limits have been read `isReady` is false, and `upload` would return without doing
  // anything.
  await uploads.start()
  uploads.upload(names.map((name) => new File(['x'], name)))
  await settle()
  const saved = () => uploads.saved.map(({ reference }) => reference?.path)
  return {
    page,
    uploads,
    saved,
    states: (scope = page.scopeKey) => (page.stored[scope] ?? []).map(({ name, status }) => `${name} ${status}`),
  }
}

test('two files travel at a time; a removed one is aborted, deleted and never attached', async () => {
  const { uploads, saved, states } = await attach('a', 'b', 'c', 'd')
  expect(states()).toEqual(['a uploading', 'b uploading', 'c preparing', 'd preparing'])
  // `c` goes first so that `b` keeps index 1. It never started and has no `upload_id`, hence the
  // single `deleteUpload` call, for `b`.
  await uploads.remove(uploads.drafts[2])
  await uploads.remove(uploads.drafts[1])
  expect(transfers.get('b')!.abort).toHaveBeenCalled()
  expect(client.deleteUpload).toHaveBeenCalledExactlyOnceWith('b')
  // The late result for `b` is dropped because its signal is aborted. The worker freed by `a`
  // skips `c`, whose file is gone, and starts `d`.
  for (const id of ['a', 'b']) transfers.get(id)!.finish(ready(id))
  await settle()
  expect(states()).toEqual(['a ready', 'd uploading'])
  expect(saved()).toEqual(['up/a'])
  expect(transfers.has('c')).toBe(false)
})

test('a save that never ends becomes uncertain, and a status query finishes it without sending again', async () => {
  const { uploads, saved, states } = await attach('a')
  vi.mocked(client.fetchUpload).mockResolvedValue({ id: 'a', status: 'saving' })
  transfers.get('a')!.finish({ id: 'a', status: 'saving' })
  // 60 reads, 500 ms apart, make 30,000 ms; the record is still `saving` after the last one, so
  // the transfer gives up.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(states()).toEqual(['a uncertain'])
  transfers.clear()
  vi.mocked(client.fetchUpload).mockResolvedValue(ready('a'))
  uploads.retry(uploads.drafts[0])
  // The second call returns at once, as a transfer for this id is already registered.
  uploads.retry(uploads.drafts[0])
  await settle()
  expect({ saved: saved(), size: transfers.size }).toEqual({ saved: ['up/a'], size: 0 })
})

test('an upload that the service has forgotten begins anew, or asks for its file if that has gone', async () => {
  const { page, saved, states } = await attach('a')
  vi.mocked(client.fetchUpload).mockRejectedValue(new client.WorkspaceUploadError('UPLOAD_NOT_FOUND', { status: 404 }))
  transfers.get('a')!.finish({ id: 'a', status: 'saving' })
  // The first status read comes after 500 ms and finds the upload forgotten. The file is still
  // held, so a new record is created and the content is sent again under the same id.
  await vi.advanceTimersByTimeAsync(500)
  transfers.get('a')!.finish(ready('a'))
  await settle()
  expect(saved()).toEqual(['up/a'])

  // With an `upload_id`, `restore` queries this draft by itself. The record is created anew, but
  // no file is held for it, so it ends as `reselect`.
  page.stored.two = [{ request_id: 'r', upload_id: 'old', name: 'b', size: 1, status: 'uncertain', progress: 0 }]
  page.scopeKey = 'two'
  await nextTick()
  await settle()
  expect(states()).toEqual(['b reselect'])
})

test('files travel on while another conversation is shown, whose own stored uploads stay', async () => {
  const { page, uploads, saved, states } = await attach('a', 'b', 'c')
  page.stored.two = [{ request_id: 'r', name: 'theirs', size: 1, status: 'preparing', progress: 0 }]
  page.scopeKey = 'two'
  await nextTick()
  // Finishing `a` frees a worker, which starts `c` although its message is not shown.
  transfers.get('a')!.finish(ready('a'))
  await settle()
  expect({ shown: states(), left: states('one') }).toEqual({
    shown: ['theirs reselect'],
    left: ['a ready', 'b uploading', 'c uploading'],
  })
  expect(saved()).toEqual([])

  // The stored request ids lead back to the attachments still under way, so `b` and `c` go on
  // instead of being restored.
  page.scopeKey = 'one'
  await nextTick()
  transfers.get('b')!.finish(ready('b'))
  await settle()
  expect({ saved: saved(), pending: uploads.pending.map(({ name }) => name) }).toEqual({
    saved: ['up/a', 'up/b'],
    pending: ['c'],
  })
  endLogin()
  expect(transfers.get('c')!.abort).toHaveBeenCalledOnce()
})

test.each([true, false])(
  'the files of a draft and of its conversation, opened before the draft became it, all arrive; seen meanwhile: %s',
  async (isShown) => {
    const { page, uploads, saved, states } = await attach('a', 'b')
    page.scopeKey = 'two'
    await nextTick()
    // `c` starts although `a` and `b` are both travelling, since each `upload` call has workers of
    // its own.
    uploads.upload([new File(['x'], 'c')])
    await settle()
    if (!isShown) page.scopeKey = 'three'
    await nextTick()

    // The draft becomes the conversation: its uploads join the stored list, and later reports from
    // `one` go to `two`. If `two` is shown, the joined ids trigger the merge at once; otherwise it
    // happens when `two` is opened again.
    page.links.one = 'two'
    page.stored.two = [...page.stored.two, ...page.stored.one]
    transfers.get('c')!.finish(ready('c'))
    await settle()
    transfers.get('a')!.finish(ready('a'))
    await settle()
    page.scopeKey = 'two'
    await nextTick()
    await settle()
    transfers.get('b')!.finish(ready('b'))
    await settle()
    expect({ saved: saved().sort(), stored: states('two').sort() }).toEqual({
      saved: ['up/a', 'up/b', 'up/c'],
      stored: ['a ready', 'b ready', 'c ready'],
    })
  },
)

test('a file that joins the message later is shown, so that it does not hold the message back unseen', async () => {
  const { page, uploads, states } = await attach()
  // The scope key stays the same, so only the unknown request id makes the watcher load the list
  // again.
  page.stored.one = [{ request_id: 'r', name: 'left', size: 1, status: 'uploading', progress: 0 }]
  await nextTick()
  expect(states()).toEqual(['left reselect'])
  await uploads.remove(uploads.pending[0])
  await nextTick()
  expect(uploads.pending).toEqual([])
})

test('the limits are read until the service gives or refuses them', async () => {
  const { fetchUploadLimits } = client
  vi.mocked(fetchUploadLimits)
    .mockClear()
    .mockRejectedValueOnce(new client.WorkspaceUploadError(undefined, { status: 503 }))
  // Not awaited yet: `attach` waits for the pause after the 503, which ends only when the clock is
  // moved.
  const waiting = attach('a')
  await vi.advanceTimersByTimeAsync(1000)
  expect((await waiting).states()).toEqual(['a uploading'])
  expect(notify).not.toHaveBeenCalledWith(expect.stringContaining('失败'))

  vi.mocked(fetchUploadLimits).mockRejectedValue(new client.WorkspaceUploadError(undefined, { status: 403 }))
  const { uploads } = await attach()
  await vi.advanceTimersByTimeAsync(60_000)
  // Two reads for the first `attach`, 503 and then success, and one for the second: a 403 is
  // final, so the minute brings no more.
  expect({ isReady: uploads.isReady, reads: vi.mocked(fetchUploadLimits).mock.calls.length }).toEqual({
    isReady: false,
    reads: 3,
  })
})

test('a file that no reference can name is refused before it is sent', async () => {
  // One name that cannot be referred to refuses the whole selection, so `a.csv` is not attached
  // either.
  const { states } = await attach('a.csv', '.env')
  expect({ states: states(), lastCall: notify.mock.lastCall }).toEqual({
    states: [],
    lastCall: [expect.stringContaining('“.env”')],
  })
})
