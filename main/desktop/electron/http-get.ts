import type { IncomingHttpHeaders } from 'node:http'
import { Readable } from 'node:stream'
import { net } from 'electron'
import type { HttpResponse } from '../shell'

/** Unlike the client of Node.js, Chromium's knows the system's proxy and the certificates that an office adds. */
export function httpGet(url: string, headers: Record<string, string>, signal: AbortSignal): Promise<HttpResponse> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const request = net.request({
      url,
      // The bytes are saved as the server has them, so that a part of them can be continued.
      headers: { ...headers, 'Accept-Encoding': 'identity' },
      cache: 'no-store',
      redirect: 'manual',
    })
    let body: Readable | undefined
    const fail = (error: Error) => {
      reject(error)
      body?.destroy(error)
    }
    signal.addEventListener('abort', () => {
      request.abort()
      // The request itself reports no error then.
      fail(new Error('aborted'))
    })
    // Not followed at once, a redirect ends the request with an error, which comes after this response.
    request.on('redirect', (status, _method, location) =>
      resolve({ status, headers: { location }, body: Readable.from([]) }),
    )
    request.on('response', (response) => {
      body = response as unknown as Readable
      // Until the caller reads the response, a connection error would have no listener.
      body.on('error', () => undefined)
      resolve({ status: response.statusCode, headers: response.headers as IncomingHttpHeaders, body })
    })
    request.on('error', fail)
    request.end()
  })
}
