import type { BackendSupervisor, StartMode, WaitOutcome } from '../backend/contract'
import type { Host } from '../host'
import type { StartupController } from './controller'
import type { ShowBackendNotReady } from './not-ready'
import type { Splash } from './splash'
import { QUIT_BUTTON } from './splash-page'

/** Prepares the local backend, waits for it and lets the controller decide what opens. Never rejects. */
export type RunStartupFlow = (mode?: StartMode) => Promise<void>

export interface StartupFlowParts {
  splash: Splash
  backend: BackendSupervisor
  controller: Pick<StartupController<unknown>, 'phase' | 'start'>
  showBackendNotReady: ShowBackendNotReady
  /** The version check that was missed because the backend answered only after the application had opened. */
  checkVersionLate(signal: AbortSignal): Promise<unknown>
}

export function createStartupFlow(host: Host, parts: StartupFlowParts): RunStartupFlow {
  const { shell, state, clock, logStartup } = host
  const { splash, backend, controller } = parts
  let running: Promise<void> | undefined

  function runStartupFlow(mode: StartMode = 'start'): Promise<void> {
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
    if (!(await splash.ensureSplashWindow()) || state.isQuitting) return
    let started = clock.now()
    const healthy = mode !== 'start' && (await backend.probeBackendHealth())
    if (state.isQuitting) return
    if (!healthy && !(await backend.prepareBackendRestart(mode))) return

    let outcome = await backend.waitForBackendStartup()
    while (outcome === 'restart' && !state.isQuitting) {
      await backend.restartBackendOnRequest()
      started = clock.now()
      outcome = await backend.waitForBackendStartup()
    }
    if (outcome === 'aborted' || state.isQuitting) return

    state.backendReady = outcome === 'ready'
    logStartup(`本地服务${describe(outcome)}，耗时 ${clock.now() - started}ms`)
    const waitsOn = !state.backendReady && !state.devMode
    if (waitsOn && shell.platform !== 'darwin') return parts.showBackendNotReady(outcome, runStartupFlow)
    if (waitsOn) logStartup('Mac 后端仍在启动，先打开客户端界面')
    await controller.start()
    if (waitsOn) backend.waitForBackendInBackground(parts.checkVersionLate)
  }

  return runStartupFlow
}

function describe(outcome: WaitOutcome): string {
  if (outcome === 'ready') return '已就绪'
  return outcome === 'exited' ? '进程未在运行' : '等待超时'
}
