/*
 * Puts a desktop shell together from a local page server, one Chromium process for the windows,
 * and a terminal for what lies outside them. Pages are served first, because their URL belongs to
 * the app object; Chromium starts on the first call of openBrowser. Windows report changes, focus
 * and closing through the environment object, and those callbacks update the shared state that the
 * shell's methods read. App events pass through emit until exit begins, which closes Chromium and
 * then calls options.end.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, renameSync } from 'node:fs'
import { basename, join } from 'node:path'
import { settingsScript, type BuildInfo, type ClientSettings } from '@/common/settings'
import { foldersBelow } from '../development'
import { launchBrowser, type Browser } from './chromium/browser'
import { httpGet } from './chromium/http-get'
import { TerminalDesktop } from './chromium/terminal-desktop'
import { lockInstance } from './chromium/instance-lock'
import { servePages } from './chromium/page-server'
import { createProtectedStorage } from './chromium/protected-storage'
import { ChromiumWindow, type WindowEnvironment } from './chromium/window'
import { EventSource } from './events'
import type { AppEvents, DesktopApp, DesktopShell } from './shell'

export interface ChromiumOptions {
  /** The Chromium program. */
  executable: string
  headless: boolean
  /** Replaces the user's home folder: everything the client stores is below it. */
  home: string
  /** Names the per-user data folder; the client's by default. */
  name?: string
  pagesFolder: string
  resourcesPath: string
  version: string
  args: readonly string[]
  isDev: boolean
  settings: ClientSettings
  buildInfo: BuildInfo
  scripts: WindowEnvironment['scripts']
  /** False simulates a machine without a keyring. */
  protectedStorage?: boolean
  print(line: string): void
  onWindows?(windows: OpenWindow[], debugUrl: string): void
  /** Ends the process once Chromium has closed. */
  end(code: number, relaunch: boolean): void
}

/** A window that the user sees. */
export interface OpenWindow {
  id: number
  targetId: string
  url: string
}

export interface ChromiumShell extends DesktopShell {
  /** A terminal command that replaces a click outside the windows. */
  command(line: string): void
}

/** The client's desktop without a desktop runtime: Node.js here, and Chromium for the windows. */
export async function createChromiumShell(options: ChromiumOptions): Promise<ChromiumShell> {
  const { headless, home, print } = options
  const folders = foldersBelow(home, options.name ?? 'Corvane')
  const pagesUrl = await servePages(
    options.pagesFolder,
    settingsScript({ settings: options.settings, buildInfo: options.buildInfo }),
    join(folders.userData, 'pages-port'),
  )

  const platform = process.platform as DesktopShell['platform']
  const events = new EventSource<AppEvents>()
  const switches = new Map([['disable-features', 'Translate,MediaRouter,HttpsUpgrades']])
  const open = new Set<ChromiumWindow>()
  let browser: Promise<Browser> | undefined
  let engine = ''
  let focused: ChromiumWindow | undefined
  // Looked up again at each page call, so handleCalls may replace it after windows exist; until
  // then a call resolves to undefined.
  let callHandler: Parameters<DesktopShell['handleCalls']>[0] = async () => undefined
  let opened = 0
  let changes = 0
  let quitting = false
  let ending = false
  let relaunching = false

  // Shares one promise among its callers, so simultaneous calls start one process. A failed launch
  // stays stored too: later calls reject with the same error instead of trying again.
  const openBrowser = () =>
    (browser ??= launchBrowser({
      executable: options.executable,
      headless,
      // Chromium gives a profile to one process only, and an uninstall runs beside the client.
      profileFolder: join(folders.userData, options.args.includes('--uninstall') ? 'engine-uninstall' : 'engine'),
      switches,
    }).then((running) => {
      engine = running.version
      return running
    }))

  async function publishWindows(): Promise<void> {
    // Describing windows takes time, so a newer change can overtake this one. If change 4 begins
    // while 3 still waits, 3 finds the counter at 4 and reports nothing, which keeps an outdated
    // list from arriving last.
    const change = ++changes
    const { debugUrl } = await openBrowser()
    const visible = [...open].filter((window) => window.isVisible())
    const windows = await Promise.all(visible.map((window) => window.describe()))
    if (change === changes && !ending) options.onWindows?.(windows, debugUrl)
  }

  const app: DesktopApp = {
    args: options.args,
    packaged: false,
    version: options.version,
    architecture: process.arch,
    executablePath: process.execPath,
    resourcesPath: options.resourcesPath,
    pagesUrl,
    // A getter, because the engine version stays empty until Chromium has started.
    get componentVersions() {
      return { shell: 'Chromium', engine, runtime: process.versions.node }
    },
    path: (name) => folders[name],
    // Adds to an existing value rather than replacing it: disable-features with X becomes
    // Translate,MediaRouter,HttpsUpgrades,X. The map is read when Chromium is launched, so a
    // switch set after that has no effect.
    setEngineSwitch: (name, value) => void switches.set(name, [switches.get(name), value].filter(Boolean).join(',')),
    requestSingleInstanceLock: () => lockInstance(folders.userData, () => emit('second-instance', undefined)),
    whenReady: async () => void (await openBrowser()),
    on: (event, listener) => events.on(event, listener),
    // The flag is read as soon as emit returns, so a cancel that comes later, after an await for
    // instance, has no effect.
    quit() {
      quitting = true
      let cancelled = false
      emit('before-quit', { cancel: () => (cancelled = true) })
      if (!cancelled) app.exit(0)
    },
    // The first call decides the exit code; later ones return at once. Setting the flag before
    // Chromium closes also silences emit, so the windows that go down with it don't raise
    // all-windows-closed.
    exit(code) {
      if (ending) return
      ending = true
      const closed = browser ? browser.then((running) => running.close()) : Promise.resolve()
      // A browser that failed to start or to close must not keep the process alive.
      void closed.catch(() => undefined).then(() => options.end(code, relaunching))
    },
    relaunch: () => (relaunching = true),
  }

  function emit<E extends keyof AppEvents>(event: E, payload: AppEvents[E]): void {
    if (!ending) events.emit(event, payload)
  }

  const environment: WindowEnvironment = {
    openBrowser,
    headless,
    scripts: options.scripts,
    facts: { platform, isDev: options.isDev },
    handleCall: (caller, channel, args) => callHandler(caller, channel, args),
    onChange: () => void publishWindows().catch(() => undefined),
    onHidden() {
      // The tray is explained when the last visible window has gone, not while another remains or
      // the client is quitting.
      if (!quitting && ![...open].some((window) => window.isVisible())) terminal.explainTray()
    },
    onFocus: (window) => (focused = window),
    onClosed(window) {
      // Removed first, so that the published list and the size check below no longer count it.
      open.delete(window)
      if (focused === window) focused = undefined
      environment.onChange()
      if (open.size === 0) emit('all-windows-closed', undefined)
    },
  }
  const terminal = new TerminalDesktop(print, {
    activate: () => emit('activate', undefined),
    // Without a focused window, the visible one opened first is taken; with none visible, nothing
    // happens.
    closeWindow: () => (focused ?? [...open].find((window) => window.isVisible()))?.close(),
  })

  return {
    platform,
    app,
    protectedStorage: createProtectedStorage(join(folders.userData, 'storage-key'), options.protectedStorage ?? true),
    createWindow(windowOptions) {
      const window = new ChromiumWindow(++opened, windowOptions, environment)
      open.add(window)
      return window
    },
    windows: () => [...open],
    focusedWindow: () => focused,
    removeApplicationMenu: () => undefined,
    createTray: (tray) => terminal.placeTray(tray),
    showNotification: (title, body, onClick) => terminal.notify(title, body, onClick),
    showErrorBox: (title, message) => terminal.showError(title, message),
    showChoiceBox: (options) => terminal.showChoice(options),
    chooseFolder: ({ title, defaultPath }) => terminal.chooseFolder(title, defaultPath),
    openUrl: async (url) => openWithSystem(url),
    openFile: async (path) => openWithSystem(path),
    showInFolder: (path) => openWithSystem(path),
    async moveToTrash(path) {
      const trash = join(home, 'Trash')
      mkdirSync(trash, { recursive: true })
      // The time in front keeps files of the same name apart: notes.txt becomes something like
      // "1700000000000 notes.txt". A rename can't cross file systems, so a path on another volume
      // makes this reject.
      renameSync(path, join(trash, `${Date.now()} ${basename(path)}`))
    },
    httpGet,
    handleCalls: (handler) => (callHandler = handler),
    command: (line) => terminal.command(line),
  }

  function openWithSystem(target: string): void {
    print(`[open] ${target}`)
    if (headless) return
    const program = { win32: 'explorer.exe', darwin: 'open', linux: 'xdg-open' }[platform]
    // Detached, without shared streams and unreferenced, the program can outlive this process and
    // doesn't hold it open. One that can't be started is reported as an error event, which would
    // be thrown without a listener.
    spawn(program, [target], { detached: true, stdio: 'ignore' })
      .on('error', (error) => print(`[open] ${error.message}`))
      .unref()
  }
}
