import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import { pageUrl } from './urls'

const CRASH_PERIOD_MS = 300_000
const AUTOMATIC_RELOADS = 2
const RESPONSE_LIMIT_MS = 5000
/** A page that throws on every frame must not fill the disk. */
const MAX_LOGGED_ERRORS = 50
const MAX_ERROR_LENGTH = 2000

const RELOAD = '重新加载'
const QUIT = '退出客户端'

/**
 * Logs a page's uncaught errors and reloads it after a crash. When it keeps crashing, or when it hangs as its window is
 * to close, the user decides.
 */
export function watchPageFailures(host: Host, window: DesktopWindow): void {
  const { shell, state, clock, logStartup } = host
  const logged = new Set<string>()
  window.on('page-error', (error) => {
    const text = error.slice(0, MAX_ERROR_LENGTH)
    if (logged.has(text) || logged.size >= MAX_LOGGED_ERRORS) return
    logged.add(text)
    logStartup('页面出现未捕获的错误', text)
  })

  let crashTimes: number[] = []
  window.on('crashed', ({ reason }) => {
    logStartup('页面进程已崩溃', reason)
    // The splash reports a crash during the first load, with a retry of its own.
    if (state.loadingWindows.has(window)) return
    crashTimes = [...crashTimes.filter((time) => clock.now() - time < CRASH_PERIOD_MS), clock.now()]
    if (crashTimes.length > AUTOMATIC_RELOADS) void askAfterCrashes()
    // Electron must not start a navigation from inside its own crash notification.
    else clock.after(0, () => reload())
  })

  /** Questions to the user that are open, or will be if the page stays silent. */
  let questions = 0
  window.on('close', () => {
    if (questions === 0) void askIfHanging()
  })

  async function askAfterCrashes(): Promise<void> {
    questions++
    const message = '页面多次意外崩溃。本地交易服务仍在运行；退出客户端会同时停止它，运行中的策略会中断。'
    const choice = await ask('页面已停止运行', message)
    questions--
    // What crashes the page may be what it shows, and from there nobody gets to the trading.
    if (choice !== QUIT) reload(window === state.mainWindow ? pageUrl(host, 'account-overview') : undefined)
  }

  /** A page that hangs can neither ask how to close nor say why its window stays open. */
  async function askIfHanging(): Promise<void> {
    questions++
    const settled = new AbortController()
    const settle = () => settled.abort()
    const stops = (['navigated', 'crashed', 'closed'] as const).map((event) => window.on(event, settle))
    void window.contentRendered().then(settle)
    // Not while the window is in the tray: on macOS a box without its window stops the whole client until it is answered.
    do await clock.sleep(RESPONSE_LIMIT_MS, settled.signal)
    while (!settled.signal.aborted && !window.isVisible())
    if (!settled.signal.aborted && !state.isQuitting) {
      logStartup('页面没有响应')
      const message =
        '页面恢复后，本提示会自动关闭。重新加载不影响本地交易服务；退出客户端会同时停止它，运行中的策略会中断。'
      if ((await ask('页面没有响应', message, settled.signal)) === RELOAD) reload()
    }
    for (const stop of stops) stop()
    questions--
  }

  async function ask(title: string, message: string, signal?: AbortSignal): Promise<string | undefined> {
    const choice = await shell.showChoiceBox({ title, message, buttons: [RELOAD, QUIT], about: window, signal })
    if (choice === QUIT) shell.app.quit()
    return choice
  }

  function reload(url?: string): void {
    if (!window.isDestroyed()) window.reload(url)
  }
}
