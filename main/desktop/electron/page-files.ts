import { posix, win32 } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Session } from 'electron'

/**
 * Pages are files and may load other files, on Windows also those of other computers, where Windows signs in by itself.
 * They need only those of their own folder.
 */
export function refuseOtherFiles({ webRequest }: Session, folder: string): void {
  webRequest.onBeforeRequest(({ url }, proceed) => {
    proceed({ cancel: url.startsWith('file:') && !isFileIn(folder, url) })
  })
}

/** Compares paths, as one file has many URLs: they may differ in their escapes and in the case of a Windows drive. */
export function isFileIn(folder: string, url: string, windows = process.platform === 'win32'): boolean {
  const { isAbsolute, relative } = windows ? win32 : posix
  try {
    const path = relative(folder, fileURLToPath(url, { windows }))
    return !path.startsWith('..') && !isAbsolute(path)
  } catch {
    // Some URLs name no path, such as one with an escaped slash.
    return false
  }
}
