import { embedModeState } from '@/renderer/shell/embed-mode'
import { isOverseasBuild } from '../edition'

/** All of this is read anew for each request: the host may set the origin at any time. */
export function withApiOrigin(path: string): string {
  const origin = embedModeState.apiOrigin
  return origin ? `${origin.replace(/\/$/, '')}/${path.replace(/^\//, '')}` : path
}

export function researchApiBase(): string {
  const override = embedModeState.apiBaseOverride
  if (override) return override.replace(/\/$/, '')
  return withApiOrigin(`${isOverseasBuild ? '/zwkApi' : '/velkoApi'}/yune/api`)
}

export const apiUrl = (path: string): string => `${researchApiBase()}/${path.replace(/^\/+/, '')}`

/** Where the user comes back to after a visit to the web site: this page when it lives there, else the site's own. */
export function researchAppUrl(pageUrl: string = window.location.href): string {
  const isWeb = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:'
  const page = new URL(pageUrl)
  const root = new URL(withApiOrigin('/'), page)
  if (isWeb(page) && page.origin === root.origin) return pageUrl
  return isWeb(root) ? new URL('/yune/', root).href : '/yune/'
}
