import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import { atMost } from '../clock'
import { showWindow } from './page-window'
import { pageUrl } from './urls'

/** Windows can lose "ready-to-show" for a hidden window with a title-bar overlay. */
export const FIRST_PAINT_GRACE_MS = 300
/** A page that renders no text is shown all the same. */
const CONTENT_GRACE_MS = 2000

/** Loads a route; resolves when its window can be shown with content, rejects when the page does not load. */
export async function loadAppRoute(host: Host, window: DesktopWindow, route: string): Promise<void> {
  if (host.state.devServerUrl) window.openDeveloperTools()
  const painted = new Promise<void>((resolve) => window.on('ready-to-show', () => resolve()))
  await window.load(pageUrl(host, route))
  await Promise.all([
    atMost(host.clock, FIRST_PAINT_GRACE_MS, painted),
    atMost(host.clock, CONTENT_GRACE_MS, window.contentRendered()),
  ])
}

/** For windows that need no splash behind them: shown once loaded, removed when the page fails. True when loaded. */
export async function loadAndShow(
  host: Host,
  window: DesktopWindow,
  route: string,
  mayShow = () => true,
): Promise<boolean> {
  try {
    await loadAppRoute(host, window, route)
  } catch (error) {
    if (window.isDestroyed()) return false
    host.logStartup(`页面 ${route} 未能打开`, error)
    window.destroy()
  }
  if (window.isDestroyed()) return false
  if (mayShow()) showWindow(window)
  return true
}
