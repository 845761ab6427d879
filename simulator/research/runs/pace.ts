import { setTimeout as sleep } from 'node:timers/promises'

const HOLD_CHECK_MS = 25

/** How runs proceed; the control route changes it while they are under way. */
export class Pace {
  stepMs = 280
  holdAt: string | null = null
  failNext = false
  /** The next run breaks off and begins again. */
  restartNext = false

  async step(stage: string | undefined, isCancelled: () => boolean, share = 1): Promise<void> {
    await sleep(this.stepMs * share, undefined, { ref: false })
    while (stage === this.holdAt && !isCancelled()) await sleep(HOLD_CHECK_MS, undefined, { ref: false })
  }

  takeRestart(): boolean {
    const restarts = this.restartNext
    this.restartNext = false
    return restarts
  }

  takeFailure(): boolean {
    const fails = this.failNext
    this.failNext = false
    return fails
  }
}
