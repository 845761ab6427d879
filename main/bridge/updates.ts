import type { ClientState } from '../host'
import type { Updates } from '../updates/contract'
import type { BridgeHandlers } from './handlers'

/** Updates of the running client; what the start offers is continued with the start's own channels. */
export function updateHandlers(state: ClientState, updates: Updates) {
  return {
    'get-version-update-state': () => updates.versionUpdateState(),
    'open-update-dialog': () => updates.openUpdateDialog(),
    // The record is fetched again: a page must not name the package that gets installed.
    'show-update-from-main': async () => void (await updates.openUpdateDialog()),
    'continue-running-update': (caller) =>
      caller === state.updateWindow
        ? updates.continueRunningUpdate()
        : { continued: false, message: '请从当前更新窗口继续操作。' },
    'update-backend': (caller, url, version) => updates.updateBackend(caller, url, version),
    'download-client-update': (_caller, macPackageUrl) => updates.downloadClientUpdate(macPackageUrl),
  } satisfies BridgeHandlers
}
