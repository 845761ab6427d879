/*
 * Drives one startup attempt from the splash through the backend wait to the controller, or to the
 * not-ready handling. Attempts do not overlap, and an error in one ends on the splash's error
 * page, whose buttons begin the next.
 */
import type { BackendSupervisor, StartMode } from '../backend/contract'
import type { Host } from '../host'
import type { StartupController } from './controller'
import type { ShowBackendNotReady } from './not-ready'
import type { Splash } from './splash'
import { QUIT_BUTTON } from './splash-page'

/** Prepares the local backend, waits for it and lets the controller decide what opens. Never rejects. */
export type RunStartupFlow = (mode?: StartMode) => Promise<void>

export function createStartupFlow(
  { shell, state, logStartup }: Host,
  splash: Splash,
  backend: BackendSupervisor,
  controller: Pick<StartupController<unknown>, 'phase' | 'start'>,
  showBackendNotReady: ShowBackendNotReady,
): RunStartupFlow {
  let running: Promise<void> | undefined

  function runStartupFlow(mode: StartMode = 'start'): Promise<void> {
    // A second call joins the running attempt and its mode is dropped: "restart" during a "wait"
    // restarts nothing.
    if (running) return running
    if (state.isQuitting || controller.phase !== 'idle') return Promise.resolve()
    running = run(mode)
      .catch((error) => {
        logStartup('启动流程失败', error)
        return splash.showSplashError('暂时无法完成启动，请重试。', () => runStartupFlow('wait'), {
          buttons: [
            QUIT_BUTTON,
            { action: 'restart', label: '重启服务' },
            { action: 'retry', label: '重试', primary: true },
          ],
          restart: () => runStartupFlow('restart'),
        })
      })
      .finally(() => (running = undefined))
    return running
  }

  async function run(mode: StartMode): Promise<void> {
    if (!(await splash.ensureSplashWindow())) return
    const outcome = await backend.startBackendAndWait(mode)
    if (outcome === 'aborted') return
    const waitsOn = outcome !== 'ready' && !state.devMode
    // On a Mac a timeout still opens the client, and the wait goes on in the background. A timeout
    // on another platform, or another failure on a Mac, goes to showBackendNotReady. In devMode
    // the outcome is not held against the start.
    if (waitsOn && (shell.platform !== 'darwin' || outcome !== 'timeout')) {
      return showBackendNotReady(outcome, runStartupFlow)
    }
    if (waitsOn) logStartup('Mac 后端仍在启动，先打开客户端界面')
    await controller.start()
    if (waitsOn) backend.waitForBackendInBackground()
  }

  return runStartupFlow
}
