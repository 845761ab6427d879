/*
 * Turns reports of the visible windows into console lines and a JSON file, remembering the last
 * route of each window id between calls.
 */
import { renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { OpenWindow } from '../chromium'

/** Prints each route as it becomes visible, and keeps the list in a file for tools and journeys. */
export function windowList(home: string, headless: boolean) {
  const file = join(home, 'windows.json')
  const printed = new Map<number, string | undefined>()

  return (windows: OpenWindow[], debugUrl: string): void => {
    if (headless && windows.length > 0 && printed.size === 0) {
      console.log('The windows are headless. "npm run look" saves a picture of each; or add')
      console.log(`${new URL(debugUrl).host} to the targets of "chrome://inspect" in another Chromium.`)
    }
    for (const { id, url } of windows) {
      // An address ending in index.html#/settings gives "settings"; one without #/ gives
      // undefined, which prints nothing for a new window.
      const route = url.startsWith('data:') ? 'splash' : url.split('#/')[1]
      if (printed.get(id) !== route) console.log(`[window] ${route}`)
      printed.set(id, route)
    }
    // Written aside and then renamed, so that a reader doesn't meet a half-written list.
    writeFileSync(`${file}.new`, JSON.stringify({ debugUrl, windows }, null, 2))
    renameSync(`${file}.new`, file)
  }
}
