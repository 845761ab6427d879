import { win32 } from 'node:path'
import type { DesktopShell } from './desktop/shell'

/** The path in the one form in which Windows sees no difference. */
export function comparable(path: string): string {
  return win32.resolve(path).toLowerCase()
}

export function isOrContains(folder: string, path: string): boolean {
  return `${comparable(path)}\\`.startsWith(`${comparable(folder)}\\`)
}

/** Where the user keeps other files. The system knows no place for one on a removed drive. */
export function usersFolders({ app }: DesktopShell): string[] {
  return (['home', 'desktop', 'documents', 'downloads'] as const).flatMap((name) => {
    try {
      return [app.path(name)]
    } catch {
      return []
    }
  })
}
