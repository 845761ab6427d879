import http, { type IncomingMessage } from 'node:http'
import https from 'node:https'

const REDIRECTS = [301, 302, 307, 308]
const MAX_REDIRECTS = 5
const IDLE_MS = 60_000

/** The unread response after any redirects. Programs are fetched this way, so only safe URLs are followed. */
export async function httpGetFollowRedirects(
  link: string,
  headers: Record<string, string> = {},
  options: { idleMs?: number; signal?: AbortSignal } = {},
): Promise<IncomingMessage> {
  let url = safeDownloadUrl(link)
  for (let redirects = 0; ; redirects++) {
    const response = await get(url, headers, options)
    if (!REDIRECTS.includes(response.statusCode ?? 0)) return response
    response.destroy()
    if (!response.headers.location) throw new Error(`重定向缺少 Location 头: ${url.href}`)
    if (redirects === MAX_REDIRECTS) throw new Error(`重定向次数过多: ${link}`)
    url = safeDownloadUrl(response.headers.location, url)
  }
}

/** HTTPS, or plain HTTP to this machine unless an HTTPS response redirected there. */
export function isSafeDownloadUrl(link: string, from?: URL): boolean {
  if (!URL.canParse(link, from?.href)) return false
  const { protocol, hostname } = new URL(link, from)
  const local = protocol === 'http:' && ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
  return protocol === 'https:' || (local && from?.protocol !== 'https:')
}

export function safeDownloadUrl(link: string, from?: URL): URL {
  if (!isSafeDownloadUrl(link, from)) throw new Error(`下载地址不安全，已取消下载: ${link}`)
  return new URL(link, from)
}

function get(
  url: URL,
  headers: Record<string, string>,
  { idleMs = IDLE_MS, signal }: { idleMs?: number; signal?: AbortSignal },
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const { request } = url.protocol === 'https:' ? https : http
    const sent = request(url, { headers, agent: false, signal })
    let response: IncomingMessage | undefined
    sent.setTimeout(idleMs, () => (response ?? sent).destroy(new Error(`连接超时（${idleMs / 1000}s）`)))
    sent.once('response', (incoming) => {
      response = incoming
      // Until the caller reads the response, a connection error would have no listener.
      incoming.on('error', () => undefined)
      resolve(incoming)
    })
    sent.on('error', reject)
    sent.end()
  })
}
