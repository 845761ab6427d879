import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { Readable } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import { createService } from '../service'
import { readRange } from './range'

/** How the next downloads misbehave; set by `POST /simulator/downloads`, reset by an empty record. */
interface DownloadFaults {
  /** The connection is cut after this many bytes of a response. */
  cutAfterBytes?: number
  /** Number of downloads that are cut; without it, all. */
  cuts?: number
  bytesPerSecond?: number
  /** Responds 200 with the whole file to a ranged request. */
  ignoreRange?: boolean
  /** Sends the caller through this many redirects first. */
  redirects?: number
}

/** Object storage: serves the files below a folder, with ranges, as a download server on the Internet does. */
export async function createStorageService(folder: string | undefined): Promise<FastifyInstance> {
  const service = await createService()
  let faults: DownloadFaults = {}

  service.post('/simulator/downloads', async (request) => {
    faults = (request.body as DownloadFaults | undefined) ?? {}
    return { code: 0 }
  })

  service.get('/*', async (request, reply) => {
    const url = new URL(request.url, 'http://storage')
    const hop = Number(url.searchParams.get('hop') ?? 0)
    if (hop < (faults.redirects ?? 0)) return reply.redirect(`${url.pathname}?hop=${hop + 1}`)

    const path = folder && fileBelow(folder, url.pathname)
    const file = path ? await stat(path).catch(() => undefined) : undefined
    if (!path || !file?.isFile()) return reply.code(404).type('text/plain').send('NoSuchKey')

    const etag = `"${file.size.toString(16)}-${Math.round(file.mtimeMs).toString(16)}"`
    const lastModified = file.mtime.toUTCString()
    reply.headers({ 'accept-ranges': 'bytes', etag, 'last-modified': lastModified }).type('application/zip')

    const condition = request.headers['if-range']
    const unchanged = !condition || condition === etag || condition === lastModified
    const range = unchanged && !faults.ignoreRange ? readRange(request.headers.range, file.size) : undefined
    if (range === 'outside') return reply.code(416).header('content-range', `bytes */${file.size}`).send()

    const { start, end } = range ?? { start: 0, end: file.size - 1 }
    if (range) reply.code(206).header('content-range', `bytes ${start}-${end}/${file.size}`)
    reply.header('content-length', end - start + 1)
    return reply.send(Readable.from(download(createReadStream(path, { start, end }), faults)))
  })

  return service
}

function fileBelow(folder: string, pathname: string): string | undefined {
  const root = resolve(folder)
  const path = resolve(root, `.${decodeURIComponent(pathname)}`)
  return path.startsWith(root + sep) ? path : undefined
}

async function* download(content: Readable, faults: DownloadFaults): AsyncGenerator<Buffer> {
  const cutAfter = faults.cuts === 0 ? undefined : faults.cutAfterBytes
  let sent = 0
  for await (const piece of content as AsyncIterable<Buffer>) {
    if (cutAfter !== undefined && sent + piece.length > cutAfter) {
      if (faults.cuts) faults.cuts--
      yield piece.subarray(0, cutAfter - sent)
      // Lets what was sent reach the caller before the connection breaks.
      await sleep(50)
      throw new Error('connection cut on purpose')
    }
    yield piece
    sent += piece.length
    if (faults.bytesPerSecond) await sleep((piece.length / faults.bytesPerSecond) * 1000)
  }
}
