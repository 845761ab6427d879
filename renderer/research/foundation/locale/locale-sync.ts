/*
 * Brings one server's copy of the language into line with the current one, and defines the error
 * for when that fails. A sync repeats its push until the confirmed language equals the current
 * one, and callers that arrive meanwhile share its promise.
 */
import { ref } from 'vue'
import { currentLocale, pickLocaleText, type ResearchLocale } from '../messages/locale'

export class LocaleSyncError extends Error {
  constructor() {
    super(
      pickLocaleText([
        '账号语言同步失败，请重试；消息已保留。',
        '帳戶語言同步失敗，請重試；訊息已保留。',
        'Unable to sync the account language. Please retry; your message has been kept.',
      ]),
    )
    this.name = 'LocaleSyncError'
  }
}

type Push = (locale: ResearchLocale, signal: AbortSignal) => Promise<void>

/** Syncs the user's language to one server. A change during a push is sent in the next round. */
export class LocaleSyncSlot {
  /** The language that the server last confirmed. */
  saved: ResearchLocale | null = null
  readonly failed = ref(false)
  private running: Promise<ResearchLocale> | null = null

  constructor(
    private readonly push: Push,
    /** Aborted when the account is unbound. */
    private readonly signal: AbortSignal,
    private readonly followLanguage: () => void,
  ) {}

  get isRunning(): boolean {
    return this.running !== null
  }

  sync(): Promise<ResearchLocale> {
    this.running ??= this.runLocaleSync().finally(() => (this.running = null))
    return this.running
  }

  private async runLocaleSync(): Promise<ResearchLocale> {
    try {
      for (;;) {
        this.signal.throwIfAborted()
        this.followLanguage()
        const locale = currentLocale()
        // A null saved value matches no language, so it forces a push.
        if (locale === this.saved) {
          this.failed.value = false
          return locale
        }
        await this.push(locale, this.signal)
        // An account unbound during the push must not have its result recorded.
        this.signal.throwIfAborted()
        this.saved = locale
      }
    } catch {
      // An abort still rejects the promise, but it is not shown as a failure.
      if (!this.signal.aborted) this.failed.value = true
      throw new LocaleSyncError()
    }
  }
}
