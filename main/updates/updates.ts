import type { Updates } from './contract'

/** No version check runs yet, so nothing is ever offered. */
export function createUpdates(): Updates {
  return {
    checkVersion: async () => null,
    versionUpdateState: () => ({ hasUpdate: false, data: null }),
    startPeriodicVersionCheck: () => undefined,
    canContinue: async () => undefined,
    isUpdating: () => false,
    continueRunningUpdate: async () => ({ continued: true }),
    promptAgainAfterClose: () => undefined,
  }
}
