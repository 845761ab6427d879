const FIRST_RETRY_MS = 5000
const SLOWEST_RETRY_MS = 60_000

/** How long a failed autosave waits before it repeats itself: ever longer while the service stays out of reach. */
export const retryDelay = (failures: number): number => Math.min(FIRST_RETRY_MS * 2 ** (failures - 1), SLOWEST_RETRY_MS)
