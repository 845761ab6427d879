/*
 * Runs the setup program: one window, whose page picks a folder, starts the install and launches
 * the client through named channels. An install loads the progress page, waits for its signal or a
 * time limit, runs the client's installer and, if that succeeded, installs the backend. The
 * handlers share their state in one closure, which keeps the chosen folder and lets repeated calls
 * join the work already begun. Closing the window quits the program, except while the installer
 * runs, when the close is cancelled.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { ProgressReport } from '@/common/bridge'
import type { SetupChannels } from '@/common/setup-bridge'
import { startDetached } from '../backend/run-tool'
import { isFromClientPage } from '../bridge/handlers'
import { atMost } from '../clock'
import type { DesktopWindow } from '../desktop/shell'
import { createHost, type Host, type HostDependencies } from '../host'
import { isFirstInstance } from '../startup/first-instance'
import { loadAndShow } from '../windows/load-page'
import { bringToFront, createPageWindow } from '../windows/page-window'
import { pageUrl } from '../windows/urls'
import { apartFromData, canInstallInto, clientExecutableIn, defaultInstallDir, ownFolderIn } from './install-folder'
import { installBackend, installClient } from './install-sequence'

const PROGRESS_PAGE_LIMIT_MS = 10_000
const EXIT_DELAY_MS = 800

/**
 * Ties each channel to a handler with the same arguments, which may answer directly or with a
 * promise. A channel without a handler does not compile.
 */
type SetupHandlers = {
  [C in keyof SetupChannels]: (
    ...args: Parameters<SetupChannels[C]>
  ) => ReturnType<SetupChannels[C]> | Promise<ReturnType<SetupChannels[C]>>
}

/** Starts the setup program, which installs the client and its backend and then starts the client. */
export async function startSetup(dependencies: HostDependencies): Promise<void> {
  const host = createHost(dependencies)
  const { shell } = host
  // The program takes a while to unpack, so people start it again.
  if (!(await isFirstInstance(shell))) return
  await shell.app.whenReady()

  // The program quits with this window, so it never has to be opened again.
  const setupWindow = createPageWindow(host, {
    width: 530,
    height: 400,
    resizable: false,
    centered: true,
    frame: 'frameless',
    backgroundColor: '#ffffff',
  })
  setupWindow.on('closed', () => shell.app.quit())
  const showAgain = () => {
    // A window that is not visible yet is left alone: loadAndShow brings it up once there is a
    // page to see.
    if (!setupWindow.isDestroyed() && setupWindow.isVisible()) bringToFront(setupWindow)
  }
  shell.app.on('activate', showAgain)
  shell.app.on('second-instance', showAgain)

  const handlers = setupHandlers(host, setupWindow)
  shell.handleCalls(async (caller, channel, args) => {
    // The call must come from this window and from a page of the client in it, as a window can
    // also show other content. The own-property test below keeps inherited names such as
    // "toString" from being taken for channels.
    const accepted = caller.window === setupWindow && isFromClientPage(host, caller)
    if (!accepted || !Object.hasOwn(handlers, channel)) throw new Error('仅允许安装程序自己的页面执行此操作')
    return (handlers[channel as keyof SetupChannels] as (...args: unknown[]) => unknown)(...args)
  })
  await loadAndShow(host, setupWindow, 'setup')
}

/**
 * The two promises are set once and kept, so a second "start-install" or "launch-main-app" gets
 * the first one's promise and its folder argument is ignored.
 */
function setupHandlers(host: Host, window: DesktopWindow): SetupHandlers {
  const { shell, clock, processes } = host
  let installDir: string | undefined
  let installing: Promise<void> | undefined
  let launching: Promise<void> | undefined
  // Does nothing until an install replaces it, so a signal without a waiting install has no
  // effect.
  let onProgressReady = () => {}
  let installerRuns = false
  window.on('close', (closing) => {
    // The installer would end with this program and leave half a client.
    if (installerRuns) closing.cancel()
  })

  async function install(folder: string): Promise<void> {
    installDir = folder
    // The resolver is stored before the page is loaded, so even a very quick signal is not missed.
    const progressReady = new Promise<void>((resolve) => (onProgressReady = resolve))
    // Loading is not awaited: if it fails, the error is logged and the install still goes on after
    // the time limit.
    window
      .load(pageUrl(host, 'setup-progress'))
      .catch((error) => host.logStartup('页面 setup-progress 未能打开', error))
    await atMost(clock, PROGRESS_PAGE_LIMIT_MS, progressReady)
    // Up to here the window can still be closed, and then nothing has been installed.
    if (window.isDestroyed()) return
    const report = (progress: ProgressReport) => {
      // During the backend's installation the window may be closed again, so each report checks
      // that it is still there.
      if (!window.isDestroyed()) window.send('install-progress', progress)
    }
    installerRuns = true
    const installed = await installClient(host, clientInstallerPath(host), folder, report)
    installerRuns = false
    // A failed client install has already sent its own error, and the backend is not attempted.
    if (installed) await installBackend(host, report)
  }

  async function launchClient(folder: string): Promise<void> {
    const executable = clientExecutableIn(folder)
    if (!existsSync(executable)) console.warn('[安装器] 主程序 exe 不存在，跳过启动:', executable)
    else {
      // In the setup program's own folder the client would keep that from being removed.
      await startDetached(processes, executable, [], { visible: true, cwd: folder }).catch((error) =>
        host.logStartup('[安装器] 主程序启动失败', error),
      )
    }
    // Reached with or without a started client: the setup program exits even if the executable is
    // missing or could not be started.
    await clock.sleep(EXIT_DELAY_MS)
    shell.app.exit(0)
  }

  // The folder in "start-install" comes from the page, so it is kept apart from the data here too,
  // not just in the dialog. An empty one means the default.
  return {
    'get-default-install-dir': () => defaultInstallDir(host),
    async 'select-install-dir'() {
      const chosen = await shell.chooseFolder({
        title: '选择安装目录',
        defaultPath: defaultInstallDir(host),
        about: window,
      })
      if (!chosen) return null
      // The order matters, because the added subfolder can itself be a data folder. Choosing the
      // local application data folder gives its "Corvane" subfolder, which holds the backend, and
      // only then can apartFromData replace it with the default.
      const folder = apartFromData(host, ownFolderIn(host, chosen))
      if (await canInstallInto(folder)) return folder
      await shell.showErrorBox('无法安装到这个位置', `不能在“${folder}”中写入文件，请选择其他文件夹。`, window)
      return null
    },
    'minimize-window': () => window.minimize(),
    'close-window': () => shell.app.quit(),
    'start-install': (folder) => (installing ??= install(apartFromData(host, folder || defaultInstallDir(host)))),
    'setup-progress-ready': () => onProgressReady(),
    // The folder that was installed into comes first: a page must not choose which program runs.
    'launch-main-app': (folder) => (launching ??= launchClient(installDir ?? (folder || defaultInstallDir(host)))),
  }
}

/**
 * A packaged program uses only its own resources; the environment variable counts in development
 * alone, where it goes before the "core" folder next to the resources folder.
 */
function clientInstallerPath({ shell: { app }, env }: Host): string {
  const developmentFolder = env.CORVANE_CORE_FOLDER || join(app.resourcesPath, '..', 'core')
  return join(app.packaged ? join(app.resourcesPath, 'core') : developmentFolder, 'Corvane-core-setup.exe')
}
