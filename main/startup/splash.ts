/*
 * Runs the small startup window: it shows the window, swaps its page between plain, reminder and
 * error, and turns clicks into actions. Pages are data URLs, and a button arrives as a navigation
 * to a SPLASH_SCHEME address, which is cancelled and mapped to a callback. The window sits in
 * state.splashWindow, shared through the host, while callbacks, generation and runningAction
 * belong to one createSplash call. Loading is asynchronous, so code that resumes after a load
 * checks that its window is still current before it goes on.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { WaitingScreen } from '../backend/contract'
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import { FIRST_PAINT_GRACE_MS } from '../windows/load-page'
import {
  buildStartupReminder,
  renderSplashPage,
  SPLASH_SCHEME,
  SPLASH_TITLE,
  type SplashButton,
  type SplashPageOptions,
} from './splash-page'

const LOAD_LIMIT_MS = 10_000

type Action = () => unknown

export interface Splash extends WaitingScreen {
  /** Creates and shows the splash once; true when it is shown. */
  ensureSplashWindow(): Promise<boolean>
  /** An error page that stays until one of its buttons is used. */
  showSplashError(
    message: string,
    retry: Action,
    options?: { buttons?: readonly SplashButton[]; restart?: Action },
  ): Promise<void>
  /** Removes the splash without quitting. */
  destroySplashWindow(): void
}

export function createSplash(host: Host): Splash {
  const { shell, state, clock, logStartup } = host
  let firstShown: Promise<boolean> | undefined
  let page: SplashPageOptions = {}
  let callbacks: { retry?: Action; restart?: Action } = {}
  let endWaitForRestart: (() => void) | undefined
  let runningAction: number | undefined
  // Incremented whenever the page is replaced, so that stale callbacks do nothing.
  let generation = 0

  const isCurrent = (window: DesktopWindow) =>
    !state.isQuitting && state.splashWindow === window && !window.isDestroyed()

  // The page is recorded before its load ends, so showSplashReminder compares with what is on its
  // way, not just with what is visible. Encoding is needed because a "#" in the HTML would
  // otherwise start a fragment and cut the page short.
  function load(window: DesktopWindow, options: SplashPageOptions): Promise<void> {
    page = options
    const html = renderSplashPage({ ...options, logoDataUrl: readLogo(shell.app.resourcesPath) })
    return window.load(`data:text/html;charset=utf-8,${encodeURIComponent(html)}`)
  }

  // The last resort when the splash cannot show a page itself: a native box carries the message,
  // then the client quits.
  async function giveUp(message: string): Promise<void> {
    await shell.showErrorBox('客户端未能启动', message, state.splashWindow)
    shell.app.quit()
  }

  async function ensureSplashWindow(): Promise<boolean> {
    if (state.isQuitting) return false
    // Calls made while the first page is loading share its promise. After a failed first load they
    // keep getting false for as long as this window exists.
    if (state.splashWindow && !state.splashWindow.isDestroyed()) return firstShown ?? true
    const window = shell.createWindow({
      width: 320,
      height: 180,
      title: SPLASH_TITLE,
      icon: join(shell.app.resourcesPath, 'icons', 'logo.ico'),
      frame: 'frameless',
      resizable: false,
      centered: true,
      bridge: false,
    })
    state.splashWindow = window
    state.loadingWindows.add(window)
    window.on('will-navigate', (navigation) => {
      navigation.cancel()
      if (isCurrent(window)) followLink(window, navigation.url)
    })
    window.on('closed', () => {
      state.loadingWindows.delete(window)
      // destroySplashWindow has already emptied the state, so its closing stops here. Otherwise
      // the splash was closed while still in use, which ends the client.
      if (state.splashWindow !== window) return
      state.splashWindow = undefined
      firstShown = undefined
      callbacks = {}
      if (!state.isQuitting) shell.app.quit()
    })
    firstShown = showFirstPage(window)
    return firstShown
  }

  // Four events compete to settle the promise: ready-to-show, the grace period after the load, a
  // failure or timeout, and the closing of the window. The first one wins, and `settled` turns the
  // later ones into no-ops.
  function showFirstPage(window: DesktopWindow): Promise<boolean> {
    return new Promise((resolve) => {
      let settled = false
      const settle = (shown: boolean) => {
        settled = true
        stopTimer()
        state.loadingWindows.delete(window)
        resolve(shown)
      }
      const fail = (reason: unknown) => {
        if (settled) return
        if (window.isDestroyed()) return settle(false)
        logStartup('品牌启动页加载失败', reason)
        // Settled before the error box opens, so that callers of ensureSplashWindow get false at
        // once instead of waiting behind the box.
        settle(false)
        if (!state.isQuitting) void giveUp('启动页面暂时无法打开，请退出后重试。')
      }
      // The limit covers the grace period too: if the load ends at 9,990 ms and the grace runs
      // past 10,000 ms without ready-to-show, the timeout wins.
      const stopTimer = clock.after(LOAD_LIMIT_MS, () => fail('加载超时'))
      window.on('closed', () => {
        if (!settled) settle(false)
      })
      const show = () => {
        if (settled) return
        if (!isCurrent(window)) return settle(false)
        window.show()
        window.focus()
        logStartup('品牌启动窗已显示')
        settle(true)
      }
      window.on('ready-to-show', show)
      // The timer stands in for ready-to-show in case that event does not come after a successful
      // load.
      load(window, {}).then(() => clock.after(FIRST_PAINT_GRACE_MS, show), fail)
    })
  }

  function followLink(window: DesktopWindow, url: string): void {
    if (url === `${SPLASH_SCHEME}quit`) return shell.app.quit()
    const restart = url === `${SPLASH_SCHEME}restart`
    // Must come before the runningAction check: during a wait that a retry began, runningAction is
    // set and the click would be dropped.
    if (restart && endWaitForRestart) return endWaitForRestart()
    const retry = url === `${SPLASH_SCHEME}retry`
    const action = (restart && callbacks.restart) || (retry && callbacks.retry)
    if (action && runningAction === undefined) void run(window, action)
  }

  async function run(window: DesktopWindow, action: Action): Promise<void> {
    // Clearing the callbacks disarms the buttons of the old page, so a double click cannot start
    // the action twice.
    callbacks = {}
    const own = ++generation
    runningAction = own
    const isNewest = () => isCurrent(window) && generation === own
    try {
      await load(window, {})
      // Skipped when an error page or a destroyed splash has taken over during the load.
      if (isNewest()) await action()
    } catch (error) {
      // If the action has already put up its own error page, the generation has moved on and that
      // page stays.
      if (!isNewest()) return
      logStartup('启动重试失败', error)
      await showSplashError('暂时无法完成启动，请重试。', action)
    } finally {
      // An older run must not clear the mark of a newer one. Run 3 is cut off by
      // destroySplashWindow (generation 4), then run 5 starts; when 3 ends, runningAction is 5 and
      // stays.
      if (runningAction === own) runningAction = undefined
    }
  }

  const showSplashError: Splash['showSplashError'] = async (message, retry, { buttons, restart } = {}) => {
    if (!(await ensureSplashWindow())) return
    const window = state.splashWindow
    if (!window || !isCurrent(window)) return
    callbacks = {}
    const own = ++generation
    const isNewest = () => isCurrent(window) && generation === own
    try {
      await load(window, { error: message, buttons })
    } catch (error) {
      if (!isNewest()) return
      logStartup('启动错误页加载失败', error)
      return giveUp(message)
    }
    if (!isNewest()) return
    // Armed after the load and the check, so that an overtaken call cannot replace the callbacks
    // of a newer page.
    callbacks = { retry, restart }
    window.show()
    window.focus()
  }

  return {
    ensureSplashWindow,
    showSplashError,
    destroySplashWindow() {
      const window = state.splashWindow
      // Emptied first, so that the closing does not quit the client.
      state.splashWindow = undefined
      firstShown = undefined
      callbacks = {}
      endWaitForRestart = undefined
      runningAction = undefined
      generation++
      if (window && !window.isDestroyed()) window.destroy()
    },
    showSplashReminder(elapsedMs, allowRestart) {
      const reminder = buildStartupReminder(elapsedMs, allowRestart)
      const window = state.splashWindow
      // An error page is not overwritten by a reminder, and an unchanged notice causes no reload.
      // The generation stays as it is, because a reminder must not cut off the action that is
      // being waited for.
      if (!window || !isCurrent(window) || page.error || page.notice === reminder.notice) return false
      // A reminder is optional: when its page fails to load, the wait continues.
      load(window, reminder).catch(() => undefined)
      return true
    },
    async showLoading() {
      const window = state.splashWindow
      // The restart continues even if the page fails to load.
      if (window && isCurrent(window)) await load(window, {}).catch(() => undefined)
    },
    offerRestart(handler) {
      endWaitForRestart = handler
      // The returned function withdraws this handler alone; a handler offered later by another
      // wait stays in place.
      return () => {
        if (endWaitForRestart === handler) endWaitForRestart = undefined
      }
    },
  }
}

/**
 * The logo is embedded because a page loaded from a data URL has no folder from which a relative
 * path could be resolved.
 */
function readLogo(resources: string): string | undefined {
  try {
    const picture = readFileSync(join(resources, 'icons', 'corvane-wordmark.svg'))
    return `data:image/svg+xml;base64,${picture.toString('base64')}`
  } catch {
    // The page then shows the brand as text.
    return undefined
  }
}
