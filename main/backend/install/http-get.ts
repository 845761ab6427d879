import type { DesktopShell, HttpResponse } from '../../desktop/shell'
import type { Clock } from '../../host'

const REDIRECTS = [301, 302, 307, 308]
const MAX_REDIRECTS = 5
const IDLE_MS = 60_000

export interface HttpOptions {
  shell: Pick<DesktopShell, 'httpGet'>
  clock: Pick<Clock, 'after'>
  idleMs?: number
  /** Ends the request and the reading of its response. */
  signal?: AbortSignal
}

/** A response whose body is unread. */
export interface OpenResponse extends Omit<HttpResponse, 'body'> {
  pieces(): AsyncGenerator<Buffer, void>
  /** Must follow in any case: otherwise the server goes on sending what nobody reads. */
  end(): void
}

/** The response after any redirects. Programs are fetched this way, so only safe URLs are followed. */
export async function httpGetFollowRedirects(
  link: string,
  headers: Record<string, string>,
  options: HttpOptions,
): Promise<OpenResponse> {
  let url = safeDownloadUrl(link)
  for (let redirects = 0; ; redirects++) {
    const response = await get(url, headers, options)
    if (!REDIRECTS.includes(response.status)) return response
    response.end()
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

async function get(
  url: URL,
  headers: Record<string, string>,
  { shell, clock, idleMs = IDLE_MS, signal }: HttpOptions,
): Promise<OpenResponse> {
  const ending = new AbortController()
  const end = () => ending.abort()

  /** Waits for the network, though not for ever. */
  async function receive<T>(next: Promise<T>): Promise<T> {
    let isIdle = false
    const stopTimer = clock.after(idleMs, () => {
      isIdle = true
      end()
    })
    try {
      return await next
    } catch (error) {
      const message = isIdle ? `连接超时（${idleMs / 1000}s）` : '网络连接中断，请检查网络后重试'
      throw new Error(message, { cause: error })
    } finally {
      stopTimer()
    }
  }

  const either = AbortSignal.any(signal ? [ending.signal, signal] : [ending.signal])
  const { body, ...response } = await receive(shell.httpGet(url.href, headers, either))
  return {
    ...response,
    end,
    async *pieces() {
      const unread = body[Symbol.asyncIterator]()
      for (;;) {
        const { done, value } = await receive(unread.next())
        if (done) return
        yield value
      }
    },
  }
}
