/*
 * Starts, confirms or cancels the uninstall.
 */
import type { Host } from '../host'
import type { BridgeHandlers } from './handlers'

/** Only the confirmation window may call these; see the sender rules. */
export function uninstallHandlers({ shell, state }: Host, runUninstall: () => Promise<void>) {
  return {
    'start-uninstall': runUninstall,
    'confirm-uninstall': () => {
      // Set before the window closes, so that whatever reacts to the closing already sees that the
      // client is quitting.
      state.isQuitting = true
      state.uninstallConfirmWindow?.close()
      return runUninstall()
    },
    'cancel-uninstall': () => {
      state.uninstallConfirmWindow?.close()
      // In uninstall-only mode cancelling ends the program.
      if (state.uninstallOnlyMode) shell.app.exit(0)
    },
  } satisfies BridgeHandlers
}
