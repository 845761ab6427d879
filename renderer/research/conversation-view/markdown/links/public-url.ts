import { WEB_URL } from './link-target'

const HOST_LABEL = /^(?!-)[a-z0-9-]{1,63}(?<!-)$/
const PRIVATE_HOST =
  /\.(?:localhost|local|localdomain|internal|lan|home|home\.arpa|test|invalid|example|corp|intranet|private|onion)$/

export const hostOf = (url: URL): string => url.hostname.replace(/\.$/, '')

/** A URL of a public web site: nothing that the client fetches from it can reach the user's own network by name. */
export function publicHttpUrl(text: string): URL | undefined {
  if (!WEB_URL.test(text) || !URL.canParse(text)) return undefined
  const url = new URL(text)
  if (url.username || url.password || url.port) return undefined
  const host = hostOf(url)
  const labels = host.split('.')
  const isName = labels.length >= 2 && host.length <= 253 && /^[a-z]/.test(labels.at(-1)!)
  return isName && labels.every((label) => HOST_LABEL.test(label)) && !PRIVATE_HOST.test(host) ? url : undefined
}

/** The pages of an installed client are files. */
const PAGE_FOLDER = 'file:///'

/**
 * False for an image that a page would load as a file. "//host/x.png" is one: on Windows it names another computer's
 * shared folder, where Windows signs in by itself and so gives away the user's login.
 */
export function isWebImage(source: string): boolean {
  if (!URL.canParse(source, PAGE_FOLDER)) return false
  return ['http:', 'https:', 'data:'].includes(new URL(source, PAGE_FOLDER).protocol)
}

export function publicImageSearchUrl(value: unknown): URL | undefined {
  const isFit = typeof value === 'string' && value.length <= 2048 && !/[\u0000-\u0020\u007f\\]/.test(value)
  return isFit ? publicHttpUrl(value) : undefined
}
