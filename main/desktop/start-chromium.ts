import { createInterface } from 'node:readline'
import { systemClock } from '../clock'
import { startClient } from '../main'
import { systemProcesses } from '../processes'
import { chromiumFromEnvironment } from './chromium-from-environment'

const { env } = process
const desktop = await chromiumFromEnvironment(env)
const { shell } = desktop

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => shell.app.quit())
createInterface({ input: process.stdin }).on('line', (line) => shell.command(line))

await startClient({ ...desktop, env, clock: systemClock, processes: systemProcesses })
