import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../host'

/** Empties "backend-start.log" of the per-user folder "logs" and returns the writer for one start. */
export function openStartLog({ shell, clock }: Host): (message: string) => void {
  const folder = join(shell.app.path('userData'), 'logs')
  const file = join(folder, 'backend-start.log')
  // A log that cannot be written must not stop the start; the console has every line.
  const quietly = (write: () => void) => {
    try {
      write()
    } catch {
      return
    }
  }
  quietly(() => {
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, '')
  })
  return (message) => {
    quietly(() => appendFileSync(file, `[${new Date(clock.now()).toISOString()}] ${message}\n`))
    console.log('[后端启动]', message)
  }
}
