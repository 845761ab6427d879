import type { DesktopShell } from '../desktop/shell'

/** False when this start ends here: another instance comes to the front, or the user folder cannot be written. */
export async function isFirstInstance(shell: DesktopShell): Promise<boolean> {
  const { app } = shell
  try {
    if (await app.requestSingleInstanceLock()) return true
    app.exit(0)
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    await shell.showErrorBox(
      '无法写入用户文件夹',
      `程序需要在“${app.path('userData')}”中保存数据，但无法写入（${code ?? message}）。请检查该文件夹的权限和磁盘空间，然后重新启动程序。`,
    )
    app.exit(1)
  }
  return false
}
