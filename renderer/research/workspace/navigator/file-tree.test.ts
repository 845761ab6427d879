import { expect, test, vi } from 'vitest'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { settle, startWorkbench } from '../testing/workbench-fixture'

test.each([
  ['on a later page', 'top/c', ['top', 'top/c'], ['top/c']],
  ['that is gone', 'top/gone', ['top'], []],
  ['that has become a file', 'top/file', ['top'], []],
])('revealing a directory %s', async (_, path, expanded, selected) => {
  const { tree, api, layout } = await startWorkbench({ 'top/a/x': '', 'top/b/x': '', 'top/c/x': '', 'top/file': '' })
  const list = api.tree.getMockImplementation()!
  api.tree.mockImplementation(async (directory, offset = 0) => {
    const page = await list(directory)
    return { ...page, entries: page.entries.slice(offset, offset + 1), has_more: offset + 1 < page.entries.length }
  })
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
  fail(503)
  fail(503)
  invalidateWorkspace()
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
  expect(search.mock.calls.map(([text]) => text)).toEqual(['a', 'a'])
})
