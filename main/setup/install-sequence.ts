import { existsSync } from 'node:fs'
import type { ProgressReport } from '@/common/bridge'
import { createBackendPackage } from '../backend/install/package'
import { createBackendService } from '../backend/service'
import type { Clock, Host } from '../host'
import { canInstallInto, clientExecutableIn, isValidInstallDir } from './install-folder'

type Report = (progress: ProgressReport) => void

/** The installer reports nothing while it runs, so these are timed, each after the previous one. */
const SETUP_FRONTEND_STAGES = [
  { delayMs: 300, percent: 10, message: '正在准备安装...' },
  { delayMs: 1200, percent: 25, message: '正在解压文件...' },
  { delayMs: 1800, percent: 45, message: '正在写入程序文件...' },
  { delayMs: 1200, percent: 65, message: '正在配置注册表...' },
  { delayMs: 800, percent: 80, message: '正在创建快捷方式...' },
  { delayMs: 600, percent: 92, message: '正在完成安装...' },
]

/** Runs the client's installer. False after a failure, which is reported as "error". */
export async function installClient(host: Host, installer: string, folder: string, report: Report): Promise<boolean> {
  const reportFrontend: Report = (progress) => report({ ...progress, stage: 'frontend' })
  const failure = await runClientInstaller(host, installer, folder, reportFrontend)
  const message = failure ?? '前端安装完成，正在准备下载后端...'
  if (failure) reportFrontend({ phase: 'error', percent: 0, message })
  else reportFrontend({ phase: 'frontend-done', percent: 100, message, installDir: folder })
  return !failure
}

/** Returns the message of a failure. */
async function runClientInstaller({ clock, processes }: Host, installer: string, folder: string, report: Report) {
  if (!existsSync(installer)) return `找不到安装包: ${installer}`
  if (!isValidInstallDir(folder)) return '安装失败: 安装位置无效'
  // The installer would remove the client that is there, and end as if all were well.
  if (!(await canInstallInto(folder))) return `安装失败: 不能在“${folder}”中写入文件`
  const stopProgress = simulateFrontendProgress(clock, report)
  try {
    // NSIS reads "/D=" only unquoted and as the last argument.
    const { code, signal } = await processes.start(installer, ['/S', `/D=${folder}`], { verbatimArguments: true }).ended
    if (code !== 0) {
      console.error('[安装器] NSIS 退出码:', code)
      return `安装失败，退出码: ${code ?? signal}`
    }
    return existsSync(clientExecutableIn(folder)) ? undefined : `安装失败: “${folder}”中没有客户端程序`
  } catch (error) {
    console.error('[安装器] spawn 失败:', error)
    return `安装失败: ${(error as Error).message}`
  } finally {
    stopProgress()
  }
}

/** Returns a function that cancels the stages that are still due. */
function simulateFrontendProgress(clock: Clock, report: Report): () => void {
  let dueMs = 0
  const timers = SETUP_FRONTEND_STAGES.map(({ delayMs, percent, message }) => {
    dueMs += delayMs
    return clock.after(dueMs, () => report({ phase: 'installing', percent, message }))
  })
  return () => timers.forEach((cancel) => cancel())
}

/** A failure is reported as "error". */
export async function installBackend(host: Host, reportProgress: Report): Promise<void> {
  const report: Report = (progress) => reportProgress({ ...progress, stage: 'backend' })
  const backendPackage = createBackendPackage(host)
  try {
    // The backend of an earlier installation may be running, even without its client.
    await backendPackage.installBackend(report, createBackendService(host, backendPackage).stop)
  } catch (error) {
    host.logStartup('[安装器] 后端安装失败', error)
    report({ phase: 'error', percent: 0, message: (error as Error).message })
  }
}
