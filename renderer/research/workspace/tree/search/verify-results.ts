/*
 * Checks search results against directory listings read from the workspace API and returns the
 * entries as those listings show them. The results first become a map of expected types that also
 * covers the directories above them, and that map is grouped by parent so that paths in the same
 * directory share one pass through its pages. Two directories are read at a time, and they all
 * fill the same map of confirmed entries. A last filter drops entries whose parents were not
 * confirmed as directories.
 */
import { isListablePath, workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { abortError } from '@/renderer/research/foundation/errors/api-error'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { isRecord } from '@/renderer/utils/values'
import type { WorkspaceDirectoryPage, WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { childPath, parentPath, pathPrefixes } from '../path-rules'
import { twoAtATime } from '../two-at-a-time'

const PAGE_SIZE = 500
const MAX_PAGES = 100

type PathTypes = Map<string, 'file' | 'directory'>
export type VerifiedEntries = Map<string, WorkspaceEntry>

function throwIfAborted(signal: AbortSignal): void {
  if (signal.aborted) throw abortError('The operation was aborted.')
}

/** The type that each result, and each directory on the way to it, must have. */
export function collectSearchPathTypes(entries: readonly unknown[]): PathTypes {
  const types: PathTypes = new Map()
  for (const entry of entries) {
    const { path, type } = isRecord(entry) ? entry : { path: undefined, type: undefined }
    if (typeof path !== 'string' || (type !== 'file' && type !== 'directory')) {
      throw new TypeError('Invalid workspace search entry')
    }
    if (!isListablePath(path)) throw new TypeError('Invalid workspace search path')
    for (const prefix of pathPrefixes(path)) {
      // For a file a/b.md, a must be a directory and a/b.md a file. A repeated path is fine while
      // its type agrees, but another result that calls a a file throws.
      const expected = prefix === path ? type : 'directory'
      if ((types.get(prefix) ?? expected) !== expected) throw new TypeError('Conflicting workspace search paths')
      types.set(prefix, expected)
    }
  }
  return types
}

/** Undefined when the directory is gone. */
async function readPage(directory: string, offset: number, signal: AbortSignal) {
  throwIfAborted(signal)
  let page: WorkspaceDirectoryPage | undefined
  try {
    page = await workspaceApi.tree(directory, offset, PAGE_SIZE, signal)
  } catch (failure) {
    // A missing directory is an answer here, not a failure: page stays undefined and what was
    // expected in it remains unconfirmed.
    const { status, code } = normalizeWorkspaceError(failure)
    if (status !== 404 && code !== 'NOT_FOUND' && code !== 'NOT_DIRECTORY') throw failure
  }
  throwIfAborted(signal)
  return page
}

/** Moves each expected path that the directory's listing confirms into `verified`. */
async function verifySearchDirectory(
  directory: string,
  expected: PathTypes,
  verified: VerifiedEntries,
  signal: AbortSignal,
): Promise<void> {
  let offset = 0
  let revision: string | null | undefined
  for (let count = 0; count < MAX_PAGES; count++) {
    const page = await readPage(directory, offset, signal)
    if (!page) return
    if (count === 0) revision = page.revision
    // Offsets fit together only within one state of the directory. A page without a revision
    // cannot be compared and passes.
    if (page.path !== directory || (revision && page.revision && page.revision !== revision)) {
      throw new Error('Workspace directory changed during search')
    }

    for (const entry of page.entries) {
      const isOwn = typeof entry.name === 'string' && entry.path === childPath(directory, entry.name)
      if (!isOwn || !expected.has(entry.path) || expected.get(entry.path) !== entry.type) continue
      verified.set(entry.path, entry)
      expected.delete(entry.path)
    }
    // Found paths are removed from expected, so reading can stop before the last page. What is
    // still expected after the last page is left out without an error.
    if (expected.size === 0 || page.has_more !== true) return

    const next = page.next_offset ?? offset + page.entries.length
    // Without next_offset, 500 entries read at offset 500 lead to 1000. An empty page would lead
    // back to 500 and repeat the same read, so it throws.
    if (!Number.isSafeInteger(next) || next <= offset) throw new Error('Workspace directory pagination did not advance')
    offset = next
  }
  throw new Error('Workspace directory is too large to verify search results')
}

/** The search index may be stale, so every result and its parents are confirmed against the live listings. */
export async function verifySearchResults(entries: readonly unknown[], signal: AbortSignal): Promise<VerifiedEntries> {
  throwIfAborted(signal)
  const groups = new Map<string, PathTypes>()
  for (const [path, type] of collectSearchPathTypes(entries)) {
    const parent = parentPath(path)
    groups.set(parent, (groups.get(parent) ?? new Map()).set(path, type))
  }

  const verified: VerifiedEntries = new Map()
  const listings = new AbortController()
  const shared = AbortSignal.any([signal, listings.signal])
  try {
    await twoAtATime(groups, ([directory, expected]) => verifySearchDirectory(directory, expected, verified, shared))
  } finally {
    // After one listing fails, the other may still be reading; this ends it.
    listings.abort()
  }
  throwIfAborted(signal)

  const hasVerifiedParents = (path: string) =>
    pathPrefixes(parentPath(path)).every((prefix) => verified.get(prefix)?.type === 'directory')
  // This needs the complete map, because a parent may be confirmed after the entries inside it.
  return new Map([...verified].filter(([path]) => hasVerifiedParents(path)))
}
