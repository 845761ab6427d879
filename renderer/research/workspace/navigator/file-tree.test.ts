/*
 * Drives the file tree through a started workbench with a mocked API: revealing directories across
 * pages, repeating failed reads, searching again after a change, and moving by keyboard around
 * deleted rows. The keyboard tests share a helper that stops in the middle of a deletion, so they
 * can press keys before and after it ends.
 */
import { expect, test, vi } from 'vitest'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { settle, startWorkbench } from '../testing/workbench-fixture'
import { isSameOrInside } from '../tree/path-rules'
import { handleWorkbenchKeydown } from './shortcuts'

test.each([
  ['on a later page', 'top/c', ['top', 'top/c'], ['top/c']],
  ['that is gone', 'top/gone', ['top'], []],
  ['that has become a file', 'top/file', ['top'], []],
])('revealing a directory %s', async (_, path, expanded, selected) => {
  const { tree, api, layout } = await startWorkbench({ 'top/a/x': '', 'top/b/x': '', 'top/c/x': '', 'top/file': '' })
  // Kept because the replacement below still needs the full listing, from which it cuts its pages.
  const list = api.tree.getMockImplementation()!
  // Each page holds one entry. As the third entry of top, top/c appears only at offset 2, so
  // revealing it has to read on.
  api.tree.mockImplementation(async (directory, offset = 0) => {
    const page = await list(directory)
    return { ...page, entries: page.entries.slice(offset, offset + 1), has_more: offset + 1 < page.entries.length }
  })
  // Starts with the navigator hidden, so the expected value shows that revealing brings it back.
  layout.navigator = null
  await tree.revealDirectory(path)
  expect({ navigator: layout.navigator, expanded_paths: layout.expanded_paths, selected: tree.selected() }).toEqual({
    navigator: 'both',
    expanded_paths: expanded,
    selected,
  })
})

test('a failed read of a known directory is repeated, and its error goes with the first success', async () => {
  const { directories, api, disk, invalidateWorkspace } = await startWorkbench({ a: '' })
  const fail = (status: number) => api.tree.mockRejectedValueOnce(Object.assign(new Error(), { status }))
  // Two failures are queued. The checks come after 4, 9 and 14 seconds: the error must outlast the
  // first two and be gone by the third.
  fail(503)
  fail(503)
  invalidateWorkspace()
  // The file is new to the listing, so finding it at the end proves that a later read succeeded.
  disk.set('b', '')
  await settle(4000)
  expect(Object.keys(directories.errors.value)).toEqual([''])
  await settle(5000)
  expect(Object.keys(directories.errors.value)).toEqual([''])
  await settle(5000)
  expect({ errors: directories.errors.value, listed: !!directories.listedEntry('b') }).toEqual({
    errors: {},
    listed: true,
  })

  fail(403)
  invalidateWorkspace()
  // Drops the refused read from the count. Zero reads in the next minute then means that a 403 is
  // not repeated.
  api.tree.mockClear()
  await settle(60_000)
  expect({ errors: Object.keys(directories.errors.value), reads: api.tree.mock.calls.length }).toEqual({
    errors: [''],
    reads: 0,
  })
})

test('without a search, a change of the workspace searches nothing', async () => {
  const { tree, invalidateWorkspace } = await startWorkbench({ a: '' })
  const search = vi.spyOn(workspaceApi, 'search').mockResolvedValue({ entries: [], truncated: false })
  invalidateWorkspace()
  await settle()
  expect(search).not.toHaveBeenCalled()

  tree.search.toggle()
  tree.search.setQuery('a')
  await settle(1000)
  invalidateWorkspace()
  await settle()
  // One search comes from typing the query, the other from the invalidation.
  expect(search.mock.calls.map(([text]) => text)).toEqual(['a', 'a'])
})

/** The rows are top, top/a, top/dir, top/dir/x, top/b, top/c and last. */
async function startDeleting(...paths: string[]) {
  const workbench = await startWorkbench({ 'top/a': '', 'top/dir/x': '', 'top/b': '', 'top/c': '', last: '' })
  const { tree, api, disk, operations, invalidateWorkspace } = workbench
  tree.toggleDirectory('top')
  tree.toggleDirectory('top/dir')
  await settle()
  // The files vanish at once but the response takes a second, so a read in between already misses
  // rows whose deletion is still running.
  api.operate.mockImplementation(async ({ request_id, path }) => {
    for (const file of [...disk.keys()]) if (isSameOrInside(file, path)) disk.delete(file)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return { request_id, status: 'completed' }
  })

  // Lets the plain target object pass the instanceof check of the key handler. As target and
  // currentTarget are the same object, the keys count as meant for the files.
  vi.stubGlobal('HTMLElement', Object)
  const target = { matches: () => false }
  /** Returns what is selected then. */
  function press(key: string): readonly string[] {
    const event = { key, target, currentTarget: target, preventDefault() {}, stopPropagation() {} }
    handleWorkbenchKeydown(workbench, event as unknown as KeyboardEvent, { pickFiles: vi.fn(), openMenu: vi.fn() })
    return tree.selected()
  }
  // The first path is selected plainly and the others are added with Ctrl.
  paths.forEach((path, at) => tree.select(path, { ctrlKey: at > 0 } as MouseEvent))
  press('Delete')
  void operations.runFileOperation()
  // Half of the response time passes, so the helper returns while the deletion is under way.
  await settle(500)
  return {
    ...workbench,
    press,
    /** The tree is read again before the response. */
    async end() {
      invalidateWorkspace()
      await settle(5000)
    },
  }
}

test.each([
  { deleted: ['top/b'], key: 'ArrowDown', row: 'top/c' },
  { deleted: ['top/b'], key: 'ArrowUp', row: 'top/dir/x' },
  { deleted: ['top/a', 'top/c', 'top/b'], key: 'ArrowDown', row: 'last' },
  { deleted: ['top/dir', 'top/dir/x'], key: 'ArrowUp', row: 'top/a' },
  { deleted: ['last'], key: 'ArrowDown', row: 'top/c' },
  { deleted: ['top'], key: 'ArrowDown', row: 'last' },
])('after $deleted was deleted, $key leads to $row', async ({ deleted, key, row }) => {
  const { press, end } = await startDeleting(...deleted)
  await end()
  // Nothing is selected after the deletion, so this key does nothing and the next one has only the
  // remembered position to start from.
  expect(press('Delete')).toEqual([])
  expect(press(key)).toEqual([row])
})

test('the arrow keys also go on from a row to which the user comes back while it is deleted', async () => {
  const { press, end } = await startDeleting('top/b')
  press('ArrowDown')
  expect(press('ArrowUp')).toEqual(['top/b'])
  await end()
  expect(press('ArrowDown')).toEqual(['top/c'])
})

test('the arrow keys start at the first row when the chosen one was deleted elsewhere, and after Escape', async () => {
  const { disk, invalidateWorkspace, press, end } = await startDeleting('top/b')
  await end()
  expect(press('ArrowDown')).toEqual(['top/c'])
  // This row goes without a deletion from the workbench, so no position is remembered for it.
  disk.delete('top/c')
  invalidateWorkspace()
  await settle()
  expect(press('ArrowDown')).toEqual(['top'])
  press('Escape')
  expect(press('ArrowDown')).toEqual(['top'])
})
