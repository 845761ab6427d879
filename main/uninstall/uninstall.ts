import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { LOGIN_KEYS } from '@/common/storage-keys'
import type { BackendSupervisor } from '../backend/contract'
import { getBackendRoot, tempDownloadsFolder } from '../backend/layout'
import type { Host } from '../host'
import { createUninstallProgressWindow } from '../windows/uninstall-window'
import { cleanupMacResidue, runningBundle } from './mac/residue'
import { createCleanupRequest } from './windows/cleanup-request'
import { launchUninstallCleanup } from './windows/launch-cleanup'

/** Retries while a program still writes into the folder. */
const remove = (path: string) => rm(path, { recursive: true, force: true, maxRetries: 5 })

/** The system's own errors have a code and an English message. */
const reasonOf = ({ code, path, message }: NodeJS.ErrnoException): string =>
  code && path ? `无法访问“${path}”（${code}），请关闭正在使用它的程序，并检查权限和磁盘空间后重试` : message

/** Returns `runUninstall`, which runs once and ends with the client's exit, or with an error on the progress page. */
export function createUninstall(host: Host, backend: Pick<BackendSupervisor, 'stopBackendService'>) {
  const { shell, state, clock } = host
  let running: Promise<void> | undefined

  function report(percent: number, message: string, phase = 'uninstalling'): void {
    state.uninstallProgressWindow?.send('uninstall-progress', { phase, percent, message })
  }

  async function runUninstall(): Promise<void> {
    state.isQuitting = true
    await createUninstallProgressWindow(host)
    if (state.uninstallProgressWindow) await clock.sleep(200)
    try {
      await uninstall()
      shell.app.exit(0)
    } catch (error) {
      console.error('[卸载] 失败:', error)
      const message = reasonOf(error as Error)
      if (state.uninstallProgressWindow) return report(0, message, 'error')
      // With no window left to close, the client could never exit.
      await shell.showErrorBox('卸载失败，请重试', message)
      shell.app.exit(0)
    }
  }

  async function uninstall(): Promise<void> {
    const onWindows = shell.platform === 'win32'
    if (onWindows && !shell.app.packaged) throw new Error('开发模式不支持卸载，请从已安装的客户端执行卸载')
    report(10, '正在关闭应用...')
    for (const window of shell.windows()) if (window !== state.uninstallProgressWindow) window.close()
    await clock.sleep(300)
    report(30, '正在停止后端服务...')
    await backend.stopBackendService()
    await (onWindows ? handOverCleanup() : deleteEverything())
  }

  /** Windows cannot delete a running program: a worker does it after the exit. */
  async function handOverCleanup(): Promise<void> {
    report(50, '正在准备清理程序...')
    const { resultPath } = await launchUninstallCleanup(host, createCleanupRequest(host))
    console.log('[卸载] 清理程序已就绪，结果将写入:', resultPath)
    report(95, '程序即将退出，随后自动完成清理...')
    await clock.sleep(500)
  }

  async function deleteEverything(): Promise<void> {
    const logAndSkip = (what: string) => (error: unknown) => console.error(`[卸载] ${what}失败:`, error)
    report(40, '正在删除后端文件...')
    const backendRoot = getBackendRoot(shell)
    if (existsSync(backendRoot)) {
      await clock.sleep(800)
      await remove(backendRoot)
    }

    report(70, '正在清理用户数据...')
    // The browser engine still runs, and may write the login token back when it ends.
    await state.uninstallProgressWindow?.clearPageStorage(LOGIN_KEYS).catch(logAndSkip('清除页面数据'))
    await remove(shell.app.path('userData')).catch(logAndSkip('删除用户数据'))
    await remove(tempDownloadsFolder(shell))

    report(90, '正在卸载程序...')
    if (shell.platform === 'darwin') {
      await cleanupMacResidue(host)
      const bundle = runningBundle(host)
      const isOwnBundle = shell.app.packaged && bundle.endsWith('.app') && existsSync(bundle)
      if (isOwnBundle) await shell.moveToTrash(bundle).catch(logAndSkip('移到废纸篓'))
    }
    report(100, '卸载完成', 'done')
    await clock.sleep(2000)
  }

  return () => (running ??= runUninstall())
}
