import type { ProcessOptions, ProcessRunner } from '../host'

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
