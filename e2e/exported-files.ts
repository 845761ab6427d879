import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { decode } from 'fast-png'
import jsQR from 'jsqr'
import { vi } from 'vitest'
import type { JourneyClient } from './client'

/** Waits for a file in the client's Downloads folder. Call it once the page reports that it has saved the file. */
export function downloadedFile(client: JourneyClient, name: RegExp): Promise<string> {
  const folder = join(client.home, 'Downloads')
  return vi.waitFor(
    () => {
      const files = existsSync(folder) ? readdirSync(folder) : []
      const found = files.find((file) => name.test(file))
      if (!found || readFileSync(join(folder, found)).length === 0)
        throw new Error(`No ${name} among [${files.join(', ')}]`)
      return join(folder, found)
    },
    { timeout: 120_000, interval: 200 },
  )
}

/** The rows of a CSV file as records keyed by its header. */
export function readCsv(file: string): Record<string, string>[] {
  const text = readFileSync(file, 'utf8')
    .replace(/^\uFEFF/, '')
    .trimEnd()
  const rows: string[][] = [[]]
  for (const [, quoted, plain, end] of text.matchAll(/(?:"((?:[^"]|"")*)"|([^,\r\n]*))(,|\r?\n|$)/g)) {
    rows.at(-1)!.push(quoted?.replaceAll('""', '"') ?? plain)
    if (end === '') break
    if (end !== ',') rows.push([])
  }
  const [header, ...body] = rows
  return body.map((cells) => Object.fromEntries(header.map((name, at) => [name, cells[at]])))
}

/** The width of a PNG file and the text of the QR code in it. */
export function readPoster(file: string): { width: number; link: string | undefined } {
  const { data, width, height } = decode(readFileSync(file))
  return { width, link: jsQR(Uint8ClampedArray.from(data), width, height)?.data }
}

/** `pdftoppm` comes with Poppler. */
export const canRenderPdf = spawnSync('pdftoppm', ['-v']).error === undefined

/** Renders a PDF's first page. `longestBlank` is the tallest one-coloured band, as a share of the page's width. */
export function renderPdf(file: string): { aspect: number; longestBlank: number } {
  const png = execFileSync('pdftoppm', ['-png', '-r', '40', '-singlefile', file], { maxBuffer: 2 ** 26 })
  const { data, width, height, channels } = decode(png)
  let [blank, longest] = [0, 0]
  for (let y = 0; y < height; y++) {
    // The last column may lie partly outside the page.
    const row = data.subarray(y * width * channels, ((y + 1) * width - 1) * channels)
    blank = row.every((value, at) => Math.abs(value - row[at % channels]) < 8) ? blank + 1 : 0
    longest = Math.max(longest, blank)
  }
  return { aspect: height / width, longestBlank: longest / width }
}
