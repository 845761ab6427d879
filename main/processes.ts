/*
 * Runs other programs through Node's spawn and turns the end of each into a promise of exit code,
 * signal and collected text. A start that fails, at once or later, reaches the caller as a
 * rejection, and that rejection is marked as handled so that callers who ignore it do not crash
 * the client.
 */
import { spawn } from 'node:child_process'
import { closeSync, openSync } from 'node:fs'
import type { ProcessEnd, ProcessOptions, ProcessRunner, RunningProcess } from './host'

export const systemProcesses: ProcessRunner = {
  start(command, args, options = {}) {
    try {
      return launch(command, args, options)
    } catch (error) {
      // Some spawn errors are thrown and others emitted: callers get a rejection for both.
      return { pid: undefined, ended: withoutCrash(Promise.reject(error)) }
    }
  },
  isRunning(id) {
    try {
      // Signal 0 sends nothing and only tests whether the process exists. EPERM means that it
      // exists but belongs to someone else, so it counts as running.
      return process.kill(Number(id), 0)
    } catch (error) {
      return (error as NodeJS.ErrnoException).code === 'EPERM'
    }
  },
}

function outputTarget({ outputFile, collectOutput }: ProcessOptions) {
  if (outputFile) return openSync(outputFile, 'a')
  return collectOutput ? 'pipe' : 'ignore'
}

function launch(command: string, args: readonly string[], options: ProcessOptions): RunningProcess {
  const { cwd, env, detached = false, timeoutMs, maxOutputBytes = Infinity } = options
  const output = outputTarget(options)
  const child = spawn(command, args, {
    cwd,
    env: { ...process.env, ...env },
    detached,
    timeout: timeoutMs,
    windowsHide: !options.visible,
    ...(options.verbatimArguments && { windowsVerbatimArguments: true, argv0: `"${command}"` }),
    stdio: ['ignore', output, output],
  })
  // The child has its own copy of the descriptor, so ours would only stay open for nothing.
  if (typeof output === 'number') closeSync(output)
  const printed: Buffer[] = []
  const complaints: Buffer[] = []
  let bytes = 0
  const collectInto = (pieces: Buffer[]) => (piece: Buffer) => {
    bytes += piece.length
    // Both streams count towards one limit. With a limit of 10 bytes, two pieces of 6 keep the
    // first and kill the child at the second.
    if (bytes > maxOutputBytes) child.kill()
    else pieces.push(piece)
  }
  child.stdout?.on('data', collectInto(printed))
  child.stderr?.on('data', collectInto(complaints))

  const ended = new Promise<ProcessEnd>((resolve, reject) => {
    child.once('error', reject)
    // Unlike "exit", "close" comes after the output streams have ended, so no text is lost.
    child.once('close', (code, signal) => {
      const pieces = code === 0 ? printed : [...printed, ...complaints]
      resolve({ code, signal, output: Buffer.concat(pieces).toString() })
    })
  })
  if (detached) child.unref()
  return { pid: child.pid, ended: withoutCrash(ended) }
}

/** Callers that only start a program need not handle its exit. */
function withoutCrash<T>(ended: Promise<T>): Promise<T> {
  ended.catch(() => undefined)
  return ended
}
