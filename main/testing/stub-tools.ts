import { execFile } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeFile } from './fake-host'

/** Runs bash with stand-ins for system tools, given as name and script body. Returns the exit code and their calls. */
export async function runWithStubs(home: string, args: string[], stubs: Record<string, string>) {
  const [bin, record] = [join(home, 'bin'), join(home, 'calls')]
  for (const [name, body] of Object.entries(stubs)) {
    writeFile(join(bin, name), `#!/bin/bash\necho "${name} $*" >>"$CALLS"\n${body}\n`)
  }
  const env = { PATH: `${bin}:${process.env.PATH}`, HOME: home, CALLS: record }
  const code = await new Promise((resolve) =>
    execFile('/bin/bash', args, { env }, (error) => resolve(error?.code ?? 0)),
  )
  return { code, calls: existsSync(record) ? readFileSync(record, 'utf8') : '' }
}
