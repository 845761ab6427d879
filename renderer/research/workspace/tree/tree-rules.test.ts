/*
 * Tests the rules behind the file tree: which directories take new entries, which entries can be
 * dragged, which names are valid, how paths collapse, how pages merge and how a click changes the
 * selection. Entries and pages are built in memory, so no component is mounted.
 */
import { expect, test } from 'vitest'
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { mergeDirectoryPages } from './directory-pages'
import { collapseNestedPaths, isDraggableEntry, isUnwritableTargetDirectory, isValidEntryName } from './path-rules'
import { directory, file, page } from './testing/entries'
import { applyTreeSelection, visibleTreeOrder } from './tree-selection'

const KNOWN: WorkspaceEntry[] = [
  directory('Skills/CustomSkills', { read_only: true }),
  directory('locked', { read_only: true }),
  directory('half', { incomplete: true }),
]

test.each([
  ['', false],
  ['Skills', true],
  ['Skills/Other', true],
  ['Skills/YuneSkills/yune-data', true],
  ['Skills/CustomSkills', true],
  ['Skills/CustomSkills/mine', false],
  ['Skills2', false],
  ['locked/inside', true],
  ['half/inside', true],
])('"%s" is closed to new entries: %s', (path, closed) => {
  // The lookup knows only the three entries above, so Skills2 and Skills/YuneSkills/yune-data are
  // judged without an entry of their own. A read-only parent closes locked/inside, yet
  // Skills/CustomSkills/mine stays open although its parent is read-only too.
  expect(isUnwritableTargetDirectory(path, (asked) => KNOWN.find((entry) => entry.path === asked))).toBe(closed)
})

test('protected, read-only and unfinished entries cannot be dragged', () => {
  const fixed = [...KNOWN, file('AGENTS.md'), file('Skills/YuneSkills/a.md'), file('a', { operation_pending: true })]
  expect([...fixed, file('uploads/a.csv')].filter(isDraggableEntry)).toEqual([file('uploads/a.csv')])
})

test('a name cannot lead out of its directory', () => {
  const names = [' ', ' .. ', '.', 'a/b', 'a\\b', 'a\tb', ' 报告 v2.md ', '..a']
  expect(names.filter(isValidEntryName)).toEqual([' 报告 v2.md ', '..a'])
})

test('nested and repeated paths collapse, in visible order', () => {
  // a/x goes because a is there, but ab stays: sharing first letters does not make it nested. The
  // root path is dropped, and y and z, which the visible order lacks, come last and sorted.
  expect(collapseNestedPaths(['a/x', 'a', 'z', 'ab', '', 'y', 'a'], ['ab', 'a'])).toEqual(['ab', 'a', 'y', 'z'])
})

test('pages merge only when they show one state of one directory', () => {
  const first = page('d', [file('d/a'), file('d/b')], { revision: '1', has_more: true })
  const second = page('d', [file('d/a', { read_only: true }), file('d/c')], { revision: '1' })
  // The later d/a replaces the earlier one but keeps its place in the list.
  expect(mergeDirectoryPages('d', [first, second])).toEqual(
    page('d', [file('d/a', { read_only: true }), file('d/b'), file('d/c')], { revision: '1' }),
  )
  // A missing revision counts as a change when the first page had one.
  for (const revision of ['2', undefined]) {
    expect(() => mergeDirectoryPages('d', [first, { ...second, revision }])).toThrow('目录在读取期间已变化')
  }
  expect(() => mergeDirectoryPages('other', [first])).toThrow('目录读取结果归属不一致。')
})

test('the visible order skips hidden entries and the inside of unfinished directories', () => {
  const trees = {
    '': page('', [directory('.git'), directory('a'), directory('half', { incomplete: true }), directory('toString')]),
    a: page('a', [file('a/.env'), file('a/x')]),
    half: page('half', [file('half/y')]),
  }
  // half is listed but not entered, although it is expanded and has a page. toString is expanded
  // without a page and adds only itself.
  expect(visibleTreeOrder(trees, ['a', 'half', 'toString'])).toEqual(['a', 'a/x', 'half', 'toString'])
})

test.each([
  ['a plain click', 'b', 'b', 'd', {}, ['d'], 'd'],
  ['Ctrl on a selected path', 'b', 'b', 'a', { ctrlKey: true }, [], 'a'],
  ['Shift, backwards from the anchor', 'd', 'a', 'b', { shiftKey: true }, ['b', 'c', 'd'], 'd'],
  ['Shift and Meta', 'c', 'c', 'd', { shiftKey: true, metaKey: true }, ['a', 'c', 'd'], 'c'],
  ['Shift with a hidden anchor', 'gone', 'c', 'd', { shiftKey: true }, ['c', 'd'], 'c'],
  ['Shift with a hidden anchor and focus', 'gone', 'gone', 'd', { shiftKey: true }, ['d'], 'd'],
])('selection: %s', (_, anchorPath, focusedPath, path, keys, selectedPaths, anchor) => {
  // Each case starts with only a selected. In the last case neither the anchor nor the focus is
  // visible, so Shift acts like a plain click.
  const before = { selectedPaths: ['a'], anchorPath, focusedPath }
  expect(applyTreeSelection(before, path, ['a', 'b', 'c', 'd'], keys)).toEqual({
    selectedPaths,
    focusedPath: path,
    anchorPath: anchor,
  })
})
