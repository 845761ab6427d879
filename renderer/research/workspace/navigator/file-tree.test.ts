import { expect, test } from 'vitest'
import { startWorkbench } from '../testing/workbench-fixture'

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
