import type { Host } from '../host'
import type { FirstInstall } from './first-install'
import type { Splash } from './splash'
import type { RunStartupFlow } from './startup-flow'

/** Installs the backend when it is missing, then starts. Also the retry of its own error page. */
export async function prepareAndStart(
  host: Host,
  splash: Splash,
  install: FirstInstall,
  runStartupFlow: RunStartupFlow,
): Promise<void> {
  const { state, logStartup } = host
  try {
    if (state.isQuitting || !(await splash.ensureSplashWindow())) return
    if (!(await install.ensureBackendInstalled())) return
    if (!state.isQuitting && !state.loginWindow && !state.mainWindow) await runStartupFlow()
  } catch (error) {
    logStartup('准备启动失败', error)
    await splash.showSplashError('暂时无法完成启动，请重试。', () =>
      prepareAndStart(host, splash, install, runStartupFlow),
    )
  }
}

/** macOS moves a quarantined download to a read-only place, where no backend is found and nothing can be saved. */
export async function refuseTranslocatedStart({ shell }: Host): Promise<boolean> {
  const path = shell.app.executablePath
  if (shell.platform !== 'darwin' || !path.includes('/AppTranslocation/')) return false
  await shell.showErrorBox(
    '请先运行「一键放行.command」',
    [
      'macOS 检测到本程序带有下载隔离标记，已把它挪到临时只读目录运行，',
      '这会导致后端找不到、数据无法保存。',
      '',
      '解决办法：',
      '1. 关闭本窗口，回到解压出来的 Corvane 文件夹',
      '2. 双击其中的「一键放行.command」，看到"已放行"后关掉终端窗口',
      '3. 重新双击 Corvane.app',
      '',
      '当前运行路径：',
      path,
    ].join('\n'),
  )
  shell.app.exit(1)
  return true
}
