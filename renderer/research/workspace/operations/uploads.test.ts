import { expect, test, vi } from 'vitest'
import * as client from '@/renderer/research/foundation/endpoints/upload-client'
import type { WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { settle, startWorkbench } from '../testing/workbench-fixture'

vi.mock(import('@/renderer/research/foundation/endpoints/upload-client'), async (original) => ({
  ...(await original()),
  fetchUploadLimits: vi.fn(async () => client.DEFAULT_UPLOAD_LIMITS),
  createUpload: vi.fn(async ({ name }) => ({ id: name, status: 'pending' }) as WorkspaceUpload),
  fetchUpload: vi.fn(),
  uploadFileContent: vi.fn(),
}))

const user = vi.hoisted(() => ({ hasActed: false }))
vi.mock('@/renderer/utils/note-press', () => ({ notePress: () => () => user.hasActed }))

async function uploadOne() {
  const workbench = await startWorkbench({ 'uploads/a.csv': 'a', b: 'b' })
  let finishSending = (_: WorkspaceUpload) => {}
  const transfer = { abort: vi.fn() }
  vi.mocked(client.uploadFileContent).mockImplementation((_id, _file, _onProgress, onRequest) => {
    onRequest?.(transfer as unknown as XMLHttpRequest)
    return new Promise((resolve) => (finishSending = resolve))
  })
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

test.each(['pending', 'failed', undefined] as const)(
  'an upload that broke off is sent again on a press when the service calls it %s',
  async (status) => {
    if (!status) vi.mocked(client.createUpload).mockResolvedValueOnce(null)
    const { uploads, finish } = await uploadOne()
    const row = uploads.rows.at(-1)!
    expect(row.error).toBe(status ? undefined : '服务端正在确认文件保存状态。')
    if (status) {
      vi.mocked(client.fetchUpload).mockResolvedValue({ id: 'a.csv', status } as WorkspaceUpload)
      Object.assign(row, { status: 'uncertain' })
    }
    const requests = () => vi.mocked(client.createUpload).mock.calls.map(([{ request_id }]) => request_id)
    vi.mocked(client.uploadFileContent).mockClear()
    void uploads.transfer(row)
    await settle()
    expect(vi.mocked(client.uploadFileContent)).toHaveBeenCalledOnce()
    expect(requests().at(-1)).toBe(row.request_id)
    await finish()
    expect(row).toMatchObject({ status: 'ready', error: undefined })
  },
)

test('signing out ends an upload', async () => {
  const { transfer, unmount } = await uploadOne()
  unmount()
  endLogin()
  expect(transfer.abort).toHaveBeenCalledOnce()
})
