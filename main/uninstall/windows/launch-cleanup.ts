import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { win32 } from 'node:path'
import type { Host } from '../../host'
import type { CleanupResult } from './cleanup-files'
import { buildUninstallCleanupScript, type UninstallCleanupPlan, type UninstallCleanupRequest } from './cleanup-plan'
import { buildLauncherScript, POWERSHELL_OPTIONS } from './cleanup-scripts'

const POLL_MS = 100
const READY_LIMIT_MS = 30_000
/** Without it Windows PowerShell reads a script in the system's code page. */
const BYTE_ORDER_MARK = '\uFEFF'

type LaunchHost = Pick<Host, 'clock' | 'processes' | 'env'>

export const windowsFolder = (env: Host['env']) => env.SystemRoot || env.WINDIR || String.raw`C:\Windows`

/** Hands the deletion to a worker, which begins once this process has exited. */
export async function launchUninstallCleanup(
  host: LaunchHost,
  request: UninstallCleanupRequest,
): Promise<UninstallCleanupPlan> {
  const plan = buildUninstallCleanupScript(request)
  const archive = win32.join(win32.dirname(request.executable), 'resources', 'app.asar')
  if (!existsSync(request.executable) || !existsSync(archive)) {
    throw new Error('未找到完整的客户端安装目录，已取消卸载')
  }
  await handOverToWorker(host, plan)
  return plan
}

/** Authorises the worker only when it became ready in time; otherwise tells it that it must not delete. */
export async function handOverToWorker(host: LaunchHost, plan: UninstallCleanupPlan): Promise<void> {
  const powerShell = win32.join(windowsFolder(host.env), 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
  mkdirSync(plan.workDir, { recursive: true })
  writeFileSync(plan.scriptPath, BYTE_ORDER_MARK + plan.script)
  writeFileSync(plan.launcherPath, BYTE_ORDER_MARK + buildLauncherScript(powerShell, plan.scriptPath))
  for (const log of [plan.logPath, plan.errorLogPath]) writeFileSync(log, '')

  try {
    await launchUntilReady(host, powerShell, plan)
    authorize(plan)
  } catch (error) {
    try {
      writeFileSync(plan.cancelledPath, 'cancelled')
    } catch {
      // The missing authorisation stops the worker as well.
    }
    throw new Error(`${(error as Error).message}。清理日志目录：${plan.workDir}`, { cause: error })
  }
}

async function launchUntilReady({ clock, processes }: LaunchHost, powerShell: string, plan: UninstallCleanupPlan) {
  const timers: (() => void)[] = []
  try {
    await new Promise<void>((resolve, reject) => {
      const fail = (message: string) => reject(new Error(message))
      const poll = () => {
        const result = readResult(plan.resultPath)
        if (result?.state === 'failed') fail(result.message)
        else if (existsSync(plan.readyPath)) resolve()
      }
      timers.push(
        clock.every(POLL_MS, poll),
        clock.after(READY_LIMIT_MS, () => fail('清理程序启动超时，卸载未执行')),
      )

      const options = { cwd: plan.workDir, outputFile: plan.launcherLogPath }
      processes.start(powerShell, [...POWERSHELL_OPTIONS, plan.launcherPath], options).ended.then(
        ({ code, signal }) => {
          if (code !== 0) fail(`清理启动器退出，卸载未执行（退出码：${code ?? '未知'}，信号：${signal ?? '无'}）`)
        },
        (cause) => reject(new Error('无法启动 PowerShell，卸载未执行', { cause })),
      )
    })
  } finally {
    for (const stop of timers) stop()
  }
}

function readResult(path: string): CleanupResult | undefined {
  try {
    return JSON.parse(readFileSync(path, 'utf8').replace(BYTE_ORDER_MARK, ''))
  } catch {
    // Not written yet, or being rewritten.
    return undefined
  }
}

/** Written under another name first, so that the worker never sees it half written. */
function authorize({ authorizedPath }: UninstallCleanupPlan): void {
  try {
    writeFileSync(`${authorizedPath}.pending`, 'authorized')
    renameSync(`${authorizedPath}.pending`, authorizedPath)
  } catch (error) {
    throw new Error('无法确认清理启动状态，卸载未执行', { cause: error })
  }
}
