import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { SystemPlatform } from '@/common/bridge'
import type { DesktopShell } from '../desktop/shell'

/** The backend program's folder, inside a package as inside the backend root. */
export const PROGRAM_FOLDER = 'velko_trading'

/** The executable of an unpacked package or of an installed backend. */
export function executableIn(root: string, platform: SystemPlatform): string {
  return join(root, PROGRAM_FOLDER, platform === 'win32' ? 'velko_trading.exe' : 'velko_trading')
}

/** Where the local backend lives: beside a packaged client, among its resources, else in the user's own folder. */
export function getBackendRoot(shell: DesktopShell): string {
  if (!shell.app.packaged) return userBackendRoot(shell)
  const holdsBackend = (root: string) => existsSync(join(root, PROGRAM_FOLDER))
  return [besideClient(shell), bundledBackendRoot(shell)].find(holdsBackend) ?? userBackendRoot(shell)
}

export function bundledBackendRoot(shell: DesktopShell): string {
  return join(shell.app.resourcesPath, 'backend')
}

export function userBackendRoot(shell: DesktopShell): string {
  const appData = shell.app.path('appData')
  return shell.platform === 'darwin'
    ? join(appData, 'Corvane', 'backend')
    : join(dirname(appData), 'Local', 'Corvane', 'backend')
}

/** Packages of the backend and of the client are downloaded here. */
export function tempDownloadsFolder(shell: DesktopShell): string {
  return join(shell.app.path('temp'), 'corvane_downloads')
}

function besideClient({ app, platform }: DesktopShell): string {
  // On macOS the program lies three folders deep in its bundle, and the backend is next to the bundle.
  return join(app.executablePath, platform === 'darwin' ? '../../../..' : '..', 'backend')
}
