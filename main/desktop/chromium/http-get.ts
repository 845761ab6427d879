import http from 'node:http'
import https from 'node:https'
import type { HttpResponse } from '../shell'

export function httpGet(url: string, headers: Record<string, string>, signal: AbortSignal): Promise<HttpResponse> {
  return new Promise((resolve, reject) => {
    const { request } = url.startsWith('https:') ? https : http
    const sent = request(url, { headers, agent: false, signal }, (response) => {
      // Until the caller reads the response, a connection error would have no listener.
      response.on('error', () => undefined)
      resolve({ status: response.statusCode ?? 0, headers: response.headers, body: response })
    })
    sent.on('error', reject)
    sent.end()
  })
}
