/*
 * Runs the workspace and upload calls against a local HTTP server, so that statuses, bodies and
 * token checks pass through real responses. A test assigns `respond`, often through `reply`,
 * before it calls the client, and may assign it again between calls. The page stub, server and
 * locale are shared state that the hooks set up and reset around each test.
 */
import type { ServerResponse } from 'node:http'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { resolveErrorMessage } from '../errors/resolve'
import { workspaceOperationMessage } from '../errors/workspace-errors'
import { setCurrentLocale } from '../messages/locale'
import { workspaceErrorMessage } from '../messages/lookups'
import { isInArtifactTaskDir } from '../resource-rules'
import { sendJson, startServer, stubPage, type SeenRequest } from '../testing/helpers'
import { createUpload, deleteUpload, DEFAULT_UPLOAD_LIMITS, fetchUploadLimits } from './upload-client'
import { workspaceApi } from './workspace-api'

let respond: (request: SeenRequest, response: ServerResponse) => void
let server: Awaited<ReturnType<typeof startServer>>
let page: ReturnType<typeof stubPage>
/**
 * The answer holds for every later request until `respond` is assigned again.
 */
const reply = (status: number, body: unknown) => (respond = (_, response) => sendJson(response, status, body))

beforeEach(async () => {
  page = stubPage({ token: 'mine' })
  // The wrapper looks `respond` up at each request; passing the variable itself would fix its
  // value at server start.
  server = await startServer((request, response) => respond(request, response))
  embedModeState.apiBaseOverride = server.origin
})
afterEach(() => {
  server.close()
  setCurrentLocale('zh-CN')
  vi.unstubAllGlobals()
})

// The rows show which source wins: a known code beats `user_message` (503), `user_message` beats
// `message` (500), and a gateway's HTML or empty body yields a text of our own. The last row fails
// although its status is 200, because the body is not JSON.
test.each([
  [502, '<html>Bad Gateway</html>', '工作区暂不可用，请稍后重试'],
  [504, '', '请求超时，请稍后重试。'],
  [409, '{"detail":{"code":"ETAG_MISMATCH","message":"etag is stale"}}', workspaceErrorMessage('ETAG_MISMATCH')],
  [422, '{"detail":"名称太长了"}', '名称太长了'],
  [500, '{"message":"磁盘已满","user_message":"Try later."}', 'Try later.'],
  [503, '{"code":"PROJECT_MAINTENANCE","user_message":"Try later."}', '服务正在维护，请稍后重试。'],
  [415, '{"error_code":"PREVIEW_ODD"}', '文档预览组件暂不可用'],
  [200, 'not json', '工作区请求失败，请重试'],
])('a workspace response %i %s reads as one sentence', async (status, body, message) => {
  respond = (_, response) => void response.writeHead(status).end(body)
  await expect(workspaceApi.file('a')).rejects.toMatchObject({ message, ...(status !== 200 && { status }) })
})

test('a network failure is shown, not hidden as a programming error', async () => {
  // Closes the connection without any answer, which the client sees as a network failure.
  respond = (_, response) => void response.destroy()
  const error: unknown = await workspaceApi.search('a').catch((failure: unknown) => failure)
  expect(resolveErrorMessage(error, 'fallback')).toBe('工作区连接失败，请检查网络后重试')
})

test('an upload whose record has expired counts as deleted', async () => {
  reply(404, { error_code: 'UPLOAD_NOT_FOUND' })
  await deleteUpload('a')
  // Guards the other side: a failure that is not a 404 must still reject.
  reply(500, {})
  await expect(deleteUpload('a')).rejects.toThrow()
})

test('an untranslatable sentence is not shown in English', () => {
  setCurrentLocale('en')
  expect(workspaceOperationMessage({ message: '名称太长了' })).toBe(workspaceErrorMessage('workspace_http_default'))
})

test("a response for the previous user's token is dropped, even a 401", async () => {
  respond = (_, response) => {
    // The token changes while the first request is under way, so its 401 concerns the old token:
    // the call aborts and nobody is signed out. The second request starts with the new token, and
    // the same 401 then signs out once.
    page.storage.set('token', 'theirs')
    sendJson(response, 401, {})
  }
  await expect(workspaceApi.tree()).rejects.toMatchObject({ name: 'AbortError' })
  expect(page.signOuts()).toBe(0)
  await expect(workspaceApi.tree()).rejects.toMatchObject({ name: 'UnauthorizedError' })
  expect(page.signOuts()).toBe(1)
})

test('fileEntry pages through the parent, and stops when the pages do not advance', async () => {
  const entry = { path: 'a b/c.md', name: 'c.md', type: 'file' }
  // The first page has no `entries` at all and points to offset 500; the entry is on the second
  // page.
  respond = ({ url }, response) =>
    sendJson(response, 200, url.includes('offset=0') ? { has_more: true, next_offset: 500 } : { entries: [entry] })
  expect(await workspaceApi.fileEntry(entry.path)).toEqual(entry)
  expect(server.requests.at(-1)?.url).toBe('/workspace/tree?path=a%20b&offset=500&limit=500')
  // An empty page that claims to have more would leave the offset at 0, so the search must fail
  // instead of asking forever.
  reply(200, { entries: [], has_more: true })
  await expect(workspaceApi.fileEntry('x')).rejects.toMatchObject({ code: 'WORKSPACE_UNAVAILABLE' })
  await expect(workspaceApi.fileEntry('a/../x')).rejects.toMatchObject({ code: 'INVALID_PATH' })
})

// 29 February exists in 2024 but not in 2023. The other refusals are a task name with a leading
// dot, a climb through `..`, and the directory itself without anything below it.
test.each([
  ['artifacts/2024-02-29/task', '/a/b.py', true],
  ['artifacts/2023-02-29/task', '/b.py', false],
  ['artifacts/2024-02-29/.task', '/b.py', false],
  ['artifacts/2024-02-29/task', '/../b.py', false],
  ['artifacts/2024-02-29/task', '', false],
])('task directory %s holds its path %j: %s', (directory, rest, holds) => {
  expect(isInArtifactTaskDir(directory, directory + rest)).toBe(holds)
})

test('upload limits are completed with the defaults, and refused when out of range', async () => {
  // Zero is a valid size in bytes, but not a valid number of parallel uploads.
  reply(200, { max_file_bytes: 0 })
  expect(await fetchUploadLimits()).toEqual({ ...DEFAULT_UPLOAD_LIMITS, max_file_bytes: 0 })
  reply(200, { max_parallel: 0 })
  await expect(fetchUploadLimits()).rejects.toMatchObject({ code: 'UPLOAD_CONFIG_INVALID' })
})

// The numeric `error_code` in the second row hides the valid `code` beside it, which leaves the
// general text. All rows answer 503, yet only the code of the last one makes the outcome
// uncertain.
test.each([
  [{ detail: { error_code: 'UPLOAD_BUSY' } }, '文件正在上传或保存，请等待完成后查看结果。', false],
  [{ error_code: 7, code: 'UPLOAD_BUSY' }, '工作区上传失败，请稍后重试。', false],
  [{ code: 'UPLOAD_PUBLISH_UNCERTAIN' }, '文件保存结果尚待确认，请先查询上传状态，避免重复上传。', true],
])('an upload refused with %j', async (body, message, uncertain) => {
  reply(503, body)
  const request = { request_id: 'r', name: 'a', size: 1, media_type: '' }
  await expect(createUpload(request)).rejects.toMatchObject({ message, uncertain })
})
