import { atMost } from '../clock'
import type { Host } from '../host'

const STEP_MS = 100
const OPENING_MS = 30_000
/** For a press: by the time that it says "still at work", it must not go out any more. Its user may have gone on. */
const PRESS_MS = 5000
/** A backend that has been away for longer has not just restarted. */
const RESTART_SECONDS = 10

/**
 * Whether what listens on the backend's port is known to be this user's. Otherwise nobody may send anything there: once the
 * backend has ended, a waiting program of another user has its port at once. Asked before every request, so no query of the
 * system is made here.
 */
export function isPortOpen({ state, processes }: Host): boolean {
  const { backendListeners: ids = [] } = state
  if (ids.length > 0 && !ids.some(processes.isRunning)) state.backendListeners = undefined
  return state.devMode || state.backendListeners !== undefined
}

const openings = new WeakMap<Host, Promise<boolean>>()

/**
 * For what must not fail because the backend has just restarted. False if it does not come back. All wait for the same
 * opening: what was pressed first is sent first.
 */
export async function portOpens(host: Host, limitMs = PRESS_MS): Promise<boolean> {
  const opening = openings.get(host) ?? waitForOpening(host).finally(() => openings.delete(host))
  openings.set(host, opening)
  return (await atMost(host.clock, limitMs, opening)) ?? false
}

async function waitForOpening(host: Host): Promise<boolean> {
  const { state, clock } = host
  // By the clock: nothing goes out after a night in which the computer slept.
  const deadline = clock.now() + OPENING_MS
  while (!isPortOpen(host)) {
    // What was pressed before a sign-out must not go to the backend that starts after it.
    const isOver = state.isQuitting || state.closingMainOnPurpose || clock.now() >= deadline
    if (isOver || state.secondsWithoutBackend > RESTART_SECONDS) return false
    await clock.sleep(STEP_MS)
  }
  return true
}
