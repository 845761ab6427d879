import { computed, shallowReactive } from 'vue'
import { isUncertainStatus } from '@/renderer/research/documents/shared/asset-api'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError, type WorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import type { WorkspaceDirectoryPage, WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { mergeDirectoryPages, nextPageOffset } from '../tree/directory-pages'
import { parentPath } from '../tree/path-rules'
import { useLifetime } from '../use-lifetime'

const PAGE_SIZE = 100

interface Directory {
  /** By offset, in ascending order. */
  pages: Map<number, WorkspaceDirectoryPage>
  merged: WorkspaceDirectoryPage
}

export type Directories = ReturnType<typeof useDirectories>

/** The directory listings read so far. A directory has at most one read in flight. */
export function useDirectories() {
  const lifetime = useLifetime()
  const directories = shallowReactive(new Map<string, Directory>())
  const errors = shallowReactive(new Map<string, WorkspaceError>())
  const reads = shallowReactive(new Map<string, Promise<boolean>>())

  function offsetsToRead(known: Directory | undefined, more: boolean): number[] {
    if (!known) return [0]
    return more ? [nextPageOffset(known.merged)] : [...known.pages.keys()]
  }

  async function read(path: string, more: boolean): Promise<boolean> {
    const known = directories.get(path)
    const pages = new Map(more ? known?.pages : [])
    try {
      for (const offset of offsetsToRead(known, more)) {
        const page = await workspaceApi.tree(path, offset, PAGE_SIZE, lifetime)
        pages.set(offset, page)
        if (!page.has_more || page.path !== path) break
      }
      directories.set(path, { pages, merged: mergeDirectoryPages(path, [...pages.values()]) })
      errors.delete(path)
      return true
    } catch (error) {
      if (!lifetime.aborted) errors.set(path, normalizeWorkspaceError(error))
      return false
    }
  }

  /** Reads the shown pages again or, with `more`, the next one. False when it failed or a read is under way. */
  async function loadDirectory(path = '', more = false): Promise<boolean> {
    if (reads.has(path) || lifetime.aborted) return false
    // Above rows that are known, the error stays until a read succeeds.
    if (!directories.has(path)) errors.delete(path)
    const reading = read(path, more).finally(() => reads.delete(path))
    reads.set(path, reading)
    return reading
  }

  /** Like `loadDirectory`, but shares a read that is under way. */
  async function ensureDirectoryLoaded(path: string, more = false): Promise<boolean> {
    if (more) await reads.get(path)
    return reads.get(path) ?? loadDirectory(path, more)
  }

  /** For after a change, which a read that is already under way may have missed. */
  async function reloadDirectory(path: string): Promise<boolean> {
    await reads.get(path)
    return ensureDirectoryLoaded(path)
  }

  /** The directories whose read failed, unless the service has refused it. */
  const directoriesToRepeat = () => [...errors].flatMap(([path, { status }]) => (isUncertainStatus(status) ? path : []))

  const pageOf = (path: string) => directories.get(path)?.merged

  return {
    trees: computed(() => Object.fromEntries([...directories].map(([path, { merged }]) => [path, merged]))),
    errors: computed(() => Object.fromEntries([...errors].map(([path, { message }]) => [path, message]))),
    loading: computed(() => [...reads.keys()]),
    hasError: (path: string) => errors.has(path),
    listedEntry: (path: string): WorkspaceEntry | undefined =>
      pageOf(parentPath(path))?.entries.find((entry) => entry.path === path),
    forget: (path: string) => void directories.delete(path),
    pageOf,
    loadDirectory,
    ensureDirectoryLoaded,
    reloadDirectory,
    directoriesToRepeat,
  }
}
