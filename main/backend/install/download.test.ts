/*
 * Downloads from a local HTTP server into a temporary folder and compares the resulting bytes and
 * the requests received. The tests steer the server through the shared storage object, which it
 * reads anew at each request, so a change between two downloads looks like a change on the server.
 * Request headers collect in order, so an index into them picks the first, second or later request
 * of a test. The last table checks addresses without a download.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { systemClock } from '../../clock'
import { httpGet } from '../../desktop/chromium/http-get'
import { downloadResumable, type DownloadProgress } from './download'
import { safeDownloadUrl } from './http-get'

const OLD = Buffer.alloc(300_000, 'old ')
const NEW = Buffer.alloc(200_000, 'new!')

let folder: string
let file: string
let server: Server
let origin: string
let asked: IncomingHttpHeaders[]
/** How the server behaves; each test changes a few of these. */
let storage: {
  content: Buffer
  etag?: string
  cutAfter?: number
  ignoreRange?: boolean
  shift?: number
  silent?: boolean
}

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'download-'))
  file = join(folder, 'downloads/package.zip')
  asked = []
  storage = { content: OLD, etag: '"old"' }
  server = createServer((request, response) => {
    asked.push(request.headers)
    const { content, etag, cutAfter, ignoreRange, shift = 0, silent } = storage
    const [, kind, hops] = request.url!.split('/')
    if (kind === 'hop') {
      // /hop/5 leads through /hop/4 down to /hop/1 and then to the package, five redirects in all;
      // /hop/0 redirects without a location.
      const left = Number(hops)
      response.writeHead(302, left ? { location: left > 1 ? `/hop/${left - 1}` : '/package.zip' } : {}).end()
      return
    }
    if (kind === 'missing') return void response.writeHead(404).end('NoSuchKey')
    const start = Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1] ?? 0)
    const unchanged = request.headers['if-range'] === etag
    const ranged = start > 0 && unchanged && !ignoreRange
    if (ranged && start >= content.length) return void response.writeHead(416).end()
    // With a shift of 7 a request from 120000 is answered from 119993, and the content-range says
    // so.
    const from = ranged ? start - shift : 0
    const body = content.subarray(from)
    response.writeHead(ranged ? 206 : 200, {
      'content-length': body.length,
      ...(etag && { etag }),
      ...(ranged && { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` }),
    })
    if (silent) return void response.write(body.subarray(0, 10))
    if (cutAfter === undefined) return void response.end(body)
    response.write(body.subarray(0, cutAfter))
    // The connection breaks only once the bytes are on the disk, so the part has exactly the
    // expected size.
    void vi.waitUntil(() => statSync(file, { throwIfNoEntry: false })?.size === cutAfter).then(() => response.destroy())
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})

afterEach(() => {
  // Unfinished responses would otherwise keep the server from closing.
  server.closeAllConnections()
  server.close()
  rmSync(folder, { recursive: true, force: true })
})

const download = (path = '/package.zip', onProgress: DownloadProgress = () => undefined, idleMs?: number) =>
  downloadResumable(origin + path, file, onProgress, { shell: { httpGet }, clock: systemClock, idleMs })

/**
 * Leaves a part of 120,000 bytes and its source record behind, and a server that delivers in full
 * again.
 */
async function interrupted() {
  storage.cutAfter = 120_000
  await expect(download()).rejects.toThrow('网络连接中断，请检查网络后重试')
  delete storage.cutAfter
  expect(statSync(file).size).toBe(120_000)
}

it('resumes an interrupted download', async () => {
  await interrupted()
  const reports: number[][] = []
  await download('/package.zip', (...report) => reports.push(report))
  expect(asked[1]).toMatchObject({ range: 'bytes=120000-', 'if-range': '"old"' })
  expect(readFileSync(file).equals(OLD)).toBe(true)
  // The closing report has speed 0. Its total comes from the content-range, as the resumed
  // response itself carries only 180,000 bytes.
  expect(reports.at(-1)).toEqual([300_000, 300_000, 0])
})

describe('never mixes a part with other bytes', () => {
  // The first two cases get a 200 and start over within the same response. A wrong range or a 416
  // makes the download delete the part and ask again without a range.
  it.each<[string, () => unknown, Buffer]>([
    ['the package was renewed meanwhile', () => Object.assign(storage, { content: NEW, etag: '"new"' }), NEW],
    ['the server ignores ranges', () => Object.assign(storage, { ignoreRange: true }), OLD],
    ['the server sends another range', () => Object.assign(storage, { shift: 7 }), OLD],
    [
      'the package got shorter than the part',
      () => Object.assign(storage, { content: OLD.subarray(0, 50) }),
      OLD.subarray(0, 50),
    ],
  ])('%s', async (_case, change, expected) => {
    await interrupted()
    change()
    await download()
    expect(readFileSync(file).equals(expected)).toBe(true)
  })

  it('a part of another URL, or of a server that names no version, is downloaded again', async () => {
    await interrupted()
    // Without an ETag no source record is written, so the 100 bytes left by the next attempt to
    // fetch the package cannot be resumed either.
    storage.etag = undefined
    await download('/other.zip')
    expect(asked[1].range).toBeUndefined()
    storage.cutAfter = 100
    await expect(download()).rejects.toThrow()
    delete storage.cutAfter
    await download()
    expect(asked[3].range).toBeUndefined()
    expect(readFileSync(file).equals(OLD)).toBe(true)
  })
})

it('says in Chinese that the file cannot be saved', async () => {
  // A folder in the file's place makes the removal of the old file fail.
  mkdirSync(file, { recursive: true })
  await expect(download()).rejects.toThrow(/^无法保存下载文件$/)
})

// Five redirects are followed, a sixth is refused.
it.each([
  ['/hop/5', undefined],
  ['/hop/6', '重定向次数过多'],
  ['/hop/0', '重定向缺少 Location 头'],
  ['/missing', '下载失败，HTTP 状态码 404'],
])('%s ends with %s', async (path, message) => {
  if (message) await expect(download(path)).rejects.toThrow(message)
  else await download(path)
})

it('times out on an idle connection and keeps the partial file', async () => {
  storage.silent = true
  await expect(download('/package.zip', undefined, 500)).rejects.toThrow('连接超时')
  expect(statSync(file).size).toBe(10)
})

// Plain http to another host is refused, and so is a loopback http address when an https address
// refers to it.
it.each<[string, string?]>([
  ['http://packages.example/a.zip'],
  ['ftp://127.0.0.1/a.zip'],
  ['file:///etc/passwd'],
  ['a.zip'],
  ['http://127.0.0.1/a.zip', 'https://packages.example/a.zip'],
])('refuses to fetch a program from %j', (unsafe, from) => {
  expect(() => safeDownloadUrl(unsafe, from ? new URL(from) : undefined)).toThrow('下载地址不安全')
})
