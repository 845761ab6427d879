import type { Host } from '../host'

const OPENED_BY_THE_SYSTEM = ['http:', 'https:', 'mailto:', 'tel:']

/** Where a page of the client lives; routes are fragments of the one entry page. */
export function pageAddress({ shell, state }: Host, route: string): string {
  return state.devServerUrl ? `${state.devServerUrl}/#/${route}` : `${shell.app.pagesAddress}#/${route}`
}

/** True for the client's own entry page, at any route. */
export function isClientPage({ shell, state }: Host, address: string): boolean {
  const asked = parse(address)
  if (!asked) return false
  if (state.devServerUrl) {
    return /^https?:$/.test(asked.protocol) && asked.origin === parse(state.devServerUrl)?.origin
  }
  return withoutFragment(asked) === withoutFragment(new URL(shell.app.pagesAddress))
}

function withoutFragment(address: URL): string {
  return `${address.protocol}//${address.host}${address.pathname}`
}

/** Web, mail and telephone addresses go to the system's own program; everything else stays closed. */
export function openExternalAddress({ shell, logStartup }: Host, address: unknown): void {
  const asked = parse(address)
  if (!asked || !OPENED_BY_THE_SYSTEM.includes(asked.protocol)) return
  shell.openAddress(asked.href).catch((error) => logStartup(`系统未能打开 ${asked.protocol} 地址`, error))
}

/** Only an empty window that the page fills itself: a "blob:" document could reach the bridge through its opener. */
export function mayOpenAsWindow(address: string): boolean {
  return address === 'about:blank'
}

function parse(address: unknown): URL | undefined {
  return typeof address === 'string' && URL.canParse(address) ? new URL(address) : undefined
}
