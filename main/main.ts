/*
 * Wires the client together and drives its start. One host, with its shell, settings and mutable
 * state, goes to almost every part, and parts that need each other before both exist are linked by
 * callbacks that look the other up when called. Bridge handlers and most shell events are
 * registered before the wait for the shell to be ready. After it come the splash, the tray and the
 * preparation of the backend, with a check after the splash and after the preparation that ends
 * the start if a quit has begun meanwhile.
 */
import { createBackendPackage } from './backend/install/package'
import { isPortOpen } from './backend/port-access'
import { createBackendSupervisor } from './backend/supervisor'
import { agentMessageHandlers } from './bridge/agent-messages'
import { watchAgentPort } from './bridge/agent-port'
import { applicationHandlers } from './bridge/application'
import { handleBridgeCalls } from './bridge/handlers'
import { liveCliHandlers } from './bridge/live-cli'
import { backendCommandHandlers } from './bridge/backend-commands'
import { savedFileHandlers } from './bridge/saved-files'
import { startupHandlers } from './bridge/startup'
import { updateHandlers } from './bridge/updates'
import { uninstallHandlers } from './bridge/uninstall'
import { userRecordHandlers } from './bridge/user-records'
import { savePageDownloads } from './files/downloads'
import { createUserRecords } from './files/user-records'
import { createHost, type HostDependencies } from './host'
import { createStartupController } from './startup/controller'
import { startupOptions } from './startup/controller-options'
import { createFirstInstall } from './startup/first-install'
import { isFirstInstance } from './startup/first-instance'
import { createShowBackendNotReady } from './startup/not-ready'
import { stopInOrder } from './startup/quit'
import { prepareAndStart, refuseTranslocatedStart } from './startup/ready-sequence'
import { createSignOut } from './startup/sign-out'
import { createSplash } from './startup/splash'
import { createStartupFlow } from './startup/startup-flow'
import { watchMacBundleRemoval } from './uninstall/mac/bundle-watch'
import { installMacCleanupAgent } from './uninstall/mac/cleanup-agent'
import { createUninstall } from './uninstall/uninstall'
import { createUpdates } from './updates/updates'
import { openTypedRoute, type DevTerminal } from './windows/dev-route'
import { createDownloadWindow } from './windows/download-window'
import { createLoginWindows } from './windows/login-window'
import { createMainWindows } from './windows/main-window'
import { showFirstLiveWindow } from './windows/page-window'
import { createShowWindowWhenReady } from './windows/show-when-ready'
import { createTitleBar } from './windows/title-bar'
import { createTray } from './windows/tray'
import { createUninstallConfirmWindow } from './windows/uninstall-window'

/** Starts the client; resolves when its first window is decided or the start has ended otherwise. */
export async function startClient(dependencies: HostDependencies, terminal?: DevTerminal): Promise<void> {
  const host = createHost(dependencies)
  const { shell, state } = host
  // The check is skipped in uninstall-only mode, so that mode goes on even while another instance
  // of the client is running.
  if (!state.uninstallOnlyMode && !(await isFirstInstance(shell))) return

  const records = createUserRecords(host)
  const splash = createSplash(host)
  const backendPackage = createBackendPackage(host)
  // The callback names updates before its declaration. That works because it is read only when
  // called: the supervisor must not check the version while it is being created, or the access
  // throws.
  const backend = createBackendSupervisor(host, backendPackage, splash, (signal) => updates.checkVersion(signal))
  // The controller is handed over as a getter for the same reason: it is built from updates, so it
  // cannot exist yet. The getter may be called only once startupController below is assigned.
  const updates = createUpdates(host, backendPackage, backend, () => startupController)

  const titleBar = createTitleBar(host)
  const showWindowWhenReady = createShowWindowWhenReady(host, splash)
  const loginWindows = createLoginWindows(host, showWindowWhenReady, updates.isUpdating)
  const mainWindows = createMainWindows(host, showWindowWhenReady, titleBar, records.closePreference.read)

  const startupController = createStartupController(
    startupOptions(host, updates, records.savedLogin.read, loginWindows, mainWindows),
  )
  const showBackendNotReady = createShowBackendNotReady(host, splash, backend)
  const runStartupFlow = createStartupFlow(host, splash, backend, startupController, showBackendNotReady)
  const signOut = createSignOut(host, splash, backend, updates, loginWindows, showBackendNotReady)
  const showDownloadWindow = (retry: () => unknown) => createDownloadWindow(host, showWindowWhenReady, retry)
  const install = createFirstInstall(host, backendPackage, backend, showDownloadWindow, runStartupFlow)

  // The groups are merged into one object, so if two of them define the same channel, the later
  // one silently replaces the earlier.
  handleBridgeCalls(host, {
    ...applicationHandlers(host, backendPackage.readInstalledBackendVersion, mainWindows, titleBar, updates),
    ...startupHandlers(state, {
      controller: startupController,
      install,
      runStartupFlow,
      loginWindows,
      mainWindows,
      signOut,
    }),
    ...updateHandlers(state, updates),
    ...uninstallHandlers(host, createUninstall(host, backend)),
    ...userRecordHandlers(records),
    ...backendCommandHandlers(host),
    ...agentMessageHandlers(host.settings, watchAgentPort(host)),
    ...savedFileHandlers(shell),
    ...liveCliHandlers(host),
  })

  // The trailing slash ends the port number. Without it, a backend on port 800 would also match
  // addresses on port 8000.
  const backendUrl = `http://127.0.0.1:${host.settings.ports.backend}/`
  // Only requests to the backend reach the port check, since the first condition settles all
  // others. The call is optional because not each shell offers such a limit.
  shell.limitRequests?.((url) => !url.startsWith(backendUrl) || isPortOpen(host))
  stopInOrder(host, startupController, splash, backend)
  terminal?.onRoute((route) => openTypedRoute(host, route))
  shell.app.on('second-instance', () => showFirstLiveWindow(host))
  shell.app.on('all-windows-closed', () => {
    if (!state.isQuitting) shell.app.quit()
  })

  // The engine reads its switches when it starts.
  shell.app.setEngineSwitch('disable-features', 'AutofillServerCommunication')
  // What is registered above is in place before this wait, so a second start or a typed route that
  // arrives early still finds its listener.
  await shell.app.whenReady()
  savePageDownloads(shell)
  // Uninstall-only mode ends here with its confirmation window: no splash, tray or backend start
  // follows, though the bridge handlers above are there for the window to call.
  if (state.uninstallOnlyMode) return createUninstallConfirmWindow(host)
  if (await refuseTranslocatedStart(host)) return
  // An existing window is shown again if there is one. Otherwise a login window opens, but only
  // when the startup phase is "ready" and no window is still loading, so that a click during the
  // start does not add a second one.
  shell.app.on('activate', () => {
    if (state.isQuitting || showFirstLiveWindow(host)) return
    if (startupController.phase === 'ready' && state.loadingWindows.size === 0) loginWindows.openLoginWindow('login')
  })
  if (!(await splash.ensureSplashWindow()) || state.isQuitting) return
  state.trayIcon = createTray(host, () => void createUninstallConfirmWindow(host))
  await prepareAndStart(host, splash, install, runStartupFlow)
  if (state.isQuitting) return
  // These come last and only without a quit under way, so nothing is watched or installed for a
  // client that is already ending.
  watchMacBundleRemoval(host, backend)
  await installMacCleanupAgent(host)
}
