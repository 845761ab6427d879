/*
 * Runs uploads through a mounted workbench whose upload client is replaced by mocks, so that each
 * test decides when sending ends. `uploadOne` starts an upload and leaves it hanging until
 * `finish` is called; in between, a test can close the panel, open another file or sign out. The
 * mocks and the `user` flag are shared by all tests, so call counts are cleared and the flag is
 * reset where a test depends on them.
 */
import { expect, test, vi } from 'vitest'
import * as client from '@/renderer/research/foundation/endpoints/upload-client'
import type { WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { settle, startWorkbench } from '../testing/workbench-fixture'

// The real exports stay in place except for these four functions. The file name doubles as the
// upload id, which lets a test tell from the id which file was sent.
vi.mock(import('@/renderer/research/foundation/endpoints/upload-client'), async (original) => ({
  ...(await original()),
  fetchUploadLimits: vi.fn(async () => client.DEFAULT_UPLOAD_LIMITS),
  createUpload: vi.fn(async ({ name }) => ({ id: name, status: 'pending' }) as WorkspaceUpload),
  fetchUpload: vi.fn(),
  uploadFileContent: vi.fn(),
}))

/**
 * `vi.mock` is moved above ordinary declarations, so the flag its factory uses has to be hoisted
 * as well.
 */
const user = vi.hoisted(() => ({ hasActed: false }))
vi.mock('@/renderer/utils/note-press', () => ({ notePress: () => () => user.hasActed }))

async function uploadOne() {
  const workbench = await startWorkbench({ 'uploads/a.csv': 'a', b: 'b' })
  // Does nothing until `uploadFileContent` is called; each call then replaces it, so `finish`
  // always ends the latest transfer.
  let finishSending = (_: WorkspaceUpload) => {}
  const transfer = { abort: vi.fn() }
  vi.mocked(client.uploadFileContent).mockImplementation((_id, _file, _onProgress, onRequest) => {
    onRequest?.(transfer as unknown as XMLHttpRequest)
    return new Promise((resolve) => (finishSending = resolve))
  })
  // Not awaited, because the content upload stays open until `finish` is called.
  void workbench.uploads.uploadWorkspaceFiles([new File(['a'], 'a.csv')])
  await settle()
  const finish = async () => {
    finishSending({ status: 'ready', reference: { kind: 'file', path: 'uploads/a.csv' } } as WorkspaceUpload)
    await settle()
  }
  return { ...workbench, transfer, finish }
}

test('an upload opens its file, unless its panel has closed: then the next panel only lists it', async () => {
  const shown = await uploadOne()
  await shown.finish()
  expect(shown.tabIds()).toEqual(['uploads/a.csv'])

  const left = await uploadOne()
  left.unmount()
  const next = left.remount()
  await settle()
  // Forgets the loads made by mounting, so the check for 'uploads' below can only be met by a load
  // after the upload ended.
  left.api.tree.mockClear()
  await left.finish()
  expect(left.transfer.abort).not.toHaveBeenCalled()
  expect(next.uploads.rows.at(-1)).toMatchObject({ name: 'a.csv', status: 'ready' })
  expect(left.api.tree.mock.calls.map(([path]) => path)).toContain('uploads')
  expect(next.layout.tabs).toEqual([])
})

test('an upload opens its file behind when the user has turned to another one', async () => {
  const { open, tabs, tree, tabIds, finish } = await uploadOne()
  await open('b')
  user.hasActed = true
  await finish()
  // Reset before the assertions, so a failing one cannot leave the flag set for later tests.
  user.hasActed = false
  expect({ tabIds: tabIds(), front: tabs.active.value?.id, selected: tree.selected() }).toEqual({
    tabIds: ['b', 'uploads/a.csv'],
    front: 'b',
    selected: ['b'],
  })
})

test('a finished upload is shown until its panel closes, one that ends later once more', async () => {
  const { unmount, remount, finish } = await uploadOne()
  const shownNext = () => remount().uploads.rows.map(({ name }) => name)
  unmount()
  await finish()
  expect(shownNext()).toEqual(['a.csv'])
  unmount()
  expect(shownNext()).toEqual([])
})

test.each(['pending', 'failed', 'forgotten', undefined] as const)(
  'an upload that broke off is sent again on a press when the service calls it %s',
  async (status) => {
    // Without an answer to the creation, the row already carries an error, so this case skips the
    // manual setup below.
    if (!status) vi.mocked(client.createUpload).mockResolvedValueOnce(null)
    const { uploads, finish } = await uploadOne()
    const row = uploads.rows.at(-1)!
    expect(row.error).toBe(status ? undefined : '服务端正在确认文件保存状态。')
    if (status) {
      const forgotten = new client.WorkspaceUploadError('UPLOAD_NOT_FOUND', { status: 404 })
      const found = vi.mocked(client.fetchUpload).mockResolvedValue({ id: 'a.csv', status } as WorkspaceUpload)
      if (status === 'forgotten') found.mockRejectedValue(forgotten)
      // The first transfer is still hanging, so the broken-off state is set by hand.
      Object.assign(row, { status: 'uncertain' })
    }
    const requests = () => vi.mocked(client.createUpload).mock.calls.map(([{ request_id }]) => request_id)
    // Only the repeated sending may count towards the single call expected below.
    vi.mocked(client.uploadFileContent).mockClear()
    void uploads.transfer(row)
    await settle()
    expect(vi.mocked(client.uploadFileContent)).toHaveBeenCalledOnce()
    // Holds whether or not the upload is created anew: the last creation must carry the row's own
    // request id.
    expect(requests().at(-1)).toBe(row.request_id)
    await finish()
    expect(row).toMatchObject({ status: 'ready', error: undefined })
  },
)

test('chosen files are listed at once and read right before they are sent; a removed one holds up no other', async () => {
  const { uploads } = await startWorkbench({})
  vi.mocked(client.uploadFileContent)
    .mockClear()
    .mockReturnValue(new Promise(() => {}))
  /** Two of them are more than the memory takes at once. Their drive is slow. */
  const slowFile = (name: string) => {
    let finish = (_: ArrayBuffer) => {}
    const arrayBuffer = vi.fn(() => new Promise<ArrayBuffer>((resolve) => (finish = resolve)))
    const file = new File(['on disk'], name)
    // Reports 20 MiB without allocating it, so two files count as 40 MiB.
    Object.defineProperties(file, { size: { value: 20 * 2 ** 20 }, arrayBuffer: { value: arrayBuffer } })
    return { file, arrayBuffer, finish: () => finish(new TextEncoder().encode('copy').buffer) }
  }
  const [a, b, c] = ['a', 'b', 'c'].map(slowFile)
  const reads = () => [a, b, c].map(({ arrayBuffer }) => arrayBuffer.mock.calls.length)

  void uploads.uploadWorkspaceFiles([a.file, b.file, c.file])
  const rows = [...uploads.rows]
  // Taken before anything is awaited: all three rows exist, but only the first read has begun.
  expect({ names: rows.map(({ name }) => name), reads: reads() }).toEqual({ names: ['a', 'b', 'c'], reads: [1, 0, 0] })
  await settle()
  expect(reads()).toEqual([1, 1, 0])
  vi.spyOn(client, 'deleteUpload').mockResolvedValue()
  // The first file never finishes reading, so the third can start only because the removed one no
  // longer holds it up.
  await uploads.removeUploadRow(rows[1])
  await settle()
  expect(rows[1].error).toBeUndefined()
  expect(reads()).toEqual([1, 1, 1])

  c.finish()
  await settle()
  // The first call must be for 'c', the only file whose read was finished. Its text is 'copy'
  // rather than 'on disk', which shows that the bytes read beforehand are what is sent.
  const [[id, sent]] = vi.mocked(client.uploadFileContent).mock.calls
  expect({ id, text: await sent.text() }).toEqual({ id: 'c', text: 'copy' })
})

test('signing out ends an upload', async () => {
  const { transfer, unmount } = await uploadOne()
  // Closing the panel alone leaves the transfer running, so the one abort comes from ending the
  // login.
  unmount()
  endLogin()
  expect(transfer.abort).toHaveBeenCalledOnce()
})
