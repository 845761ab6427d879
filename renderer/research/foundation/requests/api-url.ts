import { embedModeState } from '@/renderer/shell/embed-mode'
import { isOverseasBuild } from '../edition'

/** Read on every request, because the host may set the origin at any time. */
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

/** The return URL after a visit to the web site: this page if the site hosts it, otherwise the site's research app. */
export function researchAppUrl(pageUrl: string = window.location.href): string {
  const isWeb = ({ protocol }: URL) => protocol === 'http:' || protocol === 'https:'
  const page = new URL(pageUrl)
  const root = new URL(withApiOrigin('/'), page)
  if (isWeb(page) && page.origin === root.origin) return pageUrl
  return isWeb(root) ? new URL('/yune/', root).href : '/yune/'
}
