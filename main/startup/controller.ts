/*
 * Runs the start as a small state machine: a version check raced against a time limit leads either
 * to an offer that waits for continueStartup or straight to the opening. Two stored promises,
 * starting and continuing, let simultaneous callers share one attempt. The stopping signal ends
 * the check and freezes the phase.
 */
import type { ContinueResult } from '@/common/bridge'
import type { Clock } from '../host'

type StartupPhase = 'idle' | 'checking' | 'offered' | 'opening' | 'ready' | 'stopped'

export interface StartupOptions<Offer> {
  clock: Clock
  check(signal: AbortSignal): Promise<Offer | undefined>
  showUpdate(offer: Offer): unknown
  openApplication(): unknown
  /** The reason why the start may not continue, if any. */
  canContinue(offer: Offer): Promise<string | undefined>
  log(message: string, detail?: unknown): void
  timeoutMs?: number
}

/** Decides once per run whether an update is offered or the application opens. */
export interface StartupController<Offer> {
  readonly phase: StartupPhase
  readonly offer: Offer | undefined
  /** Rejects when neither the offer nor the application could be shown; only then it may run again. */
  start(): Promise<void>
  /** Continues past an offered update. Never rejects. */
  continueStartup(): Promise<ContinueResult>
  stop(): void
}

export function createStartupController<Offer>(options: StartupOptions<Offer>): StartupController<Offer> {
  const { clock, log, timeoutMs = 8000 } = options
  const stopping = new AbortController()
  let phase: StartupPhase = 'idle'
  let offer: Offer | undefined
  let starting: Promise<void> | undefined
  let continuing: Promise<ContinueResult> | undefined

  const stopped = () => stopping.signal.aborted
  // Once stopped, no step that is still running can change the phase.
  const enter = (next: StartupPhase) => {
    if (!stopped()) phase = next
  }

  async function findOffer(): Promise<Offer | undefined> {
    const checking = new AbortController()
    // Aborts when the race is over or when the controller stops, whichever comes first.
    const signal = AbortSignal.any([checking.signal, stopping.signal])
    // Calling check inside then turns a synchronous throw into a rejection, so it is handled like
    // any failed check. It is called without its object and cannot use this.
    const check = Promise.resolve(signal)
      .then(options.check)
      .catch((error) => {
        if (!signal.aborted) log('启动版本检查失败，继续启动', error)
        return undefined
      })
    const limit = clock.sleep(timeoutMs, signal).then(() => {
      // A sleep that ends because of the abort is not a timeout and must not be logged as one.
      if (!signal.aborted) log('启动版本检查超时，继续启动')
      return undefined
    })
    try {
      return await Promise.race([check, limit])
    } finally {
      // Cancels the loser of the race, which also silences its log message.
      checking.abort()
    }
  }

  async function openApplication(): Promise<void> {
    enter('opening')
    await options.openApplication()
    enter('ready')
  }

  async function run(): Promise<void> {
    enter('checking')
    offer = await findOffer()
    if (stopped()) return
    try {
      // The await is needed: without it a rejected opening would bypass the catch below.
      if (offer === undefined) return await openApplication()
      enter('offered')
      await options.showUpdate(offer)
    } catch (error) {
      // Forgetting the promise is what lets start() run again; after a success it is kept, so the
      // check is not repeated.
      starting = undefined
      enter('idle')
      throw error
    }
  }

  async function proceed(offered: Offer): Promise<ContinueResult> {
    try {
      const reason = await options.canContinue(offered)
      if (stopped()) return { continued: false }
      if (reason) return { continued: false, message: reason }
      await openApplication()
      return { continued: !stopped() }
    } catch (error) {
      log('更新后继续启动失败', error)
      // The offer stays valid, so the user can try to continue once more.
      enter('offered')
      return { continued: false, message: '暂时无法继续启动，请重试或退出客户端。' }
    } finally {
      continuing = undefined
    }
  }

  return {
    get phase() {
      return phase
    },
    get offer() {
      return offer
    },
    start() {
      if (stopped()) return Promise.resolve()
      starting ??= run()
      return starting
    },
    continueStartup() {
      if (continuing) return continuing
      if (phase === 'ready') return Promise.resolve({ continued: true })
      if (phase !== 'offered' || offer === undefined) {
        return Promise.resolve({ continued: false, message: '当前无法继续启动，请稍后重试。' })
      }
      const offered = offer
      // Deferred so that continuing is assigned before proceed can clear it, even if canContinue
      // throws synchronously.
      continuing = Promise.resolve().then(() => proceed(offered))
      return continuing
    },
    stop() {
      // Written directly, and before the abort, so that abort listeners already see the final
      // phase.
      phase = 'stopped'
      stopping.abort()
    },
  }
}
