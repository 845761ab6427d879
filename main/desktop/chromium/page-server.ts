/*
 * Answers requests from one folder over HTTP on the loopback address, plus a settings script held
 * in memory. servePages sets up the handler, takes the remembered port or a free one, and returns
 * the address of index.html. A path that can't be decoded, lies outside the folder or isn't a file
 * gets a 404.
 */
import { createReadStream } from 'node:fs'
import { readFile, stat, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, resolve, sep } from 'node:path'
import { SETTINGS_SCRIPT } from '@/common/settings'

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
}

/** Serves the built pages on this machine only: Chromium blocks module scripts on file URLs. */
export async function servePages(folder: string, settingsScript: string, portFile: string): Promise<string> {
  const root = resolve(folder)
  const server = createServer((request, response) => {
    const path = decodePath(request.url)
    if (path === `/${SETTINGS_SCRIPT}`) {
      response.writeHead(200, { 'content-type': TYPES['.js'], 'cache-control': 'no-store' })
      return response.end(settingsScript)
    }
    // The dot keeps the path relative to the root. An encoded slash survives URL parsing:
    // /..%2Fsecret decodes to /../secret, resolves beside the folder and fails the prefix check.
    // The separator in that check excludes a sibling such as pages-old next to pages.
    const file = path && resolve(root, `.${path}`)
    const missing = () => response.writeHead(404).end()
    if (!file || !file.startsWith(root + sep)) return missing()
    stat(file).then((found) => {
      if (!found.isFile()) return missing()
      response.writeHead(200, {
        'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
        'content-length': found.size,
        'cache-control': 'no-store',
      })
      createReadStream(file).pipe(response)
    }, missing)
  })
  const port = await listenAgain(server, portFile)
  // The listening server alone doesn't keep the process running.
  server.unref()
  return `http://127.0.0.1:${port}/index.html`
}

function decodePath(url = '/'): string | undefined {
  try {
    return decodeURIComponent(new URL(url, 'http://pages').pathname)
  } catch {
    return undefined
  }
}

/** Pages keep their local storage only while their origin stays the same: the last port is reused when it is free. */
async function listenAgain(server: Server, portFile: string): Promise<number> {
  // A missing file or one without a number counts as 0, which lets the system pick a port.
  const last = Number(await readFile(portFile, 'utf8').catch(() => '0')) || 0
  await listen(server, last).catch(() => listen(server, 0))
  const { port } = server.address() as AddressInfo
  // Saved only when none was remembered: if 5000 is on file but taken, this run uses another port
  // and the next one tries 5000 again.
  if (!last) await writeFile(portFile, String(port))
  return port
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject)
      resolve()
    })
  })
}
