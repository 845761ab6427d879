import { shallowRef } from 'vue'

export interface FeedbackNotice {
  id: string
  scopeKey: string
  /** "success", "info" and "error" have their own styles. */
  tone: string
  message: string
  /** Within its scope, a notice with this key is shown once. */
  eventKey?: string
  /** True while the notice fades before it is removed. */
  leaving: boolean
}

export type NewNotice = Pick<FeedbackNotice, 'tone' | 'message' | 'eventKey'>

export interface FeedbackHostEntry {
  id: string
  scopeKey: string
  /** All scopes that the host shows, its own first. */
  scopeKeys: readonly string[]
  priority: number
}

interface FeedbackState {
  notices: readonly FeedbackNotice[]
  hosts: readonly FeedbackHostEntry[]
}

/** The view of one scope. */
export interface FeedbackController {
  readonly scopeKey: string
  readonly store: FeedbackStore
  readonly items: readonly FeedbackNotice[]
  notify(notice: NewNotice): string | undefined
  dismiss(id: string): void
  clear(): void
  clearAll(): void
  forScope(key: string): FeedbackController
}

const SHOWN_MS = 2000
const LEAVING_MS = 200

let lastNotice = 0

export const makeScopeKey = (...parts: unknown[]): string => JSON.stringify(parts.map((part) => part ?? ''))

const prefersReducedMotion = () => window.matchMedia('(prefers-reduced-motion: reduce)').matches

/** The notices of all scopes, and the hosts that can show them. */
export class FeedbackStore {
  private readonly state = shallowRef<FeedbackState>({ notices: [], hosts: [] })
  private readonly listeners = new Set<() => void>()
  private readonly seen = new Map<string, string>()
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>()
  private readonly controllers = new Map<string, FeedbackController>()
  private owners = 0
  /** Incremented by every full clear, so that work started earlier posts nothing afterwards. */
  private epoch = 0

  get snapshot(): FeedbackState {
    return this.state.value
  }

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  forScope(key: string): FeedbackController {
    const known = this.controllers.get(key)
    if (known) return known
    const controller = this.makeController(key)
    this.controllers.set(key, controller)
    return controller
  }

  notify(scopeKey: string, { tone, message, eventKey }: NewNotice): string | undefined {
    if (!message.trim()) return undefined
    const seenKey = eventKey === undefined ? undefined : JSON.stringify([scopeKey, eventKey])
    const earlier = seenKey && this.seen.get(seenKey)
    if (earlier) return earlier

    const id = `feedback-${++lastNotice}`
    if (seenKey) this.seen.set(seenKey, id)
    this.showNotices([...this.snapshot.notices, { id, scopeKey, tone, message, eventKey, leaving: false }])
    if (tone !== 'error') this.later(id, SHOWN_MS, () => this.leave(id))
    return id
  }

  dismiss(id: string): void {
    this.remove((notice) => notice.id === id)
  }

  /** The scope's event keys stay marked as seen. */
  clear(scopeKey: string): void {
    this.remove((notice) => notice.scopeKey === scopeKey)
  }

  clearAll(): void {
    this.epoch++
    this.seen.clear()
    this.controllers.clear()
    this.remove(() => true)
  }

  dispose(): void {
    for (const timer of this.timers.values()) clearTimeout(timer)
    this.timers.clear()
  }

  retain(): () => void {
    this.owners++
    let isHeld = true
    return () => {
      if (!isHeld) return
      isHeld = false
      this.owners--
      // A new owner in the same tick keeps the store alive.
      queueMicrotask(() => this.owners === 0 && this.dispose())
    }
  }

  registerHost(entry: FeedbackHostEntry): () => void {
    this.change({ hosts: [...this.snapshot.hosts.filter(({ id }) => id !== entry.id), entry] })
    return () => this.change({ hosts: this.snapshot.hosts.filter((host) => host !== entry) })
  }

  private makeController(scopeKey: string): FeedbackController {
    // eslint-disable-next-line @typescript-eslint/no-this-alias -- the getter of `items` has a `this` of its own
    const store = this
    const { epoch } = this
    return {
      scopeKey,
      store,
      get items() {
        return store.snapshot.notices.filter((notice) => notice.scopeKey === scopeKey)
      },
      notify: (notice) => (epoch === store.epoch ? store.notify(scopeKey, notice) : undefined),
      dismiss: (id) => store.remove((notice) => notice.id === id && notice.scopeKey === scopeKey),
      clear: () => store.clear(scopeKey),
      clearAll: () => store.clearAll(),
      forScope: (key) => store.forScope(key),
    }
  }

  private leave(id: string): void {
    if (prefersReducedMotion()) return this.dismiss(id)
    this.showNotices(this.snapshot.notices.map((notice) => (notice.id === id ? { ...notice, leaving: true } : notice)))
    this.later(id, LEAVING_MS, () => this.dismiss(id))
  }

  private remove(isGone: (notice: FeedbackNotice) => boolean): void {
    const { notices } = this.snapshot
    for (const { id } of notices.filter(isGone)) {
      clearTimeout(this.timers.get(id))
      this.timers.delete(id)
    }
    this.showNotices(notices.filter((notice) => !isGone(notice)))
  }

  private later(id: string, delay: number, run: () => void): void {
    this.timers.set(id, setTimeout(run, delay))
  }

  private showNotices(notices: readonly FeedbackNotice[]): void {
    this.change({ notices })
  }

  private change(part: Partial<FeedbackState>): void {
    this.state.value = { ...this.state.value, ...part }
    for (const listener of this.listeners) listener()
  }
}

/** The highest-priority host that covers a notice; the latest wins a tie. */
export function hostOf(notice: FeedbackNotice, hosts: readonly FeedbackHostEntry[]): FeedbackHostEntry | undefined {
  return hosts
    .filter(({ scopeKey, scopeKeys }) => scopeKey === notice.scopeKey || scopeKeys.includes(notice.scopeKey))
    .reduce<FeedbackHostEntry | undefined>(
      (best, host) => (best && best.priority > host.priority ? best : host),
      undefined,
    )
}
