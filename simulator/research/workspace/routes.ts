/*
 * Maps the HTTP interface of the workspace, its uploads and the sandbox onto the objects that do
 * the work. Each handler asks dataOf for the data belonging to its request, so no state is kept
 * here. registerReads gets a narrower accessor and sees only the workspace; the changing routes go
 * through operations, uploads and sandbox. Handlers translate parameters and shape answers, and
 * refusals thrown further down are left to pass through. Downloads end in raw bytes or in a zip
 * built by archiveOf.
 */
import type { Readable } from 'node:stream'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { zipSync } from 'fflate'
import { missing } from '../refusal'
import { idOf, queryOf, type DataOf } from '../requests'
import type { Operation, SaveRequest } from './operations'
import { parentOf, validPath } from './paths'
import { previewOf, type PreviewRequest } from './previews'
import { searchEntries, searchSkills } from './search'
import type { UploadRequest } from './uploads'
import type { Workspace } from './workspace'

const BINARY = 'application/octet-stream'

/**
 * Throws for a missing path as well, since validPath accepts strings only.
 */
const pathOf = (request: FastifyRequest) => validPath(queryOf(request).path)

function pathsOf(request: FastifyRequest): string[] {
  return (request.body as { paths: string[] }).paths
}

/**
 * Query values arrive as text; without Number, offset + limit would join "0" and "100" to "0100".
 */
function pageOf(request: FastifyRequest) {
  const { offset, limit } = queryOf(request)
  return { offset: Number(offset), limit: Number(limit) }
}

export function registerWorkspaceRoutes(api: FastifyInstance, dataOf: DataOf): void {
  registerReads(api, (request) => dataOf(request).workspace)

  api.put('/workspace/files/content', async (request) => dataOf(request).operations.save(request.body as SaveRequest))
  api.post('/workspace/operations', async (request) => dataOf(request).operations.run(request.body as Operation))
  api.get('/workspace/operations/:id', async (request) => dataOf(request).operations.status(idOf(request)))

  api.get('/workspace/uploads/limits', async (request) => dataOf(request).uploads.limits)
  api.post('/workspace/uploads', async (request) => dataOf(request).uploads.create(request.body as UploadRequest))
  api.get('/workspace/uploads/:id', async (request) => dataOf(request).uploads.find(idOf(request)))
  api.delete('/workspace/uploads/:id', async (request) => {
    // An unknown id throws here, so "cancelled" is only reported for an upload that existed.
    dataOf(request).uploads.cancel(idOf(request))
    return { status: 'cancelled' }
  })
  // Passed on as a stream, so that a throttled transfer really slows the sender down.
  api.addContentTypeParser(BINARY, (_request, body, done) => done(null, body))
  api.put('/workspace/uploads/:id/content', async (request) => {
    // A request without content has no body, and the empty list stands in for it; this is how a
    // file of zero bytes gets through.
    return dataOf(request).uploads.receive(idOf(request), (request.body as Readable | undefined) ?? [])
  })

  api.get('/sandbox', async (request) => dataOf(request).sandbox.info())
  api.post('/sandbox/prewarm', async (request) => dataOf(request).sandbox.prewarm())
  api.put('/user/config/sandbox', async (request) => {
    return dataOf(request).sandbox.setIdleSeconds((request.body as { idle_seconds: number }).idle_seconds)
  })
}

function registerReads(api: FastifyInstance, workspaceOf: (request: FastifyRequest) => Workspace): void {
  api.get('/workspace/tree', async (request) => {
    const workspace = workspaceOf(request)
    // The root is an empty path, which validPath would refuse, so pathOf is only called for a path
    // that is not empty.
    const path = queryOf(request).path ? pathOf(request) : ''
    const { offset, limit } = pageOf(request)
    const entries = workspace.list(path)
    // Exactly 100 entries with offset 0 and limit 100 give false, so the client is not sent to
    // fetch an empty page.
    const has_more = offset + limit < entries.length
    const page = {
      entries: entries.slice(offset, offset + limit),
      has_more,
      next_offset: has_more ? offset + limit : null,
    }
    return { path, ...page, revision: workspace.revisionOf(path), warnings: workspace.warnings }
  })
  // One handler serves both routes: the key is the URL segment and the value is the type that the
  // paths must have.
  for (const [route, type] of Object.entries({ tree: 'directory', files: 'file' })) {
    api.post(`/workspace/${route}/revisions`, async (request) => {
      const workspace = workspaceOf(request)
      const revisions = pathsOf(request).map((path) => {
        const found = workspace.typeOf(path)
        if (found === type) return { path, status: type, revision: workspace.revisionOf(path) }
        // A path of the wrong type or a missing one gets its own status and a null revision, so
        // one bad path does not fail the whole batch. On the files route a directory gives
        // "not_file".
        return { path, status: found ? `not_${type}` : 'missing', revision: null }
      })
      return { revisions }
    })
  }
  // Both searches share one signature, which lets the loop register them with the same handler.
  for (const [route, search] of Object.entries({ search: searchEntries, 'skills/search': searchSkills })) {
    api.get(`/workspace/${route}`, async (request) => {
      return search(workspaceOf(request), queryOf(request).q ?? '', pageOf(request).limit)
    })
  }

  api.get('/workspace/files/content', async (request) => workspaceOf(request).document(pathOf(request)))
  api.get('/workspace/files/preview', async (request) => {
    // The default matters, because Number(undefined) is NaN and no sheet would be found under it.
    const sheet = Number(queryOf(request).sheet ?? 0)
    return previewOf(workspaceOf(request), { path: pathOf(request), sheet, ...pageOf(request) })
  })
  api.post('/workspace/files/preview/sheet', async (request) => {
    // Here the body is the whole request, so sorting, filters and an expected revision can be
    // given, which the GET route does not pass on.
    return previewOf(workspaceOf(request), request.body as PreviewRequest)
  })
  // These two formats are not converted on the server; the client receives the file's own bytes.
  for (const format of ['pdf', 'docx']) {
    api.get(`/workspace/files/preview/${format}`, async (request, reply) => {
      const bytes = workspaceOf(request).file(pathOf(request)).bytes()
      return reply.type(BINARY).send(bytes)
    })
  }
  api.post('/workspace/download', async (request, reply) => {
    const workspace = workspaceOf(request)
    const paths = pathsOf(request).map(validPath)
    // All paths are checked before anything is sent, so a single missing one fails the download
    // instead of leaving a gap in the archive.
    if (!paths.every((path) => workspace.typeOf(path))) throw missing('NOT_FOUND')
    const isOneFile = paths.length === 1 && workspace.typeOf(paths[0]) === 'file'
    if (isOneFile) return reply.type(BINARY).send(workspace.file(paths[0]).bytes())
    return reply.type('application/zip').send(archiveOf(workspace, paths))
  })
}

/** Names are relative to the common parent, so that two files of one name never collide. */
function archiveOf(workspace: Workspace, roots: string[]): Buffer {
  const parent = parentOf(roots[0])
  // For "a/b" and "a/c" the parent "a" gives 1 + 1 = 2 characters to cut, leaving "b" and "c".
  // Roots at the top level or with different parents keep their full paths.
  const skipped = parent && roots.every((root) => parentOf(root) === parent) ? parent.length + 1 : 0
  const files = roots
    .flatMap((root) => workspace.pathsWithin(root))
    .map((path) => {
      const name = path.slice(skipped)
      // The trailing slash marks a directory entry, which keeps empty directories in the archive.
      return workspace.typeOf(path) === 'file' ? [name, workspace.file(path).bytes()] : [`${name}/`, new Uint8Array()]
    })
  return Buffer.from(zipSync(Object.fromEntries(files), { level: 1 }))
}
