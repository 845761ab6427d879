import type { Host } from '../host'
import { pageUrl } from './urls'

/** The terminal of a development run. */
export interface DevTerminal {
  onRoute(listener: (route: string) => void): void
}

const HOME_ROUTE = 'account-overview'

const withoutSlash = (route: string) => route.replace(/^#?\/*/, '')

/** The main window's first route. A development run may choose it with "--route /signal-monitor". */
export function initialRoute({ shell: { app } }: Host): string {
  const flag = app.packaged ? -1 : app.args.indexOf('--route')
  return (flag >= 0 && withoutSlash(app.args[flag + 1] ?? '')) || HOME_ROUTE
}

/** Opens a route that was typed into the terminal of a development run. */
export function openTypedRoute(host: Host, route: string): void {
  const window = host.state.mainWindow
  if (!window) return console.log('The main window is not open: log in first.')
  window.load(pageUrl(host, withoutSlash(route))).catch((error) => host.logStartup(`页面 ${route} 未能打开`, error))
}
