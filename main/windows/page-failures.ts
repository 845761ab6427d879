import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'

const CRASH_PERIOD_MS = 300_000
const AUTOMATIC_RELOADS = 2
/** A page that throws on every frame must not fill the disk. */
const MAX_LOGGED_ERRORS = 50
const MAX_ERROR_LENGTH = 2000

const RELOAD = '重新加载'
const QUIT = '退出客户端'

/** Logs a page's uncaught errors and reloads it after a crash; when it keeps crashing, the user decides. */
export function watchPageFailures({ shell, state, clock, logStartup }: Host, window: DesktopWindow): void {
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
    if (crashTimes.length > AUTOMATIC_RELOADS) void askUser()
    // Electron must not start a navigation from inside its own crash notification.
    else clock.after(0, reload)
  })

  function reload(): void {
    if (!window.isDestroyed()) window.reload()
  }

  async function askUser(): Promise<void> {
    const message = '页面多次意外崩溃。本地交易服务仍在运行；退出客户端会同时停止本地交易服务。'
    const choice = await shell.showChoiceBox('页面已停止运行', message, [RELOAD, QUIT], window)
    if (choice === QUIT) shell.app.quit()
    else reload()
  }
}
