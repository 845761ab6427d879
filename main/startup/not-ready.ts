/*
 * Chooses the splash error for a backend that did not become ready. A timeout offers to wait
 * longer or to restart; otherwise the port decides between "occupied by another program" and "not
 * running", and both offer a restart. The caller's retry receives the chosen mode.
 */
import type { BackendSupervisor, StartMode, StartOutcome } from '../backend/contract'
import type { Host } from '../host'
import type { Splash } from './splash'
import { QUIT_BUTTON } from './splash-page'

export type ShowBackendNotReady = (outcome: StartOutcome, retry: (mode: StartMode) => unknown) => Promise<void>

/** The error page after a failed wait for the local backend. */
export function createShowBackendNotReady(
  { state, settings, logStartup }: Host,
  splash: Splash,
  backend: BackendSupervisor,
): ShowBackendNotReady {
  return async (outcome, retry) => {
    if (outcome === 'timeout') {
      return splash.showSplashError(
        '已等待约 3 分钟，本地服务仍未就绪，可能是网络较慢。可以继续等待，或重启本地服务。',
        () => retry('wait'),
        {
          buttons: [
            QUIT_BUTTON,
            { action: 'restart', label: '重启服务' },
            { action: 'retry', label: '继续等待', primary: true },
          ],
          restart: () => retry('restart'),
        },
      )
    }
    // The port is probed only when the outcome does not already say that it is taken.
    const taken = outcome === 'taken' || (await backend.isBackendPortTaken())
    // A quit may have begun during the probe.
    if (state.isQuitting) return
    const port = settings.ports.backend
    if (taken) logStartup(`本地服务端口 ${port} 被其他程序占用`)
    const message = taken
      ? `本地服务端口 ${port} 被其他程序占用，服务无法启动。可能是本机的其他用户开着 Corvane。请关闭占用该端口的程序后点“重启服务”。`
      : '本地服务没有在运行，可能启动后意外退出。请点“重启服务”，多次失败请联系客服。'
    await splash.showSplashError(message, () => retry('restart'), {
      buttons: [QUIT_BUTTON, { action: 'retry', label: '重启服务', primary: true }],
    })
  }
}
