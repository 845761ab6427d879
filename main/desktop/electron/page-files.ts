import { join, posix, win32 } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { Session } from 'electron'
import { SETTINGS_SCRIPT } from '@/common/settings'

/**
 * Pages are files and may load other files, on Windows also those of other computers, where Windows signs in by itself.
 * They need only those of their own folder, and the settings of the run where that does not follow the built ones.
 * The session has one listener only.
 */
export function limitPageFiles({ webRequest }: Session, folder: string, runSettings?: string): void {
  const builtSettings = join(folder, SETTINGS_SCRIPT)
  const isAllowed = (url: string) => isFileIn(folder, url) || (!!runSettings && isFileIn(runSettings, url))
  webRequest.onBeforeRequest(({ url }, proceed) => {
    if (runSettings && isFileIn(builtSettings, url)) proceed({ redirectURL: pathToFileURL(runSettings).href })
    else proceed({ cancel: url.startsWith('file:') && !isAllowed(url) })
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
