/**
 * Queues directory paths and has the host refresh them. A path moves from pending through
 * scheduledDirectories to inFlightDirectories: drain makes the first move, runRefreshes the
 * second, and the end of each reload starts the next step. Adding a path starts nothing by itself,
 * so scheduleDrain or drain has to follow. A failed reload puts its path back in pending, after a
 * delay while the host is active.
 */
const RELOADS_AT_ONCE = 2
const DEBOUNCE_MS = 400
const MAX_WAIT_MS = 1500
const RETRY_DELAY_MS = 5000

type Timer = ReturnType<typeof setTimeout>

export interface ReloadHost {
  active(): boolean
  visiblePaths(): string[]
  /** False, or a rejection, is a failed reload. */
  refresh(path: string): unknown
}

/** Reloads directories two at a time, never one that is already reloading, and retries a failed reload once. */
export class DirectoryReloads {
  /** Waiting for a drain. */
  private readonly pending = new Set<string>()
  /** Drained, and waiting for a free slot. */
  private readonly scheduledDirectories = new Set<string>()
  private readonly inFlightDirectories = new Set<string>()
  private readonly refreshRetryTimers = new Map<string, Timer>()
  /**
   * Paths whose one retry is used up. Only a success or resetRefreshRetry removes the mark, so a
   * second failure in a row schedules nothing more.
   */
  private readonly refreshRetryAttempted = new Set<string>()
  private debounceTimer: Timer | undefined
  private maxWaitTimer: Timer | undefined

  constructor(private readonly host: ReloadHost) {}

  add(paths: readonly string[]): void {
    for (const path of paths) this.pending.add(path)
  }

  scheduleDrain(immediate: boolean): void {
    if (immediate) return this.drain()
    clearTimeout(this.debounceTimer)
    this.debounceTimer = setTimeout(() => this.drain(), DEBOUNCE_MS)
    // Not pushed back by later calls, unlike the debounce: with a call every 300 ms the debounce
    // would never fire, but this timer drains 1500 ms after the first call.
    this.maxWaitTimer ??= setTimeout(() => this.drain(), MAX_WAIT_MS)
  }

  drain(): void {
    this.clearDebounce()
    if (!this.host.active()) return
    const visible = new Set(this.host.visiblePaths())
    for (const path of this.pending) {
      // A skipped path stays in pending. One that is queued during its own reload therefore runs
      // again afterwards, because reload looks for it there.
      if (!visible.has(path) || this.inFlightDirectories.has(path)) continue
      this.pending.delete(path)
      this.scheduledDirectories.add(path)
    }
    this.runRefreshes()
  }

  resetRefreshRetry(path: string): void {
    clearTimeout(this.refreshRetryTimers.get(path))
    this.refreshRetryTimers.delete(path)
    this.refreshRetryAttempted.delete(path)
  }

  /** Stops every timer; whatever has not started waits for the next drain. */
  pause(): void {
    this.clearDebounce()
    // Retry timers are cleared below, so their paths must wait in pending instead. Their mark in
    // refreshRetryAttempted stays, and the next reload counts as the retry.
    this.add([...this.scheduledDirectories, ...this.refreshRetryTimers.keys()])
    this.scheduledDirectories.clear()
    this.refreshRetryTimers.forEach((timer) => clearTimeout(timer))
    this.refreshRetryTimers.clear()
  }

  private clearDebounce(): void {
    clearTimeout(this.debounceTimer)
    clearTimeout(this.maxWaitTimer)
    this.debounceTimer = undefined
    this.maxWaitTimer = undefined
  }

  private runRefreshes(): void {
    for (const path of this.scheduledDirectories) {
      if (this.inFlightDirectories.size >= RELOADS_AT_ONCE) return
      this.scheduledDirectories.delete(path)
      // Checked again because the directory may have been closed while it waited for a slot.
      if (this.host.active() && this.host.visiblePaths().includes(path)) void this.reload(path)
      else this.pending.add(path)
    }
  }

  private async reload(path: string): Promise<void> {
    this.inFlightDirectories.add(path)
    let succeeded = false
    try {
      succeeded = (await this.host.refresh(path)) !== false
    } catch {
      // The host shows a directory's failure in the tree; here it only calls for a retry.
    }
    this.inFlightDirectories.delete(path)
    if (succeeded) this.resetRefreshRetry(path)
    else this.scheduleRefreshRetry(path)

    // When nothing runs or waits for a slot, the rest of pending gets another drain, or it would
    // wait for an outside call.
    const isLast = this.inFlightDirectories.size + this.scheduledDirectories.size === 0
    if (this.pending.has(path) || (isLast && this.pending.size > 0)) this.drain()
    else this.runRefreshes()
  }

  private scheduleRefreshRetry(path: string): void {
    if (this.refreshRetryAttempted.has(path)) return
    this.refreshRetryAttempted.add(path)
    if (!this.host.active()) return this.add([path])
    const retry = () => {
      this.refreshRetryTimers.delete(path)
      this.add([path])
      this.drain()
    }
    this.refreshRetryTimers.set(path, setTimeout(retry, RETRY_DELAY_MS))
  }
}
