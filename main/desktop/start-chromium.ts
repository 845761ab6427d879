import { createInterface } from 'node:readline'
import { systemClock } from '../clock'
import { startClient } from '../main'
import { systemProcesses } from '../processes'
import { logUncaughtErrors } from '../uncaught-errors'
import { chromiumFromEnvironment } from './chromium-from-environment'

const { env } = process
const desktop = await chromiumFromEnvironment(env)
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

await startClient(
  { ...desktop, env, clock, processes: systemProcesses },
  { onRoute: (listener) => (openRoute = listener) },
)
