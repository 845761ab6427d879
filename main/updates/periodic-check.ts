/*
 * Checks for a release every five minutes and opens the update window unless there is a reason to
 * stay quiet. The day of the last prompt is shared by the timer and by the two functions that set
 * and clear it, so an offer seen elsewhere also counts for today.
 */
import type { Host } from '../host'
import type { VersionOffer } from './contract'
import { isTradingHours } from './trading-hours'

const INTERVAL_MS = 300_000

export interface PeriodicCheckDependencies {
  /** The application is open and no update runs. */
  mayCheck(): boolean
  checkVersion(): Promise<VersionOffer | null>
  openUpdateWindow(offer: VersionOffer): void
}

/** Looks for releases while the client runs; the update window opens by itself at most once a day. */
export function createPeriodicCheck(host: Host, deps: PeriodicCheckDependencies) {
  const { state, clock, buildInfo } = host
  // This is the UTC day, which changes at 08:00 in Beijing: 07:59 there on January 5 still gives
  // "2026-01-04".
  const today = () => new Date(clock.now()).toISOString().slice(0, 10)
  let lastAutoPromptDay = ''
  let started = false

  async function pass(): Promise<void> {
    if (!deps.mayCheck() || (!state.loginWindow && !state.mainWindow)) return
    const found = await deps.checkVersion()
    if (!found || state.isQuitting) return
    if (!found.hasUpdate) return console.log('[版本检查] 当前版本已是最新，无需更新')
    const { release_date, latest_server_version } = found.data
    console.log(
      `[版本检查] 发现新版本：客户端 release_date=${release_date}（本地 build=${buildInfo.buildId}），后端 ${latest_server_version}`,
    )
    // Tested only after the check, so that the update state stays current during trading hours and
    // just the window is held back.
    if (isTradingHours(new Date(clock.now()))) {
      return console.log('[版本检查] 当前处于交易时间，仅更新红点状态，不自动弹窗')
    }
    if (!state.mainWindow) return
    if (lastAutoPromptDay === today() || state.updateWindow) {
      return console.log('[版本检查] 主窗口今日已自动提示过，跳过自动弹窗（用户仍可点设置→版本更新手动打开）')
    }
    // Set before the window opens, so that a page that fails to load is not tried again every five
    // minutes.
    lastAutoPromptDay = today()
    deps.openUpdateWindow(found)
  }

  return {
    start(): void {
      if (started) return
      started = true
      clock.every(INTERVAL_MS, () => {
        // A failed pass is only logged; the next interval checks again.
        pass().catch((error) => console.warn('[版本检查] 检查异常，静默忽略:', error))
      })
    },
    /** The user has seen today's offer. */
    markPrompted: () => (lastAutoPromptDay = today()),
    forgetPrompt: () => (lastAutoPromptDay = ''),
  }
}
