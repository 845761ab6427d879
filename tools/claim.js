import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const isWindows = process.platform === 'win32'

/**
 * Claims a piece of work for this process. Returns what ends the claim, or nothing while another process holds it. The
 * claim is a local socket, so it also ends with its process, however that ends.
 * @param {string} work
 * @returns {Promise<(() => void) | undefined>}
 */
export async function claim(work) {
  // Each user has sockets of their own: nobody can remove another's.
  const hash = createHash('sha256').update(`${process.getuid?.()} ${work}`).digest('hex')
  const name = `corvane-${hash.slice(0, 16)}`
  const path = isWindows ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
  const first = await listen(path)
  if (first) return first
  if (await answers(path)) return undefined
  // A process that was killed leaves the socket's file behind, except on Windows.
  if (!isWindows) rmSync(path, { force: true })
  return listen(path)
}

/**
 * Does the work once no other process does it.
 * @template Result
 * @param {string} work
 * @param {() => Promise<Result>} run
 */
export async function inTurn(work, run) {
  let end = await claim(work)
  if (!end) console.log('Waiting for another command that installs packages or builds in this folder …')
  while (!end) {
    await wait(500)
    end = await claim(work)
  }
  try {
    return await run()
  } finally {
    end()
  }
}

/**
 * Gives nothing when the path is taken. Where there can be no socket, the work goes on without a claim.
 * @type {(path: string) => Promise<(() => void) | undefined>}
 */
function listen(path) {
  return new Promise((resolve) => {
    const server = createServer((socket) => socket.destroy()).unref()
    server.once('error', (/** @type {NodeJS.ErrnoException} */ { code }) =>
      resolve(code === 'EADDRINUSE' ? undefined : () => undefined),
    )
    server.listen(path, () => resolve(() => void server.close()))
  })
}

/** @type {(path: string) => Promise<boolean>} */
function answers(path) {
  return new Promise((resolve) => {
    const socket = connect(path, () => {
      socket.destroy()
      resolve(true)
    })
    socket.once('error', () => resolve(false))
  })
}
