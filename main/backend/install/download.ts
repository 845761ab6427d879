import { mkdir, open, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { failToSave } from '../../files/downloads'
import type { Clock } from '../../host'
import { httpGetFollowRedirects, type HttpOptions, type OpenResponse } from './http-get'

const REPORT_INTERVAL_MS = 800

/** The signal ends the download, which can be resumed. */
export interface DownloadOptions extends HttpOptions {
  clock: Pick<Clock, 'now' | 'after'>
}

export type DownloadProgress = (downloaded: number, total: number, bytesPerSecond: number) => void

/** The origin of a partial download; stored beside it. */
interface PartSource {
  url: string
  /** The server's ETag or Last-Modified value. */
  validator: string
}

interface Part {
  size: number
  validator: string
}

/**
 * Downloads to a file, resuming an interrupted download of the same file. The total is 0 while the
 * server has not reported it.
 */
export function downloadResumable(
  url: string,
  file: string,
  onProgress: DownloadProgress,
  options: DownloadOptions,
): Promise<void> {
  return download(url, file, onProgress, options).catch(failToSave)
}

async function download(
  url: string,
  file: string,
  onProgress: DownloadProgress,
  options: DownloadOptions,
): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  const part = await readPart(url, file)
  const range = part && { Range: `bytes=${part.size}-`, 'If-Range': part.validator }
  const response = await httpGetFollowRedirects(url, { ...range }, options)
  try {
    if (part && !continuesPart(response, part)) {
      response.end()
      await rm(file)
      return await download(url, file, onProgress, options)
    }
    const { status } = response
    if (status !== 200 && status !== 206) throw new Error(`下载失败，HTTP 状态码 ${status}`)
    const append = part !== undefined && status === 206
    if (!append) await beginPart(response, url, file)
    await receive(response, file, append ? part.size : 0, onProgress, options.clock)
    await rm(sourceFile(file), { force: true })
  } finally {
    response.end()
  }
}

const sourceFile = (file: string) => `${file}.source.json`

async function readPart(url: string, file: string): Promise<Part | undefined> {
  try {
    const source = JSON.parse(await readFile(sourceFile(file), 'utf8')) as PartSource
    const { size } = await stat(file)
    return size > 0 && source.url === url ? { size, validator: source.validator } : undefined
  } catch {
    // Without a known source the part may belong to another version: the download restarts.
    return undefined
  }
}

async function beginPart(response: OpenResponse, url: string, file: string): Promise<void> {
  // The old bytes go first, so that they are never paired with the new source record.
  await rm(file, { force: true })
  const validator = validatorOf(response)
  if (!validator) return rm(sourceFile(file), { force: true })
  await writeFile(sourceFile(file), JSON.stringify({ url, validator } satisfies PartSource))
}

/** A weak ETag does not guarantee the same bytes. */
function validatorOf({ headers }: OpenResponse): string | undefined {
  return headers.etag && !headers.etag.startsWith('W/') ? headers.etag : headers['last-modified']
}

/** False when the part is of no use: it is complete or too long, or the server would continue another file. */
function continuesPart(response: OpenResponse, part: Part): boolean {
  if (response.status === 416) return false
  if (response.status !== 206) return true
  const start = /^bytes (\d+)-/.exec(response.headers['content-range'] ?? '')?.[1]
  const validator = validatorOf(response)
  return Number(start) === part.size && (!validator || validator === part.validator)
}

async function receive(
  response: OpenResponse,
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
    for await (const piece of response.pieces()) {
      await output.appendFile(piece)
      downloaded += piece.length
      // The computer's clock may have been set back meanwhile.
      const elapsed = Math.abs(clock.now() - reported.at)
      if (elapsed < REPORT_INTERVAL_MS) continue
      onProgress(downloaded, total, (downloaded - reported.downloaded) / (elapsed / 1000))
      reported = { at: clock.now(), downloaded }
    }
  } finally {
    await output.close()
  }
  onProgress(downloaded, total || downloaded, 0)
}

function totalOf({ headers }: OpenResponse, already: number): number {
  const whole = Number(headers['content-range']?.split('/').pop())
  if (whole > 0) return whole
  const rest = Number(headers['content-length'])
  return rest > 0 ? rest + already : 0
}

/** A download's progress on a scale from 0 to `most`. */
export function downloadPercent(downloaded: number, total: number, most: number): number {
  return total > 0 ? Math.min(most, Math.floor((downloaded / total) * most)) : 0
}
