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

let skippedMs = 0
const clock = { ...systemClock, now: () => systemClock.now() + skippedMs }

// Whoever read the output is gone, as after a closed terminal or a broken-off test.
for (const output of [process.stdout, process.stderr]) output.on('error', () => shell.app.quit())
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.app.quit())
createInterface({ input: process.stdin }).on('line', (line) => {
  // "skip 180": as if three minutes had passed, for journeys through long waits.
  const seconds = /^skip (\d+)$/.exec(line)?.[1]
  if (seconds) skippedMs += Number(seconds) * 1000
  else shell.command(line)
})

await startClient({ ...desktop, env, clock, processes: systemProcesses })
