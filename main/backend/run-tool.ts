import type { ProcessOptions, ProcessRunner, RunningProcess } from '../host'

/** Runs a program of the system to its end; rejects with its output when it fails. */
export async function runTool(
  processes: ProcessRunner,
  command: string,
  args: readonly string[],
  options: ProcessOptions = {},
): Promise<string> {
  const { code, signal, output } = await processes.start(command, args, { collectOutput: true, ...options }).ended
  if (code === 0) return output
  throw new Error(`${command} 未能完成（${signal ?? code}）: ${output.trim()}`)
}

/** Starts a program that outlives this process. Resolves once its process exists, rejects when it cannot start. */
export async function startDetached(
  processes: ProcessRunner,
  command: string,
  args: readonly string[],
  options: ProcessOptions = {},
): Promise<RunningProcess> {
  const started = processes.start(command, args, { detached: true, ...options })
  if (started.pid === undefined) await started.ended
  return started
}
