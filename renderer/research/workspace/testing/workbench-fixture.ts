/*
 * Runs the workbench model without a component, inside an effect scope, with the workspace API's
 * methods replaced by spies over a map from path to text. Saves write to that map and later reads,
 * listings and revisions come from it, so a test can change `disk` to act as another writer. Time
 * is faked, so responses and timers advance only through `settle`. Everything is undone when the
 * test finishes.
 */
import { onTestFinished, vi } from 'vitest'
import { effectScope, shallowReactive } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { endLogin } from '@/renderer/shell/auth/login-signal'
import { nameOf } from '../paths'
import { parentPath, pathPrefixes } from '../tree/path-rules'
import { useWorkbench } from '../use-workbench'
import type { WorkbenchProps } from '../workbench-props'

const httpError = (status: number) => Object.assign(new Error(), { status })

/** Lets pending responses and watchers run, and advances the fake clock. */
export const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

/** The workbench's model over an in-memory workspace, whose etags are "etag:" and the text. */
export async function startWorkbench(texts: Record<string, string>, initial: Partial<WorkbenchProps> = {}) {
  // Nobody finds the texts that another test has kept.
  stubPage({ userid: initial.userId ?? randomUuid() })
  vi.useFakeTimers()
  const disk = new Map(Object.entries(texts))
  const marks = new Map<string, Partial<WorkspaceEntry>>()

  function read(path: string) {
    const content = disk.get(path)
    // An empty text is still a file; only a path that is not in the map gives 404.
    if (content === undefined) throw httpError(404)
    return { path, content, etag: `etag:${content}`, revision: content }
  }
  const entryOf = (path: string): WorkspaceEntry => ({
    path,
    name: nameOf(path),
    type: disk.has(path) ? 'file' : 'directory',
    ...marks.get(path),
  })
  // Directories exist only as prefixes of file paths, so one disappears with its last file. The
  // set lists a directory once, however many files share it.
  const list = (directory: string) =>
    [...new Set([...disk.keys()].flatMap(pathPrefixes))].filter((path) => parentPath(path) === directory).map(entryOf)

  const api = {
    tree: vi
      .spyOn(workspaceApi, 'tree')
      .mockImplementation(async (path = '') => ({ path, entries: list(path), has_more: false })),
    fileEntry: vi.spyOn(workspaceApi, 'fileEntry').mockImplementation(async (path) => entryOf(path)),
    treeRevisions: vi.spyOn(workspaceApi, 'treeRevisions').mockResolvedValue({ revisions: [] }),
    fileRevisions: vi.spyOn(workspaceApi, 'fileRevisions').mockImplementation(async (paths) => ({
      revisions: paths.map((path) => ({ path, status: disk.has(path) ? 'file' : 'missing', revision: disk.get(path) })),
    })),
    file: vi.spyOn(workspaceApi, 'file').mockImplementation(async (path) => read(path)),
    saveFile: vi.spyOn(workspaceApi, 'saveFile').mockImplementation(async ({ path, content, base_etag }) => {
      // With "a" on disk, a save based on "etag:a" passes. Once a test sets the text to "b", the
      // same save fails with 409, and a deleted file fails with 404 inside `read`.
      if (base_etag !== read(path).etag) throw httpError(409)
      disk.set(path, content)
      return read(path)
    }),
    operate: vi
      .spyOn(workspaceApi, 'operate')
      .mockImplementation(async ({ request_id }) => ({ request_id, status: 'completed' })),
  }

  const props = shallowReactive<WorkbenchProps>({ userId: '7', sessionId: 's1', open: true, ...initial })
  let scope = effectScope()
  const mount = () => scope.run(() => useWorkbench(props))!
  const model = mount()
  // Reads `scope` when the test ends, so after a remount it stops the newer one. The scope stops
  // first, while the spies and fake timers are still in place.
  onTestFinished(() => {
    scope.stop()
    endLogin()
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
  await settle()

  async function open(path: string) {
    await model.openWorkspaceFile(path)
    await settle()
    return model.files.get(path)!
  }

  return {
    ...model,
    props,
    api,
    disk,
    marks,
    open,
    tabIds: () => model.layout.tabs.map(({ id }) => id),
    unmount: () => scope.stop(),
    /** The panel that the user opens next. */
    remount() {
      // Leaves the former scope running unless `unmount` was called before. The new model is the
      // return value; `open` and `tabIds` keep using the first.
      scope = effectScope()
      return mount()
    },
  }
}
