import { systemProcesses } from '../../processes'
import type { ProcessEnd, ProcessOptions, ProcessRunner } from '../../host'

/** A program's result: its exit, an error when it cannot start, or "hangs". */
export type ProcessResult = Partial<ProcessEnd> | Error | 'hangs'

/** Records the programs that are started, as one line each, and returns the given results. Only `/bin/rm` really runs. */
export function fakeProcesses(resultOf: (line: string) => ProcessResult | undefined = () => undefined) {
  const lines: string[] = []
  const options: (ProcessOptions | undefined)[] = []
  const runner: ProcessRunner = {
    isRunning: () => true,
    start(command, args, given) {
      if (command === '/bin/rm') return systemProcesses.start(command, args, given)
      const line = [command, ...args].join(' ')
      lines.push(line)
      options.push(given)
      const end = resultOf(line) ?? {}
      if (end === 'hangs') return { pid: 7, ended: new Promise(() => undefined) }
      if (end instanceof Error) {
        const ended = Promise.reject(end)
        ended.catch(() => undefined)
        return { pid: undefined, ended }
      }
      return { pid: 7, ended: Promise.resolve({ code: 0, signal: null, output: '', ...end }) }
    },
  }
  return { runner, lines, options }
}
