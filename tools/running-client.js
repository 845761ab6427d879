import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { homeFolder } from './build-info.js'

/**
 * The client that runs in this home folder, or nothing. Its window list is missing before the first start, and stale
 * after a quit.
 * @returns {Promise<{ debugUrl: string, windows: import('../main/desktop/chromium').OpenWindow[] } | undefined>}
 */
export async function runningClient() {
  try {
    const list = JSON.parse(readFileSync(join(homeFolder(), 'windows.json'), 'utf8'))
    const response = await fetch(`${list.debugUrl}/json/version`, { signal: AbortSignal.timeout(2000) })
    const { webSocketDebuggerUrl } = /** @type {{ webSocketDebuggerUrl?: string }} */ (await response.json())
    return webSocketDebuggerUrl && list
  } catch {
    return undefined
  }
}
