import type { Host } from '../host'

const OPENED_BY_THE_SYSTEM = ['http:', 'https:', 'mailto:', 'tel:']

/** Where a page of the client lives; routes are fragments of the one entry page. */
export function pageUrl({ shell, state }: Host, route: string): string {
  return state.devServerUrl ? `${state.devServerUrl}/#/${route}` : `${shell.app.pagesUrl}#/${route}`
}

/** True for the client's own entry page, at any route. */
export function isClientPage({ shell, state }: Host, url: string): boolean {
  const asked = parse(url)
  if (!asked) return false
  if (state.devServerUrl) {
    return /^https?:$/.test(asked.protocol) && asked.origin === parse(state.devServerUrl)?.origin
  }
  return withoutFragment(asked) === withoutFragment(new URL(shell.app.pagesUrl))
}

function withoutFragment(url: URL): string {
  // The engine writes a Windows drive in capitals, however the client was started.
  const path = url.pathname.replace(/^\/[a-z]:/, (drive) => drive.toUpperCase())
  return `${url.protocol}//${url.host}${path}`
}

/** Web, mail and telephone URLs open in the system's default program; all others are ignored. */
export function openExternalUrl({ shell, logStartup }: Host, url: unknown): void {
  const asked = parse(url)
  if (!asked || !OPENED_BY_THE_SYSTEM.includes(asked.protocol)) return
  shell.openUrl(asked.href).catch((error) => logStartup(`系统未能打开 ${asked.protocol} 地址`, error))
}

/** Only an empty window that the page fills itself: a "blob:" document could reach the bridge through its opener. */
export function mayOpenAsWindow(url: string): boolean {
  return url === 'about:blank'
}

function parse(url: unknown): URL | undefined {
  return typeof url === 'string' && URL.canParse(url) ? new URL(url) : undefined
}
