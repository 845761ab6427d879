/*
 * Lets browser code run in Node tests, with replaced page globals and a real HTTP server that
 * records what it receives. The storage map, the event targets and the request list are handed to
 * the test, which can inspect or change them while the code under test uses the same objects. The
 * test has to close the server itself.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { vi } from 'vitest'
// Vue checks for a real document once, on load.
import 'vue'

/** A Storage backed by a map that the test can inspect. */
export const storageOver = (entries: Map<string, string>) => ({
  // A Map gives undefined for a missing key where Storage gives null; an empty text is returned as
  // it is.
  getItem: (key: string) => entries.get(key) ?? null,
  setItem: (key: string, value: string) => void entries.set(key, value),
  removeItem: (key: string) => void entries.delete(key),
  key: (at: number) => [...entries.keys()][at] ?? null,
  get length() {
    return entries.size
  },
})

/** Stubs the browser globals that the foundation uses, for tests in Node. */
export function stubPage(stored: Record<string, string> = {}) {
  const storage = new Map(Object.entries(stored))
  const localStorage = storageOver(storage)
  const page = Object.assign(new EventTarget(), { location: { href: 'file:///app/index.html' }, localStorage })
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible', hidden: false, cookie: '' })
  vi.stubGlobal('window', page)
  vi.stubGlobal('document', document)
  vi.stubGlobal('localStorage', localStorage)
  let signOuts = 0
  page.addEventListener('yune-auth-required', () => signOuts++)
  // A function, so that the test reads the count at the time it asks; a plain number would stay 0.
  return { storage, page, document, signOuts: () => signOuts }
}

export interface SeenRequest {
  method: string
  url: string
  headers: IncomingMessage['headers']
  body: string
}

/** A real HTTP server on a free port; the test provides the handler. */
export async function startServer(respond: (request: SeenRequest, response: ServerResponse) => void) {
  const requests: SeenRequest[] = []
  const server = createServer((incoming, response) => {
    const pieces: Buffer[] = []
    incoming.on('data', (piece: Buffer) => pieces.push(piece))
    incoming.on('end', () => {
      const { method = '', url = '', headers } = incoming
      // The pieces are joined before decoding, since a character of several bytes may be split
      // between two of them.
      const request = { method, url, headers, body: Buffer.concat(pieces).toString() }
      requests.push(request)
      respond(request, response)
    })
  })
  // Port 0 lets the system choose, so the origin can be read only once the server listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    close: () => {
      // Without this, close would wait for connections that are still in use.
      server.closeAllConnections()
      server.close()
    },
  }
}

export function sendJson(response: ServerResponse, status: number, body: unknown, headers = {}): void {
  response.writeHead(status, { 'Content-Type': 'application/json', ...headers }).end(JSON.stringify(body))
}
