/*
 * Checks loading, migrating, saving and clearing of layouts against a stubbed page storage. Most
 * tests write a raw entry through `load`, then look at the returned layout and at what the storage
 * holds afterwards. The last one makes the storage throw, to show that saving and clearing still
 * take effect.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { loadWorkbenchLayout, saveWorkbenchLayout } from './layout-storage'
import { clearWorkbenchLayout } from './stored-layouts'

/**
 * The user id `u/1` appears percent-encoded in the key, while the tests pass it to the functions
 * as it is.
 */
const KEY = 'yune-next.workbench.v1:u%2F1:s'
const file = (id: string, fields = {}) => ({ kind: 'file', id, ...fields })
const skill = (folder: string) => `Skills/YuneSkills/${folder}/SKILL.md`
const collapsed = (files: boolean, factors: boolean, strategies: boolean) => ({
  navigator: 'both',
  navigator_collapsed: { files, factors, strategies },
})

/**
 * The defaults make a minimal valid layout, and `state` is spread last so that a case can override
 * them. An `open` of undefined vanishes in the JSON, which tests a missing field.
 */
function load(state: object, version: unknown = 3) {
  stubPage({ [KEY]: JSON.stringify({ version, state: { open: true, navigator: 'both', ...state } }) })
  return loadWorkbenchLayout('u/1', 's')
}
afterEach(() => vi.unstubAllGlobals())

// Each case breaks one thing in a layout that would otherwise load; the padded one fails by its
// size alone.
test.each([
  [{ open: undefined }, 3],
  [{}, 4],
  [{}, '3'],
  [{ navigator: 'artifacts' }, 3],
  [{ padding: 'x'.repeat(2 ** 20) }, 3],
])('unusable layout %#', (state, version) => {
  expect(load(state, version)).toBeUndefined()
})

// Expected values are partial. In the skill case the old and new folder names become one path, so
// two tabs turn into one and the active key follows. In the last case no tab survives, so the
// active key becomes null.
test.each([
  [2, { navigator: 'artifacts' }, collapsed(true, false, false)],
  [
    1,
    { navigator: 'files', tabs: [file('a'), { kind: 'factor', id: 'f' }] },
    { ...collapsed(false, false, false), tabs: [file('a')] },
  ],
  [
    3,
    { navigator: null, navigator_collapsed: { factors: true } },
    { ...collapsed(false, true, false), navigator: null },
  ],
  [3, { width: 5000, navigator_width: 100 }, { width: 1600, navigator_width: 160 }],
  [3, { navigator_split_ratio: 0.5 }, { navigator_pane_ratios: { files: 0.5, factors: 0.25, strategies: 0.25 } }],
  [
    3,
    { tabs: [file(skill('velko-data')), file(skill('yune-data'))], active_key: `personal:file:${skill('velko-data')}` },
    { tabs: [file(skill('yune-data'))], active_key: `personal:file:${skill('yune-data')}` },
  ],
  [
    3,
    {
      tabs: [file('../a'), file('a', { path: 'b' }), file('c', { title: '' }), { kind: 'strategy', id: 's' }],
      active_key: 'personal:file:a',
    },
    { tabs: [], active_key: null },
  ],
])('layout %# is migrated and written back', (version, state, expected) => {
  const layout = load(state, version)
  expect(layout).toMatchObject(expected)
  // Every state here lacks a complete `navigator_collapsed`, so normalising changes it and forces
  // the write, even in the case about widths.
  expect(JSON.parse(localStorage.getItem(KEY)!)).toEqual({ version: 3, state: layout })
})

// Without a reuse version the folder must end in the source run's id; with version 1 the topic
// folder that holds the file is kept instead.
test.each([
  ['artifacts/2026-01-05/r1', undefined, true],
  ['artifacts/2026-01-05/r2', undefined, false],
  ['artifacts/2026-01-05/topic', 1, true],
  ['artifacts/2026-01-05/r1', 1, false],
])('the task folder %s with reuse version %s', (task_dir, artifact_reuse_version, isKept) => {
  const fields = {
    task_dir,
    artifact_reuse_version,
    source_run_id: 'r1',
    source_session_id: 's',
    content: 'not stored',
  }
  const [tab] = load({ tabs: [file('artifacts/2026-01-05/topic/a.py', fields)] })!.tabs
  expect(tab.task_dir).toBe(isKept ? task_dir : undefined)
  expect(tab).not.toHaveProperty('content')
})

test('a storage that refuses changes falls back to memory', () => {
  const layout = load({})!
  const refuse = () => {
    throw new Error('refused')
  }
  // Replaced only after the first load, so the width of 700 can come back from memory alone.
  localStorage.setItem = refuse
  localStorage.removeItem = refuse
  saveWorkbenchLayout('u/1', 's', { ...layout, width: 700 })
  expect(loadWorkbenchLayout('u/1', 's')?.width).toBe(700)
  // The old entry is still in the storage because removing it throws, yet it must not come back
  // after clearing.
  clearWorkbenchLayout('u/1', 's')
  expect(loadWorkbenchLayout('u/1', 's')).toBeUndefined()
})
