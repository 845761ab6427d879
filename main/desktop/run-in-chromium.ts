import { createInterface } from 'node:readline'
import { systemClock } from '../clock'
import type { HostDependencies } from '../host'
import { systemProcesses } from '../processes'
import { logUncaughtErrors } from '../uncaught-errors'
import type { DevTerminal } from '../windows/dev-route'
import { chromiumFromEnvironment } from './chromium-from-environment'

/** Runs the client or the setup program in Node.js and Chromium, with the terminal as its desktop. */
export async function runInChromium(
  start: (dependencies: HostDependencies, terminal: DevTerminal) => Promise<void>,
  name?: string,
): Promise<void> {
  const { env } = process
  const desktop = await chromiumFromEnvironment(env, name)
  const { shell } = desktop
  logUncaughtErrors(shell.app.path('userData'))

  let openRoute: ((route: string) => void) | undefined
  let skippedMs = 0
  const clock = { ...systemClock, now: () => systemClock.now() + skippedMs }

  // The reader of the output is gone, as after a closed terminal or an aborted test.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => shell.app.quit())
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.app.quit())
  createInterface({ input: process.stdin }).on('line', (line) => {
    // "skip 180": as if three minutes had passed, for journeys through long waits.
    const seconds = /^skip (\d+)$/.exec(line)?.[1]
    const route = /^\s*(?:--)?route\s+(\S+)/.exec(line)?.[1]
    if (seconds) skippedMs += Number(seconds) * 1000
    else if (route) openRoute?.(route)
    else shell.command(line)
  })

  await start({ ...desktop, env, clock, processes: systemProcesses }, { onRoute: (listener) => (openRoute = listener) })
}
