/*
 * Gathers the workspace calls in one object. The JSON calls build an endpoint, send it through the
 * shared request helpers and hand the pending response to a shape check, mostly with a reader for
 * its records. Paths and queries that go into a URL pass through the `encoded` template, while
 * numbers are appended as they are. Looking up a single file works differently: it walks the pages
 * of `tree` until the entry turns up. Saving and operating take no abort signal.
 */
import { normalizeWorkspaceError } from '../errors/workspace-errors'
import type {
  AssetReferenceSearchResult,
  DirectoryRevision,
  FileRevision,
  FileSaveRequest,
  SheetPreviewRequest,
  SkillSearchResult,
  WorkspaceDirectoryPage,
  WorkspaceEntry,
  WorkspaceOperation,
  WorkspaceOperationResult,
  WorkspaceSearchResult,
} from '../records/workspace'
import {
  downloadWorkspaceBlob,
  fetchPreviewBytes,
  previewRequest,
  workspaceRequest,
} from '../requests/workspace-requests'
import { path as encoded, post, put } from './endpoint-helpers'
import { anyRecord } from './readers/reader'
import { readAssetHit, readEntry, readFile, readPreview, readSkill } from './readers/workspace'
import { expectLists, expectRecord } from './responses'

/**
 * With full pages, finding the last of 1,200 entries takes three requests.
 */
const ENTRY_PAGE_SIZE = 500

/**
 * The endpoint must not have a query string yet, since `?q=` is appended to it. Results end at 20,
 * with no way to ask for more.
 */
const searchRequest = (endpoint: string, text: string, signal?: AbortSignal) =>
  workspaceRequest(endpoint + encoded`?q=${text}&limit=20`, { signal })

/**
 * An empty path lists the top directory, which `fileEntry` relies on for files without a parent.
 */
const tree = (path = '', offset = 0, limit = 100, signal?: AbortSignal) =>
  expectLists<WorkspaceDirectoryPage>(
    workspaceRequest(`${encoded`workspace/tree?path=${path}`}&offset=${offset}&limit=${limit}`, { signal }),
    { entries: readEntry },
  )

/**
 * Sends the paths in a POST body although it only reads, so a long list does not lengthen the URL.
 */
const revisions = <Revision extends object>(endpoint: string, paths: readonly string[], signal?: AbortSignal) =>
  expectLists<{ revisions: Revision[] }>(workspaceRequest(endpoint, { ...post({ paths }), signal }), {
    revisions: anyRecord,
  })

/** Unlike the path rules of references, this one repairs nothing: the path must be exactly what the tree lists. */
export const isListablePath = (path: string) =>
  path.length <= 2048 &&
  !/\\|^[a-z][a-z\d+.-]*:/i.test(path) &&
  path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')

/** The service has no request for one entry, so this pages through the parent directory. */
async function fileEntry(path: string): Promise<WorkspaceEntry> {
  // Refused before any request is made: an empty path, a leading, trailing or double slash, a
  // backslash, a `..` segment as in `a/../x`, or a prefix such as `C:`.
  if (!isListablePath(path)) throw normalizeWorkspaceError({ status: 422, code: 'INVALID_PATH' })
  // For a file at the top, lastIndexOf gives -1, and slice(0, -1) would return its name without
  // the last letter; Math.max makes the parent empty instead. `a b/c.md` gives `a b`.
  const parent = path.slice(0, Math.max(0, path.lastIndexOf('/')))
  for (let offset = 0; ;) {
    const page = await tree(parent, offset, ENTRY_PAGE_SIZE)
    const entry = page.entries.find((candidate) => candidate.path === path)
    if (entry?.type === 'file') return entry
    // The path is taken by something other than a file, so further pages cannot help.
    if (entry) throw normalizeWorkspaceError({ status: 422, code: 'NOT_FILE' })
    if (!page.has_more) throw normalizeWorkspaceError({ status: 404, code: 'NOT_FOUND' })
    // Without `next_offset` the entries received so far count: offset 500 with 20 entries
    // continues at 520. The offset must grow each time, or this loop would never end.
    const next = page.next_offset ?? offset + page.entries.length
    if (!Number.isSafeInteger(next) || next <= offset) throw normalizeWorkspaceError({ code: 'WORKSPACE_UNAVAILABLE' })
    offset = next
  }
}

export const workspaceApi = {
  search: (query: string, signal?: AbortSignal) =>
    expectLists<WorkspaceSearchResult>(searchRequest('workspace/search', query, signal), { entries: anyRecord }),
  searchAssetReferences: (query: string, signal?: AbortSignal) =>
    expectLists<AssetReferenceSearchResult>(searchRequest('asset-references/search', query, signal), {
      items: readAssetHit,
    }),
  searchSkills: (query: string, signal?: AbortSignal) =>
    expectLists<SkillSearchResult>(searchRequest('workspace/skills/search', query, signal), { items: readSkill }),

  tree,
  treeRevisions: (paths: readonly string[], signal?: AbortSignal) =>
    revisions<DirectoryRevision>('workspace/tree/revisions', paths, signal),
  fileRevisions: (paths: readonly string[], signal?: AbortSignal) =>
    revisions<FileRevision>('workspace/files/revisions', paths, signal),
  fileEntry,

  file: (path: string, signal?: AbortSignal) =>
    expectRecord(workspaceRequest(encoded`workspace/files/content?path=${path}`, { signal }), readFile),
  saveFile: (request: FileSaveRequest) =>
    expectRecord(workspaceRequest('workspace/files/content', put(request)), readFile),
  operate: (operation: WorkspaceOperation) =>
    expectRecord<WorkspaceOperationResult>(workspaceRequest('workspace/operations', post(operation))),
  // Gives the same record type as `operate`, found by request id.
  operationStatus: (requestId: string) =>
    expectRecord<WorkspaceOperationResult>(workspaceRequest(encoded`workspace/operations/${requestId}`)),

  preview(path: string, offset = 0, limit = 100, sheet?: number, signal?: AbortSignal) {
    // Sheet 0 is a valid choice, so only undefined drops the parameter: the defaults with sheet 0
    // give `&offset=0&limit=100&sheet=0`.
    const page = `&offset=${offset}&limit=${limit}${sheet === undefined ? '' : `&sheet=${sheet}`}`
    return expectRecord(previewRequest(encoded`workspace/files/preview?path=${path}` + page, { signal }), readPreview)
  },
  sheetPreview: (request: SheetPreviewRequest, signal?: AbortSignal) =>
    expectRecord(previewRequest('workspace/files/preview/sheet', { ...post(request), signal }), readPreview),
  pdf: (path: string, signal?: AbortSignal) => fetchPreviewBytes('pdf', path, signal),
  docx: (path: string, signal?: AbortSignal) => fetchPreviewBytes('docx', path, signal),
  download: downloadWorkspaceBlob,
}
