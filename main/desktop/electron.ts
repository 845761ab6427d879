import {
  app,
  ipcMain,
  Menu,
  nativeImage,
  Notification,
  safeStorage,
  screen,
  session,
  shell as system,
  Tray,
  type Session,
  type WebContents,
} from 'electron'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { RELAUNCH_CODE } from '@/common/relaunch-code.js'
import { SETTINGS_SCRIPT, type ClientSettings } from '@/common/settings'
import { CALL, type CallResult } from './electron/channels'
import { openServicesToPages } from './electron/cross-origin'
import { dialogs } from './electron/dialogs'
import { httpGet } from './electron/http-get'
import { MAC_MENU } from './electron/mac-menu'
import { limitPageFiles } from './electron/page-files'
import { limitPermissions } from './electron/permissions'
import { checkRefusedLock } from './electron/refused-lock'
import { ElectronWindow } from './electron/window'
import { readableIcon } from './electron/window-options'
import { EventSource } from './events'
import type { InstallerFeed } from './installer-feed'
import { readContent } from './page-expressions'
import type { AppEvents, DesktopApp, DesktopShell, Displays, TrayOptions } from './shell'

export interface ElectronOptions {
  settings: ClientSettings
  isDev: boolean
  resourcesPath: string
  /** Built files: the entry page, and the bridge script of its windows. */
  page: string
  preload: string
  /** The settings script of a run that does not follow the built settings. */
  runSettings?: string
}

/** The client's desktop on the machines of traders. */
export function createElectronShell(options: ElectronOptions): DesktopShell {
  const { settings, isDev, resourcesPath, page, preload, runSettings } = options
  const events = new EventSource<AppEvents>()
  const open = new Set<ElectronWindow>()
  app.on('second-instance', () => events.emit('second-instance', undefined))
  app.on('activate', () => events.emit('activate', undefined))
  app.on('window-all-closed', () => events.emit('all-windows-closed', undefined))
  app.on('before-quit', (event) => events.emit('before-quit', { cancel: () => event.preventDefault() }))
  app.on('session-created', turnOffSpellChecking)

  const windowOf = (page: WebContents) => [...open].find((window) => window.owns(page))
  let relaunching = false
  let mayRequest: (url: string) => boolean = () => true

  const desktopApp: DesktopApp = {
    // An unpackaged client is started as "electron <folder> …".
    args: process.argv.slice(app.isPackaged ? 1 : 2),
    packaged: app.isPackaged,
    version: app.getVersion(),
    architecture: process.arch,
    executablePath: app.getPath('exe'),
    resourcesPath,
    pagesUrl: pathToFileURL(page).href,
    componentVersions: {
      shell: process.versions.electron,
      engine: process.versions.chrome,
      runtime: process.versions.node,
    },
    path: (name) => app.getPath(name),
    setEngineSwitch: (name, value) => app.commandLine.appendSwitch(name, value),
    async requestSingleInstanceLock() {
      const isFirst = app.requestSingleInstanceLock()
      if (!isFirst) checkRefusedLock(app.getPath('userData'))
      return isFirst
    },
    async whenReady() {
      await app.whenReady()
      openServicesToPages(session.defaultSession, settings, (url) => mayRequest(url))
      limitPermissions(session.defaultSession)
      limitPageFiles(session.defaultSession, dirname(page), runSettings && saveSettings(runSettings))
    },
    on: (event, listener) => events.on(event, listener),
    quit: () => app.quit(),
    exit: (code) => app.exit(relaunching ? RELAUNCH_CODE : code),
    relaunch() {
      // A development run is restarted by its start script, which also runs the services.
      // The installer's message is for one start only.
      if (app.isPackaged) app.relaunch({ args: process.argv.slice(1).filter((arg) => arg !== '--update-failed') })
      else relaunching = true
    },
  }

  return {
    platform: process.platform as DesktopShell['platform'],
    app: desktopApp,
    protectedStorage: {
      // "basic_text" hides secrets behind a key that everyone knows.
      available: () =>
        safeStorage.isEncryptionAvailable() &&
        (process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text'),
      encrypt: (text) => safeStorage.encryptString(text),
      decrypt: (bytes) => safeStorage.decryptString(bytes),
    },
    createWindow(options) {
      const window = new ElectronWindow(options, { preload, isDev })
      open.add(window)
      window.on('closed', () => open.delete(window))
      return window
    },
    windows: () => [...open],
    focusedWindow: () => [...open].find((window) => window.isFocused()),
    removeApplicationMenu,
    createTray,
    showNotification,
    ...dialogs,
    openUrl: (url) => system.openExternal(url),
    async openFile(path) {
      const failure = await system.openPath(path)
      if (failure) throw new Error(failure)
    },
    showInFolder: (path) => system.showItemInFolder(path),
    moveToTrash: (path) => system.trashItem(path),
    handleDownloads(handler) {
      session.defaultSession.on('will-download', (event, item, page) => {
        const url = item.getURL()
        async function read() {
          const settled = new AbortController()
          const { signal } = settled
          try {
            // A page that closes meanwhile never responds.
            return await Promise.race([page.executeJavaScript(readContent(url)), once(page, 'destroyed', { signal })])
          } finally {
            // The listener would keep the content for as long as the page is open.
            settled.abort()
          }
        }
        if (handler({ window: windowOf(page), url, name: item.getFilename(), read })) event.preventDefault()
      })
    },
    limitRequests(decide) {
      mayRequest = decide
    },
    // A stand-in for Electron may have no displays.
    ...(screen && { displays }),
    ...(process.platform === 'win32' && { openInstallerFeed }),
    httpGet,
    handleCalls(handler) {
      ipcMain.handle(
        CALL,
        async ({ sender, senderFrame }, channel: string, ...args: unknown[]): Promise<CallResult> => {
          const caller = {
            window: windowOf(sender),
            isTopFrame: senderFrame !== null && senderFrame === sender.mainFrame,
            frameUrl: senderFrame?.url ?? '',
          }
          try {
            return { value: await handler(caller, channel, args) }
          } catch (error) {
            return { refused: error instanceof Error ? error.message : String(error) }
          }
        },
      )
    },
  }
}

/** Beside the run's other files: several runs may share the built pages. */
function saveSettings(script: string): string {
  const file = join(app.getPath('temp'), SETTINGS_SCRIPT)
  writeFileSync(file, script)
  return file
}

/** In every window, also one that a page opens. Turned off alone, Chromium still fetches a dictionary. */
function turnOffSpellChecking(created: Session): void {
  created.setSpellCheckerEnabled(false)
  created.setSpellCheckerLanguages([])
}

const displays: Displays = {
  main: () => screen.getPrimaryDisplay().workAreaSize,
  all: () => screen.getAllDisplays().map((display) => display.workAreaSize),
  onChange(listener) {
    screen.on('display-added', listener).on('display-removed', listener).on('display-metrics-changed', listener)
    return () =>
      screen.off('display-added', listener).off('display-removed', listener).off('display-metrics-changed', listener)
  },
}

/** A notification without a reference is garbage-collected, and its click handler with it. */
const shownNotifications = new Set<Notification>()

function showNotification(title: string, body: string, onClick: () => void = () => undefined): void {
  if (!Notification.isSupported()) return
  const notification = new Notification({ title, body })
  const forget = () => shownNotifications.delete(notification)
  shownNotifications.add(notification)
  notification.on('click', () => {
    forget()
    onClick()
  })
  // Windows keeps one that timed out in its list, where it can still be clicked.
  notification.on('close', ({ reason }) => reason === 'timedOut' || forget())
  notification.on('failed', forget)
  notification.show()
}

async function openInstallerFeed(url: string, isSafeUrl: (url: string) => boolean): Promise<InstallerFeed> {
  // Loaded on demand: most runs never update.
  const { NsisFeedUpdater } = await import('./electron/nsis-feed')
  const updater = new NsisFeedUpdater({ provider: 'generic', url })
  // Without an answer, a proxy that asks for a password would hold up the update for good.
  updater.on('login', (_proxy, answer) => (answer as () => void)())
  updater.netSession.webRequest.onBeforeRequest((request, proceed) => proceed({ cancel: !isSafeUrl(request.url) }))
  return updater.asFeed()
}

function removeApplicationMenu(): void {
  Menu.setApplicationMenu(process.platform === 'darwin' ? Menu.buildFromTemplate(MAC_MENU) : null)
}

function createTray({ icon, iconSize, tooltip, menu, onClick }: TrayOptions): { destroy(): void } {
  const image = nativeImage.createFromPath(readableIcon(icon))
  const tray = new Tray(iconSize ? image.resize({ width: iconSize, height: iconSize }) : image)
  const entries = Menu.buildFromTemplate(
    menu.map((entry) => (entry === 'separator' ? { type: 'separator' } : { label: entry.label, click: entry.onClick })),
  )
  tray.setToolTip(tooltip)
  tray.on('click', onClick)
  // With a menu of its own the macOS icon would open that on a plain click, too.
  if (process.platform === 'darwin') tray.on('right-click', () => tray.popUpContextMenu(entries))
  else tray.setContextMenu(entries)
  return tray
}
