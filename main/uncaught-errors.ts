import { createStartupLog } from './files/startup-log'

/** Logs uncaught errors of the main process, which then goes on: its death would leave the backend unsupervised. */
export function logUncaughtErrors(userData: string): void {
  const log = createStartupLog(userData, Date.now)
  const describe = (error: unknown) => (error instanceof Error && error.stack) || String(error)
  process.on('uncaughtException', (error) => log('主进程出现未捕获的错误', describe(error)))
  process.on('unhandledRejection', (reason) => log('主进程出现未处理的异步错误', describe(reason)))
}
