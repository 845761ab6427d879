import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'

/** An error for the user may hold the one of the system. */
const withCause = (detail: unknown): string =>
  detail instanceof Error && detail.cause !== undefined ? `${detail}: ${withCause(detail.cause)}` : String(detail)

/** Writes "startup-update.log" of the per-user folder "logs", and the same line to the console. */
export function createStartupLog(userData: string, now: () => number): (message: string, detail?: unknown) => void {
  const folder = join(userData, 'logs')
  return (message, detail) => {
    const line = `[${new Date(now()).toISOString()}] ${message}${detail === undefined ? '' : `: ${withCause(detail)}`}`
    console.log(`[启动更新] ${line}`)
    try {
      mkdirSync(folder, { recursive: true })
      appendFileSync(join(folder, 'startup-update.log'), `${line}\n`)
    } catch {
      // A log that cannot be written must not stop the start; the console has the line.
    }
  }
}
