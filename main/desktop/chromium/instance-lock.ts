import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** True for the first instance of this user folder; it is notified of every later one. */
export async function lockInstance(userData: string, onSecondInstance: () => void): Promise<boolean> {
  const address = lockAddress(userData)
  for (;;) {
    if (await holdLock(address, onSecondInstance)) return true
    if (await notifyHolder(address)) return false
    // A socket file without a listener was left by a crashed instance; on other systems the socket vanishes with its process.
    if (process.platform === 'darwin') rmSync(address, { force: true })
  }
}

function lockAddress(userData: string): string {
  const name = `corvane-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), name)
}

function holdLock(address: string, onSecondInstance: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      socket.on('error', () => undefined) // The second instance exits right after connecting.
      socket.end()
      onSecondInstance()
    })
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    )
    server.listen(address, () => {
      server.unref()
      resolve(true)
    })
  })
}

function notifyHolder(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end())
    socket.once('close', (failed) => resolve(!failed))
    socket.once('error', () => undefined) // "close" follows and reports the failure.
    socket.resume()
  })
}
