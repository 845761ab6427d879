import { mkdir, open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { dirname } from 'node:path'
import type { Clock } from '../host'
import { httpGetFollowRedirects } from './http-get'

const REPORT_INTERVAL_MS = 800

export interface DownloadOptions {
  clock: Pick<Clock, 'now'>
  idleMs?: number
}

export type DownloadProgress = (downloaded: number, total: number, bytesPerSecond: number) => void

/** Which file a part on the disk came from; kept beside it. */
interface PartSource {
  address: string
  /** The entity tag or change date that the server gave. */
  validator: string
}

interface Part {
  size: number
  validator: string
}

/**
 * Downloads to a file and goes on where an interrupted download of the same file stopped. The total is 0 while the
 * server has not told it.
 */
export async function downloadResumable(
  address: string,
  file: string,
  onProgress: DownloadProgress,
  options: DownloadOptions,
): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  const part = await readPart(address, file)
  const headers = part && { Range: `bytes=${part.size}-`, 'If-Range': part.validator }
  const response = await httpGetFollowRedirects(address, headers, options.idleMs)
  if (part && !continuesPart(response, part)) {
    response.destroy()
    await rm(file)
    return downloadResumable(address, file, onProgress, options)
  }
  if (response.statusCode !== 200 && response.statusCode !== 206) {
    response.destroy()
    throw new Error(`下载失败，HTTP 状态码 ${response.statusCode}`)
  }
  const append = part !== undefined && response.statusCode === 206
  if (!append) await beginPart(response, address, file)
  await receive(response, file, append ? part.size : 0, onProgress, options.clock)
  await rm(sourceFile(file), { force: true })
}

const sourceFile = (file: string) => `${file}.source.json`

async function readPart(address: string, file: string): Promise<Part | undefined> {
  try {
    const source = JSON.parse(await readFile(sourceFile(file), 'utf8')) as PartSource
    const { size } = await stat(file)
    return size > 0 && source.address === address ? { size, validator: source.validator } : undefined
  } catch {
    // Without a known source the part may belong to another version: the download starts anew.
    return undefined
  }
}

async function beginPart(response: IncomingMessage, address: string, file: string): Promise<void> {
  // The old bytes go first, so that they never lie beside the new source.
  await rm(file, { force: true })
  const validator = validatorOf(response)
  if (!validator) return rm(sourceFile(file), { force: true })
  await writeFile(sourceFile(file), JSON.stringify({ address, validator } satisfies PartSource))
}

/** A weak entity tag does not promise the same bytes. */
function validatorOf({ headers }: IncomingMessage): string | undefined {
  return headers.etag && !headers.etag.startsWith('W/') ? headers.etag : headers['last-modified']
}

/** False when the part is of no use: it is complete or too long, or the server would continue another file. */
function continuesPart(response: IncomingMessage, part: Part): boolean {
  if (response.statusCode === 416) return false
  if (response.statusCode !== 206) return true
  const start = /^bytes (\d+)-/.exec(response.headers['content-range'] ?? '')?.[1]
  const validator = validatorOf(response)
  return Number(start) === part.size && (!validator || validator === part.validator)
}

async function receive(
  response: IncomingMessage,
  file: string,
  already: number,
  onProgress: DownloadProgress,
  clock: DownloadOptions['clock'],
): Promise<void> {
  const total = totalOf(response, already)
  const output = await open(file, already > 0 ? 'a' : 'w')
  let downloaded = already
  let reported = { at: clock.now(), downloaded }
  try {
    for await (const piece of response as AsyncIterable<Buffer>) {
      await output.appendFile(piece)
      downloaded += piece.length
      const elapsed = clock.now() - reported.at
      if (elapsed < REPORT_INTERVAL_MS) continue
      onProgress(downloaded, total, (downloaded - reported.downloaded) / (elapsed / 1000))
      reported = { at: clock.now(), downloaded }
    }
  } finally {
    await output.close()
  }
  onProgress(downloaded, total || downloaded, 0)
}

function totalOf({ headers }: IncomingMessage, already: number): number {
  const whole = Number(headers['content-range']?.split('/').pop())
  if (whole > 0) return whole
  const rest = Number(headers['content-length'])
  return rest > 0 ? rest + already : 0
}
